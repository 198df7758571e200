import AppWindow from 'lucide-react/icons/app-window'
import FileDown from 'lucide-react/icons/file-down'
import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { EmptyState } from '../../foundation/kit/empty-state.tsx'
import { HiddenFileInput } from '../../foundation/kit/hidden-file-input.tsx'
import { PageHeader } from '../../foundation/kit/page-header.tsx'
import { PageLayout } from '../../foundation/kit/page-layout.tsx'
import { ScrollArea } from '../../foundation/kit/scroll-area.tsx'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { toneText } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { AppCard } from './app-card.tsx'
import { importAppFile } from './app-commands.ts'
import type { ListedApp } from './app-entries.ts'
import { appsViewMessages as messages } from './messages.ts'
import { useApps } from './use-apps.ts'

const AppsGrid = ({ apps }: { apps: readonly ListedApp[] }) => (
  <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(280px,100%),1fr))] justify-center gap-4">
    {apps.map((app) => (
      <AppCard key={`${app.uri}-${app.mcpServers.join(',')}`} app={app} />
    ))}
  </ul>
)

export default function AppsView() {
  const { formatMessage } = useIntl()
  const { apps, error, retry, showImported } = useApps()
  const chooser = useRef<HTMLInputElement>(null)

  const importChosen = async (file: File) => {
    if (await importAppFile(file)) await showImported()
  }

  if (error !== undefined && !apps?.length)
    return (
      <PageLayout className="items-center justify-center gap-4 px-qv-page">
        <h1 className="sr-only">{formatMessage(messages.title)}</h1>
        <p role="alert" className={cn('max-w-[70ch] text-center wrap-anywhere', toneText.err)}>
          {formatMessage(messages.errorLoading, { error })}
        </p>
        <Button variant="primary" onClick={retry}>
          {formatMessage(messages.retry)}
        </Button>
      </PageLayout>
    )
  return (
    <PageLayout>
      <div className="px-qv-page py-4">
        <PageHeader
          title={formatMessage(messages.title)}
          subtitle={<p className="max-w-[70ch]">{formatMessage(messages.description)}</p>}
          actions={
            <Button icon={<FileDown />} onClick={() => chooser.current?.click()}>
              {formatMessage(messages.importApp)}
            </Button>
          }
        />
        <HiddenFileInput ref={chooser} accept=".html" onFile={importChosen} />
      </div>
      <ScrollArea className="min-h-0 flex-1">
        <div className="px-qv-page pt-2 pb-10">
          {!apps ? (
            <LoadingLine className="justify-center py-24">{formatMessage(messages.loading)}</LoadingLine>
          ) : apps.length === 0 ? (
            <EmptyState
              className="mt-10"
              icon={<AppWindow />}
              title={formatMessage(messages.noAppsTitle)}
              body={formatMessage(messages.noAppsDescription)}
            />
          ) : (
            <AppsGrid apps={apps} />
          )}
        </div>
      </ScrollArea>
    </PageLayout>
  )
}
