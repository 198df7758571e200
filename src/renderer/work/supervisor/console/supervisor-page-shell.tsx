import type { ReactNode } from 'react'
import { PageLayout } from '../../../foundation/kit/page-layout.tsx'
import { ScrollArea } from '../../../foundation/kit/scroll-area.tsx'

/** The frame of a console page. It begins below the controls that float over the window's top. */
export const SupervisorPageShell = ({ testId, children }: { testId: string; children: ReactNode }) => (
  <PageLayout removeTopPadding data-testid={testId}>
    <div aria-hidden data-testid="supervisor-chrome-strip" className="h-12 shrink-0" />
    <ScrollArea data-testid={`${testId}-scroll`} className="min-h-0 flex-1">
      <div data-clear-of-chrome="true" className="mx-auto flex w-full max-w-5xl flex-col gap-4 px-qv-page pb-10">
        {children}
      </div>
    </ScrollArea>
  </PageLayout>
)
