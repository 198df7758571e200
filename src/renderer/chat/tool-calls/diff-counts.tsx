export const DiffCounts = ({ added, removed, className }: { added: number; removed: number; className?: string }) => (
  <span className={className}>
    +{added} −{removed}
  </span>
)
