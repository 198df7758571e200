import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import type { News } from './practise-lane.ts'

const section = (title: string, text: string) => text.trim() && `# ${title}\n\n${text.trim()}`
export const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join('\n\n')
const listed = (lines: readonly string[]) => lines.map((line) => `- ${line}`).join('\n')

type Worker = NonNullable<VevevManifest['surgeons']>[number]

/** What a worker is for, which is the same at every tick. */
export const workerInstructions = (title: string, charter: string, { name, brief = '', read_only }: Worker) =>
  joined(
    `You are the worker “${name}” of “${title}”, an agent that wakes on a schedule. Nobody watches you work, and nobody answers meanwhile: what you cannot settle yourself, you ask in your report. End with one call of the tool desk__report.`,
    section('The charter of this agent', charter),
    section('Your assignment', brief),
    read_only && 'Your access is restricted: you look things up and change no files.',
  )

export const workerTask = ({ poll, notes, answers }: News, scratchpad: string) =>
  joined(
    'This is a new tick. Do your assignment, then report.',
    section('The inbox', poll || 'There is nothing in it.'),
    section('New notes from the person', listed(notes)),
    section('New answers and decisions of the person', listed(answers)),
    section('The scratchpad of this agent', scratchpad.trim() && `<scratchpad>\n${scratchpad.trim()}\n</scratchpad>`),
  )

export const REPORT_REMINDER = 'You have not reported yet. Call the tool desk__report now with what you found.'

const lenses: Record<string, string> = {
  factual: 'Attack its facts: look for anything that is wrong, made up or more certain than it can be.',
  duplication: 'Attack its need: look for what has been said or posted before, or says the same twice.',
  voice: 'Attack its voice: look for words that do not fit who speaks, to whom, and what the charter allows.',
}

export const lensInstructions = (lens: string, charter: string) =>
  joined(
    `You review a draft before anybody sees it. ${lenses[lens] ?? `Attack it under this aspect: ${lens}.`} Begin with the single word PASS or FAIL. After FAIL, say on the next lines what is wrong.`,
    section('The charter under which it was written', charter),
  )
