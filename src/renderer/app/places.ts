import type { ComponentType } from 'react'
import { createPlace } from '../foundation/places/create-place.ts'
import type { NavItem } from './sidebar/nav-items.ts'

/* What a window offers to its rooms, for all that has no route of its own. Most parts show nothing at first. */

export const everywhere = createPlace('Over every route, inside the router')
export const besideChats = createPlace('With the chats’ layout: what works for the open chats')
export const outsideRouter = createPlace('Dialogs that never navigate')

export const sidebarSections = createPlace('Below the projects, in the local edition')
export const sidebarDock = createPlace('Above the foot of the sidebar, such as the card of the engine')
/** The sidebar waits for these records, so it is the `Chip` that is `lazy`. */
export const navItemChips = createPlace<{ itemId: NavItem['id']; Chip: ComponentType }>(
  'Beside an item of the navigation',
)

export const waitingOnYou = createPlace('Above the landing’s recent sessions: what waits elsewhere than in a chat')
