import type { ComponentType } from 'react'

/** Where other rooms put their part of the composer. None of these components takes props: they use `useChat`. */

/** Above the text box: what keeps the next turn waiting, or a turn that runs elsewhere. */
export const composerBanners: ComponentType[] = []

/** At the start of the footer row, such as the chat's model. They stay when the card is narrow. */
export const composerChips: ComponentType[] = []

/** Further items of the footer row, while the card is wide. */
export const composerFooterItems: ComponentType[] = []

/** Dialogs of the card, which show themselves when they are asked for. */
export const composerDialogs: ComponentType[] = []
