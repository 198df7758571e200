import type { FileDiff } from './file-changes.ts'

interface DiffViewProps {
  diff: FileDiff
  /** Leads to the tool call that made the change. */
  onShowInChat?: () => void
  className?: string
}

export const DiffView = ({ diff, className }: DiffViewProps) => <pre className={className}>{diff.path}</pre>
