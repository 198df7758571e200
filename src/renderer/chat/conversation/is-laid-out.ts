import { createContext } from 'react'

/**
 * Whether a message is near enough to the view to have a size. Watch sizes only while it is: the browser goes through
 * every observer for every frame, and a long chat would have thousands.
 */
export const IsLaidOut = createContext(true)
