import { type ReactNode, useId, useState } from 'react'
import { Button } from '../../../foundation/kit/button.tsx'
import { FoldChevron } from '../../../foundation/kit/fold-chevron.tsx'

export interface RawDetail {
  toggle: ReactNode
  panel: ReactNode
}

/** Returns a button and the panel that it opens, which shows the engine's own message. `testId` is for the panel. */
export function useEngineMessageToggle(
  detail: string | null,
  {
    show,
    hide,
    testId,
    toggleTestId = `${testId}s`,
  }: { show: string; hide: string; testId: string; toggleTestId?: string },
): RawDetail {
  const [isOpen, setIsOpen] = useState(false)
  const id = useId()
  if (!detail) return { toggle: null, panel: null }
  return {
    toggle: (
      <Button
        size="sm"
        icon={<FoldChevron isOpen={isOpen} />}
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        data-testid={toggleTestId}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isOpen ? hide : show}
      </Button>
    ),
    panel: isOpen ? (
      <p id={id} data-testid={testId} className="w-full whitespace-pre-wrap font-mono text-qv-meta wrap-anywhere">
        {detail}
      </p>
    ) : null,
  }
}
