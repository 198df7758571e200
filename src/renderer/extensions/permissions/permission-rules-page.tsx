import { usePageOptions } from '../../foundation/navigation/use-page-options.ts'
import { useViewNavigation, type ViewName, type ViewState } from '../../foundation/navigation/view-navigation.ts'
import { PermissionRulesView } from './permission-rules-view.tsx'

const PARENT_VIEWS: ViewName[] = ['pair', 'settings', 'sessions', 'schedules', 'recipes', 'skills']

export default function PermissionRulesPage() {
  const { parentView, parentViewOptions } = usePageOptions<{ parentView: string; parentViewOptions: ViewState }>()
  const goTo = useViewNavigation()
  const parent = PARENT_VIEWS.find((view) => view === parentView) ?? 'chat'
  return <PermissionRulesView onClose={() => goTo(parent, parent === 'settings' ? parentViewOptions : undefined)} />
}
