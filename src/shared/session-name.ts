/** What a session is called that nobody has named yet. */
export const DEFAULT_SESSION_NAME = 'New Session'
