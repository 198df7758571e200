import type { MemoryEntry } from '../../../shared/channels.ts'

const scopeTexts = {
  global: 'global scope (Vesk sees it in every project)',
  local: 'local scope (Vesk sees it only in this project)',
}

/** Returns the first message of a chat about a memory. The chat's title is taken from its first line. */
export function buildPromptAboutMemory({ category, scope, tags, content, filePath }: MemoryEntry): string {
  const file = filePath ? `It is one entry in the file ${filePath}.` : 'The app did not report which file holds it.'
  return [
    `I want to work on one of my Vesk memories — category "${category}", ${scopeTexts[scope]}, tags: ${tags.join(', ') || 'none'}. It currently says:`,
    '',
    content,
    '',
    `${file} You change memories with the memory tools: remember_memory (category, data, tags, is_global) adds an entry, remove_specific_memory removes one, remove_memory_category drops the whole category, retrieve_memories reads it back. To modify this one, remove the old entry and remember the new text under the same category and scope; to fork it, remember it under a new category.`,
    'Ask me what I want changed before you write anything, then make the change and read the category back to confirm.',
  ].join('\n')
}
