import { parseArgs } from 'node:util'
import { playBuild, STORIES, type Story } from './play-build.ts'

/** `qva swarm play <folder>` plays a build in any folder, for whoever starts builds without a chat. */
export async function runPlayCommand(words: string[]) {
  const { values, positionals } = parseArgs({
    args: words,
    allowPositionals: true,
    options: {
      /** The name of the log beside `.swarm`, in place of one in it. */
      log: { type: 'string' },
      story: { type: 'string', default: 'plain' },
      speed: { type: 'string', default: '1' },
      prompt: { type: 'string', default: 'Show the tides of our harbour.' },
    },
  })
  const [folder] = positionals
  const { log, story, speed, prompt } = values
  if (!folder || !STORIES.includes(story as Story) || !(Number(speed) > 0))
    throw new Error(`Use: qva swarm play <folder> [--log <name>] [--speed <n>] [--story ${STORIES.join('|')}]`)
  const stop = new AbortController()
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => stop.abort(new Error('Stopped.')))
  const pace = () => ({ speed: Number(speed), holdAt: null })
  const end = await playBuild({ folder, prompt, story: story as Story, pace, signal: stop.signal, log })
  if (end !== 'passed') process.exitCode = 1
}
