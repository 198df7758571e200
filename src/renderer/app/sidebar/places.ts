import type { ComponentType } from 'react'

/** Where other rooms put their part of the sidebar. None of these components takes props. */

/** Below the projects, in the local edition. */
export const sidebarSections: ComponentType[] = []

/** Above the foot, such as the card of the engine. */
export const sidebarDock: ComponentType[] = []

/** Beside an item of the navigation, by its id. */
export const navItemChips: Record<string, ComponentType> = {}
