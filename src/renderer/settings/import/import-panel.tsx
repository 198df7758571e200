import { useIntl } from 'react-intl'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { ClaudeCodeImportSection } from './claude-code-import-section.tsx'
import { MarloImportSection } from './marlo-import-section.tsx'
import { importViewMessages as messages } from './messages.ts'

export default function ImportPanel() {
  const { formatMessage } = useIntl()
  return (
    <>
      <ClaudeCodeImportSection />
      <p className={cn('mt-2 border-t border-qv-border pt-5', typeScale.bodyMuted)}>
        {formatMessage(messages.marloMigrateIntro)}
      </p>
      <MarloImportSection />
    </>
  )
}
