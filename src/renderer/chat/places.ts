import type { ComponentType } from 'react'
import { SessionRail } from './rail/session-rail.tsx'
import { RecipeActivities } from './recipe/recipe-activities.tsx'
import { RecipeHeader } from './recipe/recipe-header.tsx'
import { NeedsYouTray } from './trays/needs-you-tray.tsx'
import { BackgroundWorkLine } from './working/background-work-line.tsx'
import { FormingCallsPublisher } from './working/forming-calls.ts'
import { TurnWorkingRow } from './working/turn-working-row.tsx'
import { UnansweredPrompt } from './working/unanswered-prompt.tsx'

/**
 * Where other rooms put their part of a chat. None of these components takes props: they read the chat with `useChat`
 * and `useChatScope`, and draw nothing when they have nothing to say. What belongs to the composer has places of its own,
 * in composer/places.ts; notices under an answer are in conversation/answer-notices.tsx, tabs of the rail in
 * rail/rail-tabs.tsx, and what a tool has made in tool-calls/places.ts.
 */

/** Sticks to the top of the conversation. */
export const topDock: ComponentType[] = [RecipeHeader]

/** Above the first message. */
export const openings: ComponentType[] = [RecipeActivities]

/** Under the last message, such as what the running turn does. */
export const rowsUnderList: ComponentType[] = [
  TurnWorkingRow,
  UnansweredPrompt,
  BackgroundWorkLine,
  FormingCallsPublisher,
]

/** Floats over the top right corner of the conversation. */
export const rails: ComponentType[] = [SessionRail]

/** Above the composer: what waits for the person. */
export const trays: ComponentType[] = [NeedsYouTray]

/** Beside the conversation, for as long as `usePublishLiveRun` says that a build runs in the chat's folder. */
export const runSide: ComponentType[] = []

/** Dialogs of the chat, which show themselves when they are asked for. */
export const dialogs: ComponentType[] = []
