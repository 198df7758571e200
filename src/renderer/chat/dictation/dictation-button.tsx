import Mic from 'lucide-react/icons/mic'
import { useEffect, useState } from 'react'
import { Button } from '../../foundation/kit/button.tsx'
import { TooltipWrapper } from '../../foundation/kit/tooltip.tsx'
import { toneFill } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { useStore } from '../../stores/use-store.ts'
import { NO_DICTATION, useComposerScope } from '../composer/scope.ts'
import { useChatScope } from '../controller/chat-scope.ts'
import { dictationReadiness } from './dictation-readiness.ts'
import { createVoiceDictation } from './voice-dictation.ts'

const NAME = 'Voice dictation'

export function DictationButton() {
  const { dictationProvider, isEnabled } = useStore(dictationReadiness)
  return dictationProvider ? <MicrophoneButton isEnabled={isEnabled} /> : null
}

function MicrophoneButton({ isEnabled }: { isEnabled: boolean }) {
  const { isActiveSession } = useChatScope()
  const { dictation, setDictation, takeDictation } = useComposerScope()
  const { isRecording, isTranscribing } = dictation
  const [{ state, startRecording, stopRecording }] = useState(() =>
    createVoiceDictation({
      onTranscription: takeDictation,
      onError: (message) => toastError('Dictation Error', message),
    }),
  )

  useEffect(() => {
    const unsubscribe = state.subscribe(() => setDictation(state.get()))
    return () => {
      unsubscribe()
      setDictation(NO_DICTATION)
    }
  }, [state, setDictation])

  // A chat that nobody sees must not listen.
  useEffect(() => (isActiveSession ? stopRecording : undefined), [isActiveSession, stopRecording])

  const isUsable = isEnabled || isRecording
  const hint = isRecording ? NAME : `${NAME} • Say "submit" to send`
  return (
    <TooltipWrapper tooltipContent={isUsable ? hint : 'Dictation not configured (Settings)'}>
      <Button
        variant="ghost"
        iconOnly
        icon={<Mic />}
        aria-label={NAME}
        aria-pressed={isRecording}
        aria-disabled={!isUsable || undefined}
        disabled={isTranscribing && !isRecording}
        onClick={() => {
          if (isRecording) stopRecording()
          else if (isEnabled) void startRecording()
        }}
        className={cn(
          isRecording && `${toneFill.err} hover:bg-qv-danger-hover hover:text-white`,
          !isUsable && 'cursor-not-allowed text-qv-ink-4 hover:bg-transparent hover:text-qv-ink-4',
        )}
      />
    </TooltipWrapper>
  )
}
