import { PageLayout } from '../foundation/kit/page-layout.tsx'
import { spacing, typeScale } from '../foundation/look/class-maps.ts'
import { cn } from '../foundation/look/cn.ts'

/** Stands on a route until its screen does. */
export function NotBuiltYet({ name }: { name: string }) {
  return (
    <PageLayout className={spacing.page}>
      <p className={cn('m-auto', typeScale.bodyMuted)}>{name}: this page is not built yet.</p>
    </PageLayout>
  )
}
