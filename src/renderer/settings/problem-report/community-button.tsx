import MessagesSquare from 'lucide-react/icons/messages-square'
import { useIntl } from 'react-intl'
import { COMMUNITY_CHAT_URL } from '../../../shared/addresses.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { reportProblemMessages as messages } from './messages.ts'

export function CommunityButton() {
  const { formatMessage } = useIntl()
  return (
    <Button
      variant="ghost"
      data-testid="report-problem-discord"
      className="mr-auto -ml-3"
      icon={<MessagesSquare />}
      onClick={() => window.desktopBridge.openExternal(COMMUNITY_CHAT_URL)}
    >
      {formatMessage(messages.joinDiscord)}
    </Button>
  )
}
