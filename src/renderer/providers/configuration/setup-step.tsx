import { Fragment } from 'react'
import { OutsideLink } from '../outside-link.tsx'

/** The web addresses of a text become links. */
export const linkifySetupStep = (text: string) =>
  text.split(/(https?:\/\/\S+)/).map((part, at) =>
    at % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text do not move
      <OutsideLink key={at} href={part}>
        {part}
      </OutsideLink>
    ) : (
      part
    ),
  )

/** What stands in backquotes is code; lines stay lines. */
export const renderSetupStep = (text: string) =>
  text.split(/`([^`]+)`/).map((part, at) =>
    at % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text do not move
      <code key={at} className="rounded bg-qv-surface-2 px-1 py-0.5 font-mono text-qv-mono wrap-anywhere">
        {part}
      </code>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text do not move
      <Fragment key={at}>{part}</Fragment>
    ),
  )
