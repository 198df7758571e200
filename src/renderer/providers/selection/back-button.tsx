import ArrowLeft from 'lucide-react/icons/arrow-left'
import { useEffect, useEffectEvent } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { radii } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { backButtonMessages as messages } from './messages.ts'

const SIDE_BUTTONS = [3, 4]

function goBack() {
  if (history.length > 1) history.back()
  else console.warn('There is no page to go back to')
}

/** The way back, also by the side buttons of a mouse while it is shown. */
export function BackButton({ onClick = goBack, className }: { onClick?: () => void; className?: string }) {
  const { formatMessage } = useIntl()
  const leave = useEffectEvent(() => onClick())
  useEffect(() => {
    const { onMouseBackButtonClicked, offMouseBackButtonClicked } = window.desktopBridge
    const release = ({ button }: MouseEvent) => {
      if (SIDE_BUTTONS.includes(button)) leave()
    }
    const listener = onMouseBackButtonClicked(() => leave())
    document.addEventListener('mouseup', release)
    return () => {
      offMouseBackButtonClicked(listener)
      document.removeEventListener('mouseup', release)
    }
  }, [])
  return (
    <Button size="sm" icon={<ArrowLeft />} onClick={() => onClick()} className={cn(radii.pill, className)}>
      {formatMessage(messages.back)}
    </Button>
  )
}
