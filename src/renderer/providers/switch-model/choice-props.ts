import type { ReactNode } from 'react'
import type { ModelChoice } from '../../foundation/models/model-and-provider.tsx'
import type { useThinkingEffort } from './thinking-effort-field.tsx'

/** What the person has chosen so far. */
export interface Chosen {
  /** Absent while something is missing. */
  choice?: ModelChoice
  /** It thinks before it answers. */
  reasons: boolean
  /** The engine cannot reach its provider. */
  isUnavailable?: boolean
}

export interface ChoiceProps {
  /** Who answers now. */
  current: { model: string; provider: string }
  effort: ReturnType<typeof useThinkingEffort>[0]
  setEffort: ReturnType<typeof useThinkingEffort>[1]
  /** What is missing is only said after a first attempt. */
  isAttempted: boolean
  footer: (chosen: Chosen) => ReactNode
}
