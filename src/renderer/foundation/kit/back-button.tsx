import ArrowLeft from 'lucide-react/icons/arrow-left'
import { useEffect, useEffectEvent } from 'react'
import { useIntl } from 'react-intl'
import { backButtonMessages as messages } from './messages.ts'
import { VariantButton, type VariantButtonProps } from './variant-button.tsx'

const SIDE_BUTTONS = [3, 4]

function goBack() {
  if (history.length > 1) history.back()
  else console.warn('No history to go back to')
}

type BackButtonProps = Omit<VariantButtonProps, 'onClick' | 'children'> & { onClick?: () => void; showText?: boolean }

/** The way back, also by the side buttons of a mouse while it is shown. */
export function BackButton({ onClick = goBack, variant = 'secondary', showText = true, ...button }: BackButtonProps) {
  const text = useIntl().formatMessage(messages.back)
  const leave = useEffectEvent(() => onClick())
  useEffect(() => {
    if (!window.desktopBridge) return
    const { onMouseBackButtonClicked, offMouseBackButtonClicked } = window.desktopBridge
    const release = (event: MouseEvent) => {
      if (!SIDE_BUTTONS.includes(event.button)) return
      event.preventDefault()
      leave()
    }
    const listener = onMouseBackButtonClicked(() => leave())
    document.addEventListener('mouseup', release)
    return () => {
      offMouseBackButtonClicked(listener)
      document.removeEventListener('mouseup', release)
    }
  }, [])
  return (
    <VariantButton
      type="button"
      aria-label={showText ? undefined : text}
      {...button}
      variant={variant}
      onClick={() => onClick()}
    >
      <ArrowLeft aria-hidden />
      {showText && text}
    </VariantButton>
  )
}
