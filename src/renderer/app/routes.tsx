import { lazy, Suspense } from 'react'
import { Navigate, Route, Routes, useSearchParams } from 'react-router'
import { linkOrSwarmPath, swarmMlxTabPath } from '../foundation/navigation/page-paths.ts'
import OnboardingGuard from '../providers/onboarding/onboarding-guard.tsx'
import LandingView from './landing/landing-view.tsx'
import { AppLayoutContent } from './layout/app-layout-content.tsx'
import { NavigationProvider } from './layout/navigation-provider.tsx'
import { CurrentChatProvider } from './open-chats/current-chat.tsx'
import { PairRoute } from './pair/pair-route.tsx'

/*
 * Every screen is a module of the room it belongs to, loaded when it is first wanted. A screen takes no props: where it
 * was opened from, and with what, it reads with `usePageOptions`. Only two are there from the start: the landing,
 * since windows begin there, and the chats' route, since it keeps count of the chats that are open.
 */
const SessionsView = lazy(() => import('./sessions/sessions-view.tsx'))
const ProviderSelectionPage = lazy(() => import('../providers/provider-selection-page.tsx'))
const ProvidersPage = lazy(() => import('../providers/providers-page.tsx'))
const NodesPage = lazy(() => import('../engine-local/nodes/nodes-page.tsx'))
const SettingsPage = lazy(() => import('../settings/settings-page.tsx'))
const ExtensionsPage = lazy(() => import('../extensions/extensions-page.tsx'))
const AppsPage = lazy(() => import('../extensions/apps-page.tsx'))
const StandaloneAppPage = lazy(() => import('../extensions/standalone-app-page.tsx'))
const SkillsPage = lazy(() => import('../extensions/skills-page.tsx'))
const MemoriesPage = lazy(() => import('../extensions/memories-page.tsx'))
const ImagesPage = lazy(() => import('../extensions/images-page.tsx'))
const VoicesPage = lazy(() => import('../extensions/voices-page.tsx'))
const PermissionRulesPage = lazy(() => import('../extensions/permission-rules-page.tsx'))
const RecipesPage = lazy(() => import('../recipes/recipes-page.tsx'))
const SchedulesPage = lazy(() => import('../recipes/schedules-page.tsx'))
const VevevWorkPage = lazy(() => import('../work/vevev-work-page.tsx'))
const SupervisorJobsPage = lazy(() => import('../work/supervisor-jobs-page.tsx'))
const SupervisorRulesPage = lazy(() => import('../work/supervisor-rules-page.tsx'))
const SupervisorAuditPage = lazy(() => import('../work/supervisor-audit-page.tsx'))
const BenchmarkPage = lazy(() => import('../benchmark/benchmark-page.tsx'))

/** Links of older versions name a place of the engine in `tab`. */
function ProvidersRoute() {
  const [query] = useSearchParams()
  const elsewhere = linkOrSwarmPath(query.get('tab'))
  return elsewhere ? <Navigate to={elsewhere} replace /> : <ProvidersPage />
}

const ChatsLayout = () => (
  <OnboardingGuard>
    <CurrentChatProvider contextKey="hub">
      <NavigationProvider>
        <AppLayoutContent />
      </NavigationProvider>
    </CurrentChatProvider>
  </OnboardingGuard>
)

export const AppRoutes = () => (
  <Suspense>
    <Routes>
      <Route path="configure-providers" element={<ProviderSelectionPage />} />
      <Route path="standalone-app" element={<StandaloneAppPage />} />
      <Route path="/" element={<ChatsLayout />}>
        <Route index element={<LandingView />} />
        <Route path="pair" element={<PairRoute />} />
        <Route path="settings" element={<SettingsPage />} />
        <Route
          path="extensions"
          element={
            <CurrentChatProvider contextKey="extensions">
              <ExtensionsPage />
            </CurrentChatProvider>
          }
        />
        <Route path="apps" element={<AppsPage />} />
        <Route path="sessions" element={<SessionsView />} />
        <Route path="schedules" element={<SchedulesPage />} />
        <Route path="recipes" element={<RecipesPage />} />
        <Route path="vevev-work" element={<VevevWorkPage />} />
        <Route path="supervisor" element={<SupervisorJobsPage />} />
        <Route path="supervisor/rules" element={<SupervisorRulesPage />} />
        <Route path="supervisor/audit" element={<SupervisorAuditPage />} />
        <Route path="nodes" element={<NodesPage />} />
        <Route path="quorvane-swarm" element={<ProvidersRoute />} />
        <Route path="mlx-engine" element={<Navigate to={swarmMlxTabPath('engine')} replace />} />
        <Route path="benchmark" element={<BenchmarkPage />} />
        <Route path="skills" element={<SkillsPage />} />
        <Route path="memories" element={<MemoriesPage />} />
        <Route path="images" element={<ImagesPage />} />
        <Route path="voices" element={<VoicesPage />} />
        <Route path="permission" element={<PermissionRulesPage />} />
      </Route>
    </Routes>
  </Suspense>
)
