// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactElement } from 'react'
import { IntlProvider } from 'react-intl'
import { afterEach, expect, it, vi } from 'vitest'
import type { SwarmClarify } from '../../../../shared/swarm/run-snapshot.ts'
import { ClarifyAnswers } from './confidence/clarify-answers.tsx'
import { BuildNotesInput } from './notes/build-notes-input.tsx'

afterEach(cleanup)

const asked = (mtime: number) => ({ questions: [], mtime, pending: true }) as unknown as SwarmClarify
const questionsOf = (mtime: number) => (
  <ClarifyAnswers
    clarify={asked(mtime)}
    plan={[]}
    proxy={{ timedOut: null, isSettled: false }}
    floor={null}
    runDir="/work"
  />
)

const notesOf = (runId: string) => (
  <BuildNotesInput key={runId} workingDir="/work" run={{ runId, notesSettledAt: null }} isQuiet={false} />
)

it.each<[string, ReactElement, ReactElement, string, RegExp]>([
  ['a note', notesOf('tides'), notesOf('roses'), 'swarmAddNote', /1 note queued/],
  ['an answer', questionsOf(1), questionsOf(2), 'swarmAnswerQuestions', /Answers written/],
])(
  "%s that is being sent can't be sent twice, and isn't shown in the next run",
  async (_, field, next, member, sent) => {
    let arrive = (_isWritten: boolean) => {}
    const write = vi.fn(
      () =>
        new Promise<boolean>((resolve) => {
          arrive = resolve
        }),
    )
    vi.stubGlobal('desktopBridge', { [member]: write })
    const show = (element: ReactElement) => render(<IntlProvider locale="en">{element}</IntlProvider>)
    const send = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Send/ })

    const first = show(field)
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'The north quay is the low one' } })
    fireEvent.click(send())
    first.unmount()
    await act(async () => {})
    const second = show(field)
    expect(send().disabled).toBe(true)
    expect(write).toHaveBeenCalledOnce()
    await act(async () => arrive(true))
    expect(screen.getByRole('status').textContent).toMatch(sent)
    second.unmount()

    show(next)
    expect(screen.queryByRole('status')).toBeNull()
    expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('')
  },
)
