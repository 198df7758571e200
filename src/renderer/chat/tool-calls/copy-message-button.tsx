import type { RefObject } from 'react'
import { useIntl } from 'react-intl'
import { copyText } from '../../foundation/clipboard/copy-text.ts'
import { useCopied } from '../../foundation/clipboard/use-copied.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { copyMessages as messages } from './messages.ts'

interface CopyMessageButtonProps {
  text: string
  /** The drawn answer, which is copied as well. */
  contentRef?: RefObject<HTMLElement | null>
}

export function CopyMessageButton({ text, contentRef }: CopyMessageButtonProps) {
  const { formatMessage } = useIntl()
  const [isCopied, noteCopy] = useCopied()

  const copy = async () => {
    if (await copyAnswer(text, contentRef?.current)) noteCopy()
  }
  return (
    <Button size="sm" variant="ghost" onClick={copy}>
      {formatMessage(isCopied ? messages.copied : messages.copy)}
    </Button>
  )
}

/** Copies an answer as it is drawn, so that a mail or a document keeps its form, or else its plain text. */
async function copyAnswer(text: string, drawn: HTMLElement | null | undefined): Promise<boolean> {
  if (drawn)
    try {
      await navigator.clipboard.write([new ClipboardItem({ 'text/plain': text, 'text/html': markupOf(drawn) })])
      return true
    } catch (error) {
      console.error('Failed to copy text: ', error)
    }
  try {
    await copyText(text)
    return true
  } catch (error) {
    console.error('Failed to copy text (fallback): ', error)
    return false
  }
}

function markupOf(drawn: HTMLElement): string {
  const copy = drawn.cloneNode(true) as HTMLElement
  for (const button of copy.querySelectorAll('button')) button.remove()
  // Without our styles, a typeset formula would be there three times, with its raised numbers on the line.
  for (const formula of copy.querySelectorAll('[data-math]:has(annotation)'))
    formula.textContent = formula.querySelector('annotation')!.textContent
  return `<div data-has-markdown>${copy.innerHTML}</div>`
}
