import { type ComparedLine, compareLines } from '../../../../shared/compared-lines.ts'
import type { DiffLine } from './file-changes.ts'

type Arguments = Record<string, unknown>

interface ProposedChange {
  lines: DiffLine[]
  /** The lines become all of the file, whatever it holds now. */
  isWhole: boolean
  /** The arguments that these lines tell whole. */
  told: readonly string[]
}

/** What the editors of files take for the changes that can be shown line by line. Not all of them name the command. */
const FORMS = [
  { commands: ['write', 'create'], told: ['file_text'] },
  { commands: ['str_replace'], told: ['old_str', 'new_str'] },
]

const kinds: Record<ComparedLine['sign'], DiffLine['kind']> = { ' ': 'ctx', '-': 'del', '+': 'add' }

/**
 * What a call would change in a file, when its arguments say just that. Nobody knows which of them a tool goes by that is
 * given others as well. Nor does anybody know yet where in the file the lines are.
 */
export function readProposedChange({ command, path, ...given }: Arguments): ProposedChange | undefined {
  const names = Object.keys(given)
  const form = FORMS.find(
    ({ commands, told }) =>
      (command === undefined || commands.includes(command as string)) &&
      names.length === told.length &&
      told.every((name) => typeof given[name] === 'string'),
  )
  if (!form || typeof path !== 'string') return
  const texts = form.told.map((name) => given[name] as string)
  const [before, after] = texts.length > 1 ? (texts as [string, string]) : ['', texts[0]!]
  const lines = compareLines(...linesOf(before, after)).map(({ sign, text }) => ({ kind: kinds[sign], text }))
  return lines.length > 0 ? { lines, isWhole: texts.length === 1, told: form.told } : undefined
}

/** A line break at the end begins no line; but where only one of the texts has it, it is what changes. */
function linesOf(before: string, after: string): [string[], string[]] {
  const isTold = before !== '' && after !== '' && before.endsWith('\n') !== after.endsWith('\n')
  const lines = (text: string) => (text ? (isTold ? text : text.replace(/\n$/, '')).split('\n') : [])
  return [lines(before), lines(after)]
}
