import LoaderCircle from 'lucide-react/icons/loader-circle'

/** Turns while something is on its way. In a button it has the size of the icon that it replaces. */
export const Spinner = () => <LoaderCircle aria-hidden className="size-4 animate-spin" />
