import type { ComponentType } from 'react'
import ModelsBottomBar from '../../providers/models-bar/models-bar.tsx'
import { TurnElsewhereBanner } from '../working/turn-elsewhere-banner.tsx'

/**
 * Where other rooms put their part of the composer. None of these components takes props: they use `useComposerScope`,
 * `useChat` and `useChatScope`, and draw nothing when they have nothing to say.
 */

/** Above the text box: what keeps the next turn waiting, or a turn that runs elsewhere. */
export const composerBanners: ComponentType[] = [TurnElsewhereBanner]

/** At the start of the footer row, such as the chat's model. They stay when the card is narrow. */
export const composerChips: ComponentType[] = [ModelsBottomBar]

/** After them, while the card is wide. */
export const composerFooterItems: ComponentType[] = []

/** Icons before the paper clip, while the card is wide. */
export const composerTools: ComponentType[] = []

/** Icons beside the send button, such as dictation. They stay when the card is narrow. */
export const composerInputs: ComponentType[] = []

/** Dialogs of the card, which show themselves when they are asked for. */
export const composerDialogs: ComponentType[] = []
