export const imageSizeText = ({ width, height }: { width: number; height: number }) =>
  width > 0 && height > 0 ? `${width} × ${height}` : undefined

export function renderTimeText(ms: number | undefined): string | undefined {
  if (ms === undefined || ms < 0) return undefined
  return ms < 1000 ? `${Math.round(ms)} ms` : `${(ms / 1000).toFixed(1)} s`
}
