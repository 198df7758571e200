import { useState } from 'react'
import { useIntl } from 'react-intl'
import { inParts } from '../../../../shared/lists.ts'
import type { ToolResultItem } from '../../../engine/chat/chat-message.ts'
import { radii, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { MediaAttachments } from '../../conversation/media-attachments.tsx'
import { ROW_HEIGHT } from '../changes/diff-rows.ts'
import { toolCallMessages as messages } from '../messages.ts'
import { ToolSection } from './tool-section.tsx'

interface ToolOutputSectionProps {
  result: ToolResultItem
  isStartExpanded: boolean
}

/** One thing that a tool returned. */
export function ToolOutputSection({ result, isStartExpanded }: ToolOutputSectionProps) {
  const { formatMessage } = useIntl()
  return (
    <ToolSection label={formatMessage(messages.output)} isStartExpanded={isStartExpanded}>
      <div className="max-h-80 overflow-y-auto overscroll-contain px-3.5 pb-3">
        <Output result={result} />
      </div>
    </ToolSection>
  )
}

function Output({ result }: { result: ToolResultItem }) {
  switch (result.type) {
    case 'text':
      return <Preformatted text={result.text.trim()} />
    case 'image':
      return <Picture src={`data:${result.mimeType};base64,${result.data}`} />
    case 'audio':
      return (
        <MediaAttachments
          kind="audio"
          src={`data:${result.mimeType};base64,${result.data}`}
          mimeType={result.mimeType}
        />
      )
    default:
      return <Preformatted text={JSON.stringify(result, null, 2)} />
  }
}

const LINES = 200

/** Of a long text, only what is seen is laid out. */
function Preformatted({ text }: { text: string }) {
  return (
    <pre className={cn('wrap-anywhere whitespace-pre-wrap', typeScale.mono)}>
      {inParts(text.split('\n'), LINES).map((block, at) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a block is nothing but its place
          key={at}
          className="block [content-visibility:auto]"
          style={{ containIntrinsicHeight: `auto ${block.length * ROW_HEIGHT}px` }}
        >
          {`${block.join('\n')}\n`}
        </span>
      ))}
    </pre>
  )
}

function Picture({ src }: { src: string }) {
  const { formatMessage } = useIntl()
  const [isBroken, setBroken] = useState(false)
  if (isBroken) return null
  return (
    <img
      src={src}
      alt={formatMessage(messages.toolResultAlt)}
      className={cn('max-h-74 max-w-full object-contain', radii.control)}
      onError={() => {
        console.error('Failed to load image')
        setBroken(true)
      }}
    />
  )
}
