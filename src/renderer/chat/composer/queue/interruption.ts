interface Keyword {
  /** In the order in which they are looked for. */
  variations: readonly string[]
  /** Counts in the middle of a short text as well. */
  isUrgent?: boolean
}

const INTERRUPTION_KEYWORDS: readonly Keyword[] = [
  { variations: ['stop', 'halt', 'cease', 'quit', 'end', 'abort', 'cancel'], isUrgent: true },
  { variations: ['wait', 'hold', 'pause', 'hold on', 'wait up', 'hold up'], isUrgent: true },
  { variations: ['no', 'nope', 'nah', 'wrong', 'incorrect', 'not right'] },
  { variations: ['actually', 'instead', 'rather', 'better idea', 'change of plans'] },
  { variations: ['nevermind', 'never mind', 'forget it', 'ignore that', 'disregard'] },
]

const all = INTERRUPTION_KEYWORDS.flatMap(({ variations }) => variations)
const urgent = INTERRUPTION_KEYWORDS.flatMap(({ variations, isUrgent }) => (isUrgent ? variations : []))

/** A longer text that merely mentions such a word means something else. */
const SHORT = 20

/** Only letters and figures, each word between blanks: "send" does not hold "end". */
const wordsOf = (text: string) => ` ${text.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()} `

/** The words with which a text asks for the running turn to end; none when it can wait for its end. */
export function interruptionIn(text: string): string | undefined {
  const said = text.trim().toLowerCase()
  if (!said) return
  return (
    all.find((words) => said === words) ??
    all.find((words) => said.startsWith(`${words} `) || said.startsWith(`${words},`)) ??
    (said.length <= SHORT ? urgent.find((words) => wordsOf(said).includes(` ${words} `)) : undefined)
  )
}
