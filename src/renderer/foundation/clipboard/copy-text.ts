/** Resolves once the text is on the clipboard, and rejects when it did not get there. */
export const copyText = (text: string): Promise<void> => navigator.clipboard.writeText(text)
