/** The name of a session that doesn't have its own name yet. */
export const DEFAULT_SESSION_NAME = 'New Session'
