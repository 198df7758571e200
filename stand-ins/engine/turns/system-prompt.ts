import { type as system } from 'node:os'
import { render } from '../models/template.ts'
import { readTemplate } from '../world/prompt-templates.ts'
import type { Session } from '../world/sessions.ts'
import type { World } from '../world/world.ts'

/** What a model is told before the conversation: who it is, where it works, and what its extensions say of themselves. */
export function systemPrompt(world: World, { facts }: Session, extensions: { name: string; description: string }[]) {
  const { userContent, defaultContent } = readTemplate(world, 'system')
  const values = {
    date: new Date().toLocaleDateString('en', { dateStyle: 'full' }),
    working_dir: facts.cwd,
    platform: system() === 'Darwin' ? 'macOS' : system(),
    extensions,
  }
  return [
    render(userContent ?? defaultContent, values),
    ...facts.systemPrompt.map(({ text }) => text),
    render(facts.recipe?.instructions ?? '', facts.recipeValues ?? {}),
  ]
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n\n')
}
