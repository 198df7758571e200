export const ImagePreview = ({ src }: { src: string }) => <img src={src} alt="" className="max-h-40 max-w-40" />
