import ShieldCheck from 'lucide-react/icons/shield-check'
import { SUPERVISOR_ROUTES } from './supervisor-routes.ts'

export const supervisorNavItem = () => ({
  id: 'supervisor' as const,
  path: SUPERVISOR_ROUTES.jobs,
  icon: ShieldCheck,
})
