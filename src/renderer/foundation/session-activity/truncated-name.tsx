/**
 * Shows the name of a session on one line. However much is truncated, the number that distinguishes it from sessions
 * with the same name stays visible.
 */
export function TruncatedName({ name }: { name: string }) {
  const [number = ''] = / · \d+$/.exec(name) ?? []
  return (
    <span className="flex min-w-0">
      <span dir="auto" className="truncate">
        {name.slice(0, name.length - number.length)}
      </span>
      <span className="shrink-0 whitespace-pre">{number}</span>
    </span>
  )
}
