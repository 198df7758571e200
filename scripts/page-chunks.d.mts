import type { Rolldown } from 'vite'

export function pageChunks(): Rolldown.CodeSplittingGroup[]
