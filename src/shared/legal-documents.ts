/** The licence texts of Vesk itself, which pages read as text. */
export const LEGAL_DOCUMENTS = ['NOTICE', 'LICENSE', 'THIRD_PARTY_NOTICES'] as const

/** The desktop frame's own licence and that of its browser engine, which open outside Vesk. */
export const FRAME_LEGAL_DOCUMENTS = ['electron/LICENSE', 'electron/LICENSES.chromium.html'] as const
