import { brandMarks } from './brand-marks.ts'

export const ProviderMark = ({ id, className }: { id: string; className?: string }) => (
  <svg aria-hidden="true" viewBox="0 0 24 24" fill="currentColor" className={className}>
    <path d={brandMarks[id]} />
  </svg>
)
