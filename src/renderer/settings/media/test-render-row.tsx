import ImagePlay from 'lucide-react/icons/image-play'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { currentWorkingDir } from '../../engine-client/current-working-dir.ts'
import { runImageTestRender, type TestRender } from '../../engine-client/media/run-image-test-render.ts'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import { Button } from '../../foundation/kit/button.tsx'
import { surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { SettingsRow } from '../cards/settings-row.tsx'
import { imageGenSettingsMessages as messages } from './messages.ts'

const IMAGE_TEST_PROMPT = 'A red lighthouse on a rocky coast at sunset, flat vector illustration, no text'

export function TestRenderRow({ model }: { model: string }) {
  const { formatMessage } = useIntl()
  const [isRendering, setRendering] = useState(false)
  const [result, setResult] = useState<TestRender>()

  async function render() {
    setRendering(true)
    setResult(undefined)
    try {
      setResult(await runImageTestRender(currentWorkingDir(), model, IMAGE_TEST_PROMPT))
    } catch (reason) {
      setResult({ isError: true, text: errorText(reason) })
    }
    setRendering(false)
  }

  return (
    <SettingsRow
      data-tour="imagegen-test-row"
      title={formatMessage(messages.testRender)}
      description={formatMessage(messages.testRenderHint)}
      control={
        <Button data-testid="imagegen-test-render" icon={<ImagePlay />} disabled={isRendering} onClick={render}>
          {formatMessage(isRendering ? messages.rendering : messages.testRender)}
        </Button>
      }
    >
      {result?.isError ? (
        <AlertBox className="whitespace-pre-wrap">{`${formatMessage(messages.renderFailed)}: ${result.text}`}</AlertBox>
      ) : (
        result && (
          <div data-testid="imagegen-test-result" className="flex flex-col items-start gap-2">
            {result.imageDataUrl && (
              <img
                data-testid="imagegen-test-image"
                src={result.imageDataUrl}
                alt={formatMessage(messages.renderAlt)}
                className={cn('max-w-[min(320px,100%)]', surfaces.card)}
              />
            )}
            {result.text && (
              <pre className="text-qv-mono wrap-anywhere whitespace-pre-wrap text-qv-ink-2">{result.text}</pre>
            )}
          </div>
        )
      )}
    </SettingsRow>
  )
}
