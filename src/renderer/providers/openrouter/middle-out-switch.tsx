import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { saysTrue } from '../../../shared/stored-flag.ts'
import { acpReadConfig, acpUpsertConfig } from '../../engine/configuration/config.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Switch } from '../../foundation/kit/switch.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

const KEY = 'OPENROUTER_MIDDLE_OUT'
const EXPLANATION =
  "Off: a chat longer than the model's window is refused and Vesk summarizes it itself. On: OpenRouter silently drops the middle of the conversation to fit, and may route it to a host with a smaller window. The model then loses work it did earlier in the chat. Benchmark runs never use it."

export function MiddleOutSwitch({ disabled = false }: { disabled?: boolean }) {
  const [{ isOn, error }, setState] = useState<{ isOn?: boolean; error?: string }>({})
  const stored = useRef(false)
  useEffect(() => {
    acpReadConfig(KEY).then(
      (value) => {
        stored.current = saysTrue(value)
        setState({ isOn: stored.current })
      },
      (failure) => setState({ error: `Could not read this setting: ${errorText(failure)}` }),
    )
  }, [])

  const turn = (turnsOn: boolean) => {
    setState({ isOn: turnsOn })
    acpUpsertConfig(KEY, turnsOn).then(
      () => {
        stored.current = turnsOn
      },
      (failure) => setState({ isOn: stored.current, error: `Could not save this setting: ${errorText(failure)}` }),
    )
  }

  return (
    <div data-testid="openrouter-middle-out" className="flex items-start justify-between gap-4">
      <div className="flex min-w-0 flex-col gap-0.5">
        <span className={cn(typeScale.body, fontWeight.medium)}>Let OpenRouter compress long chats (middle-out)</span>
        <p className={typeScale.meta}>{EXPLANATION}</p>
        {error && <ErrorLine>{error}</ErrorLine>}
      </div>
      <Switch
        data-testid="openrouter-middle-out-switch"
        aria-label="Let OpenRouter compress long chats"
        className="mt-0.5"
        checked={isOn === true}
        disabled={disabled || isOn === undefined}
        onCheckedChange={turn}
      />
    </div>
  )
}
