import { type ReactElement, useCallback, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { EngineKind } from '../../../shared/engine-status/measured-runs.ts'
import type { LeaveToCut } from '../../engine/extension-client/leaves.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { cutKeepLabel, cutMessage, cutTitle } from './cut-texts.ts'
import { askToCut } from './leave-to-cut.ts'

interface CutQuestion {
  title: string
  message: string
  cancel: string
}

/**
 * `engines`: those that the action stops. `fallback` is asked when nothing would be cut. It ends when it has decided, and
 * waits neither for the person nor for `run`, whose failures are the caller's. False when the screen on which it would
 * ask has gone: then nothing is done.
 */
export type CutGuard = (
  engines: readonly EngineKind[],
  action: string,
  run: (leave: LeaveToCut) => unknown,
  fallback?: CutQuestion,
) => Promise<boolean>

/** Asks before an action cuts an answer. The screen draws `dialog` once. */
export function useCutGuard(): { guard: CutGuard; dialog: ReactElement } {
  const intl = useIntl()
  // The question stays when it is answered, so that the dialog keeps its words while it fades.
  const [asked, setAsked] = useState<CutQuestion & { action: string }>()
  const [isOpen, setIsOpen] = useState(false)
  const pending = useRef<() => unknown>(undefined)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  const guard = useCallback<CutGuard>(
    async (engines, action, run, fallback) => {
      let canAsk = false
      await askToCut(engines, run, (inflight, go) => {
        canAsk = isMounted.current
        if (!canAsk) return
        const question = inflight
          ? {
              title: cutTitle(intl, inflight),
              message: cutMessage(intl, action, inflight),
              cancel: cutKeepLabel(intl, inflight),
            }
          : fallback
        pending.current = question && go
        setIsOpen(!!question)
        if (question) setAsked({ ...question, action })
        else go()
      })
      return canAsk
    },
    [intl],
  )

  function answer(isConfirmed: boolean) {
    const run = pending.current
    pending.current = undefined
    setIsOpen(false)
    if (isConfirmed) run?.()
  }

  const dialog = (
    <ConfirmationModal
      isOpen={isOpen}
      title={asked?.title}
      message={asked?.message}
      confirmLabel={asked?.action}
      cancelLabel={asked?.cancel}
      confirmVariant="destructive"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  )
  return { guard, dialog }
}
