import { createContext } from 'react'

/**
 * Whether a message is close enough to the viewport to have a size. Only observe sizes while this is true: the browser
 * checks every observer on every frame, and a long chat would have thousands.
 */
export const IsLaidOutContext = createContext(true)
