// The values of the two selectors, as text and back.
import type { BuildsUse, NewChatsUse } from '../../../shared/protocol/nodes.ts'

/** An id may hold colons itself. */
export const idOfUseValue = (value: string) => value.slice(value.indexOf(':') + 1)

export const encodeNewChatsUse = (use: NewChatsUse | null | undefined) =>
  !use || use.kind === 'auto' ? 'auto' : `${use.kind}:${use.id}`

export const decodeNewChatsUse = (value: string): NewChatsUse =>
  value === 'auto'
    ? { kind: 'auto' }
    : { kind: value.startsWith('node:') ? 'node' : 'strategy', id: idOfUseValue(value) }

export const encodeBuildsUse = (use: BuildsUse | null | undefined) =>
  !use || use.kind === 'pool' ? 'pool' : `strategy:${use.id}`

export const decodeBuildsUse = (value: string): BuildsUse =>
  value === 'pool' ? { kind: 'pool' } : { kind: 'strategy', id: idOfUseValue(value) }

export const usesStrategy = (use: NewChatsUse | BuildsUse | null | undefined, id: string) =>
  use?.kind === 'strategy' && use.id === id
