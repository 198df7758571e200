import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import type { Readable } from 'node:stream'
import { stripVTControlCharacters } from 'node:util'
import type { ToolNotice, ToolResult } from '../turns/tool-call.ts'
import { demandFolder } from '../world/folders.ts'

const SHELL = existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh'

/** How much of an output is kept: what it began with, and what it ended with. */
const [START, END] = [8000, 24_000]
const TELL_MS = 250
const LONGEST_NOTICE = 2000
const GRACE_MS = 2000

/** The engine's own settings, its secrets among them, are not for the programs that a model starts. */
export const environment = () => ({
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !/^(MARLO|VESK)_/.test(name))),
  ...{ TERM: 'dumb', PAGER: 'cat', GIT_PAGER: 'cat', GIT_TERMINAL_PROMPT: '0' },
})

const groups = new Set<number>()
process.on('exit', () => {
  for (const group of groups) end(group, 'SIGKILL')
})

function end(group: number, signal: NodeJS.Signals) {
  try {
    process.kill(-group, signal)
  } catch {}
}

/** The start and the end of a text that may never stop. */
function boundedText() {
  let [start, rest, length] = ['', '', 0]
  return {
    add: (text: string) => {
      length += text.length
      const room = START - start.length
      start += text.slice(0, room)
      rest += text.slice(room)
      if (rest.length > 2 * END) rest = rest.slice(-END)
    },
    whole: () => {
      const last = rest.slice(-END)
      const missing = length - start.length - last.length
      return missing ? `${start}\n… ${missing} characters are left out here …\n${last}` : start + last
    },
  }
}

/** Tells what a program writes, a few times a second at most. */
function tellOutput(stream: Readable, name: string, notify: ToolNotice) {
  let untold = ''
  let timer: NodeJS.Timeout | undefined
  const tell = () => {
    timer = undefined
    if (untold.trim()) notify('message', { level: 'info', data: { stream: name, output: untold.trimEnd() } })
    untold = ''
  }
  stream.on('data', (text: string) => {
    untold = (untold + stripVTControlCharacters(text)).slice(-LONGEST_NOTICE)
    timer ??= setTimeout(tell, TELL_MS)
  })
  return () => clearTimeout(timer)
}

interface ProgramRun {
  words: readonly [program: string, ...rest: string[]]
  cwd: string
  env?: NodeJS.ProcessEnv
  input?: Buffer
  seconds: number
  signal?: AbortSignal
  /** Is given both outputs before anything has been written to them. */
  hear: (stdout: Readable, stderr: Readable) => void
}

interface ShellRun extends Omit<ProgramRun, 'words'> {
  command: string
}

interface ProgramEnd {
  code: number | null
  endedBy: NodeJS.Signals | null
  /** Its time was up. */
  isLate: boolean
}

/** A command of the person's or of a model. */
export const runInShell = ({ command, ...run }: ShellRun) => runProgram({ words: [SHELL, '-c', command], ...run })

/** Runs a program in a process group of its own, which ends with the program, with the signal, or when its time is up. */
export function runProgram({ words, cwd, env, input, seconds, signal, hear }: ProgramRun): Promise<ProgramEnd> {
  signal?.throwIfAborted()
  demandFolder(cwd)
  return new Promise((resolve, reject) => {
    const [program, ...rest] = words
    // Some programs read a pipe in place of the folder.
    const stdio = [input ? 'pipe' : 'ignore', 'pipe', 'pipe'] as const
    const child = spawn(program, rest, { cwd, env: env ?? environment(), stdio: [...stdio], detached: true })
    const group = child.pid
    if (!group) return child.on('error', reject)
    groups.add(group)
    // When it ends before it has read that, its exit tells why.
    child.stdin?.on('error', () => {}).end(input)
    hear(child.stdout!.setEncoding('utf8'), child.stderr!.setEncoding('utf8'))

    const stop = () => {
      end(group, 'SIGTERM')
      setTimeout(() => groups.has(group) && end(group, 'SIGKILL'), GRACE_MS).unref()
    }
    let isLate = false
    const limit = setTimeout(() => {
      isLate = true
      stop()
    }, seconds * 1000)
    signal?.addEventListener('abort', stop)

    // What it left in the background would run on without an owner, and keep the output open.
    child.on('exit', stop)
    child.on('close', (code, endedBy) => {
      groups.delete(group)
      clearTimeout(limit)
      signal?.removeEventListener('abort', stop)
      resolve({ code, endedBy, isLate })
    })
  })
}

interface Command extends Omit<ShellRun, 'hear'> {
  signal: AbortSignal
  notify: ToolNotice
}

/** A command of a model, with what it printed as the result. */
export async function runCommand({ notify, ...command }: Command): Promise<ToolResult> {
  const output = boundedText()
  const quiet: (() => void)[] = []
  const { code, endedBy, isLate } = await runInShell({
    ...command,
    hear: (stdout, stderr) => {
      for (const stream of [stdout, stderr]) stream.on('data', output.add)
      quiet.push(tellOutput(stdout, 'stdout', notify), tellOutput(stderr, 'stderr', notify))
    },
  })
  for (const hush of quiet) hush()
  command.signal.throwIfAborted()
  const ending = isLate
    ? `It was stopped, because ${command.seconds} seconds were over.`
    : endedBy
      ? `It was ended by ${endedBy}.`
      : code !== 0 && `It ended with code ${code}.`
  const said = stripVTControlCharacters(output.whole()).trimEnd()
  const words = [ending, said].filter(Boolean).join('\n\n') || 'It ended well and said nothing.'
  return { content: [{ type: 'text', text: words }], failed: Boolean(ending) }
}
