import { spacing, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { PageLayout } from './page-layout.tsx'

/** Stands on a route until its screen does. */
export function NotBuiltYet({ name }: { name: string }) {
  return (
    <PageLayout className={spacing.page}>
      <p className={cn('m-auto', typeScale.bodyMuted)}>{name}: this page is not built yet.</p>
    </PageLayout>
  )
}
