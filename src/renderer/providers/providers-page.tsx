import { useIntl } from 'react-intl'
import { useSearchParams } from 'react-router'
import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'
import { PageHeader } from '../foundation/kit/page-header.tsx'
import { PageLayout } from '../foundation/kit/page-layout.tsx'
import { ScrollArea } from '../foundation/kit/scroll-area.tsx'
import { Segmented } from '../foundation/kit/segmented.tsx'
import { parseMlxSection, parseSwarmTab, type SwarmTab } from '../foundation/navigation/page-paths.ts'
import { CloudProvidersSection } from './cloud/cloud-providers-section.tsx'
import { providersMessages as messages, quorvaneSwarmMessages } from './messages.ts'

/** Where models run: on the person's own Macs, and with the cloud providers. The address remembers what is shown. */
export default function ProvidersPage() {
  const { formatMessage } = useIntl()
  const [query, setQuery] = useSearchParams()
  // Who comes here without a wish wants a model, and the local engine has nothing to show yet.
  const tab = parseSwarmTab(query.get('tab') ?? 'cloud')
  const section = parseMlxSection(query.get('mlx'))
  const show = (next: SwarmTab) =>
    setQuery(next === 'mlx' ? { tab: next, mlx: section } : { tab: next }, { replace: true })

  return (
    <PageLayout>
      <div className="px-qv-page pt-4 pb-4">
        <PageHeader
          title={formatMessage(messages.title)}
          subtitle={formatMessage(messages.subtitle)}
          actions={
            <Segmented
              data-tour="providers-tabs"
              aria-label={formatMessage(messages.sections)}
              value={tab}
              onChange={show}
              options={[
                { value: 'mlx', label: formatMessage(messages.tabMlx) },
                { value: 'cloud', label: formatMessage(quorvaneSwarmMessages.tabCloud) },
              ]}
            />
          }
        />
      </div>
      <ScrollArea className="min-h-0 flex-1">
        <div className="px-qv-page pt-2 pb-10">
          {tab === 'cloud' ? <CloudProvidersSection /> : <NotBuiltYet name="The local engine" />}
        </div>
      </ScrollArea>
    </PageLayout>
  )
}
