import type { ComponentType } from 'react'

/**
 * Where other rooms put their part of a chat. None of these components takes props: they read the chat with `useChat`
 * and `useChatScope`, and draw nothing when they have nothing to say. What belongs to the composer has places of its own,
 * in composer/places.ts; notices under an answer are in conversation/answer-notices.ts, and what a tool has made is in
 * tool-calls/places.ts.
 */

/** Sticks to the top of the conversation. */
export const topDock: ComponentType[] = []

/** Above the first message. */
export const openings: ComponentType[] = []

/** Under the last message, such as what the running turn does. */
export const rowsUnderList: ComponentType[] = []

/** Above the composer: what waits for the person. */
export const trays: ComponentType[] = []

/** Floats over the top right corner of the conversation. */
export const rails: ComponentType[] = []

/** Beside the conversation, while a build runs in the chat's folder. */
export const runSide: ComponentType[] = []

/** Dialogs of the chat, which show themselves when they are asked for. */
export const dialogs: ComponentType[] = []
