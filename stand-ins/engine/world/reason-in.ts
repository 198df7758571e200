/** What stands around the reason: stacks and other indented text, the version, and what npm has to say beside it. */
const AROUND = /^(\s|[()}]|Node\.js v|npm (notice|warn|(error|err!) (code|errno|syscall|path)\b))/i

/** Of all that a program has complained of before it ended, the line that says why. */
export function reasonIn(complaint: string): string | undefined {
  // A crash begins with a piece of the program, down to a line that marks the place.
  const [told = ''] = complaint.split(/^\s*\^+$/m).slice(-1)
  const lines = told.split('\n').filter((line) => line.trim())
  const plain = lines.filter((line) => !AROUND.test(line))
  const reason =
    plain.find((line) => /^npm err/i.test(line)) ??
    (plain.length ? plain : lines).findLast((line) => /error|not found|cannot/i.test(line)) ??
    plain.at(-1)
  return reason?.trim()
}
