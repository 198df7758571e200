import { useCallback, useState } from 'react'
import type { BundledMcpDescriptor } from '../../../../shared/channels.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { useConfig } from '../../../foundation/config/config-provider.tsx'
import { useEngineRead } from '../../../foundation/config/use-engine-read.ts'
import { ErrorLine } from '../../../foundation/kit/error-line.tsx'
import { SectionHeader } from '../../../foundation/kit/section-header.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { BundledServerCard } from './bundled-server-card.tsx'

/** The servers that come with Vesk. `onSettled` is told when the section has taken its room. */
export function BundledServersSection({ onSettled }: { onSettled: (isSettled: true) => void }) {
  const { extensionsList, getExtensions } = useConfig()
  const [entries, setEntries] = useState<BundledMcpDescriptor[]>([])
  const [failure, setFailure] = useState('')

  const read = useCallback(async () => {
    try {
      // Before the extensions are known, a saved server would look new, and saving it would wipe its settings.
      const [described] = await Promise.all([window.desktopBridge.bundledMcps(), getExtensions()])
      setEntries(described)
      setFailure('')
    } catch (error) {
      setFailure(errorText(error))
      throw error
    } finally {
      onSettled(true)
    }
  }, [getExtensions, onSettled])
  useEngineRead(read, { once: true })

  return (
    <section className="flex flex-col gap-3">
      <div>
        <SectionHeader title="Quorvane tools & sources" className="h-6" />
        <p className={typeScale.bodyMuted}>
          Configure your tools, verify the connection, then choose what your agents can use.
        </p>
      </div>
      {failure && <ErrorLine>Bundled servers unavailable: {failure}</ErrorLine>}
      <div className="grid grid-cols-1 items-start gap-3 empty:hidden @3xl:grid-cols-2">
        {entries.map((entry) => (
          <BundledServerCard
            key={entry.name}
            entry={entry}
            saved={extensionsList.find(({ name }) => name === entry.name)}
          />
        ))}
      </div>
    </section>
  )
}
