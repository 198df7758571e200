import type { ComponentType } from 'react'

/** What rooms have put in a named place. */
export const Place = ({ parts }: { parts: readonly ComponentType[] }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the list is the same as long as the page lives
  parts.map((Part, at) => <Part key={at} />)
