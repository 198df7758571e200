import type { ComponentType } from 'react'

/** Panels above the recent sessions, for what waits on the person elsewhere than in a chat. */
export const waitingOnYou: ComponentType[] = []
