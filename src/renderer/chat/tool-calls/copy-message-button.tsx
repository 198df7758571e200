import type { RefObject } from 'react'
import { Button } from '../../foundation/kit/button.tsx'
import { copyText } from '../../foundation/small/copy-text.ts'

interface CopyMessageButtonProps {
  text: string
  /** The drawn answer, which is copied as well. */
  contentRef?: RefObject<HTMLElement | null>
}

export const CopyMessageButton = ({ text }: CopyMessageButtonProps) => (
  <Button size="sm" variant="ghost" onClick={() => copyText(text)}>
    Copy
  </Button>
)
