import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { failureText } from './split-texts.ts'

const splitWork = createBegun<void, { key: string; failed: string }>()

/** What the person does in one part of the split's panel, one thing at a time. */
export function useSplitWork<Key extends string>(part: 'panel' | 'setup') {
  const { about, isRunning, error, begin } = useBegun(splitWork, part)
  const key = (about?.key ?? null) as Key | null

  /** Answers whether the work succeeded. It is busy until `afterwards` has ended too. */
  async function run(key: Key, failed: string, work: () => Promise<unknown>, afterwards?: () => unknown) {
    const end = await begin({
      about: { key, failed },
      work: async () => {
        try {
          await work()
        } finally {
          await afterwards?.()
        }
      },
      failed,
    })
    return end?.ok === true
  }

  return {
    busy: isRunning ? key : null,
    error: about && error !== undefined ? { of: key, label: about.failed, text: failureText(error) } : null,
    run,
  }
}
