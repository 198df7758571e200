import { lazy } from 'react'
import { TurnFinishedNotices } from '../chat/controller/turn-finished.ts'
import { OpenForkedSessions } from '../chat/open-forked-sessions.tsx'
import { MlxTrayActionHandler } from '../engine-local/tray-actions/mlx-tray-action-handler.tsx'
import { ExtensionInstallHost } from '../extensions/install/extension-install-host.tsx'
import { fetched } from '../foundation/places/create-place.ts'
import { ProviderConnectionsWatcher } from '../providers/connections/provider-connections-watcher.tsx'
import * as providers from '../providers/places.ts'
import { RecipeParameterHost } from '../recipes/parameters/recipe-parameter-host.tsx'
import { RecipeTrustHost } from '../recipes/trust/recipe-trust-host.tsx'
import * as settings from '../settings/places.ts'
import * as app from './places.ts'
import { BenchmarkAutoOpen } from './window-events/benchmark-auto-open.tsx'

/*
 * Lists which components are shown in which place of a window, and in which order. Screens are in routes.tsx. The
 * components of a chat are in fill-chat-places.ts, because here they would delay the first screen of every window.
 *
 * Everything that this file imports directly is loaded before the first screen, so it only imports components that have
 * to listen from the start. The components in window-parts.ts are loaded right after that screen, and `lazy` ones when
 * they are first rendered.
 */

const windowParts = () => import('./window-parts.ts')

app.insideRouter.fill(
  RecipeTrustHost,
  RecipeParameterHost,
  BenchmarkAutoOpen,
  ProviderConnectionsWatcher,
  OpenForkedSessions,
  TurnFinishedNotices,
  MlxTrayActionHandler,
  ExtensionInstallHost,
  fetched(windowParts, 'LinkTrayFeeder'),
)
app.besideChats.fill(
  fetched(windowParts, 'GlanceSessionsReporter'),
  fetched(windowParts, 'NotesOfferHost'),
  fetched(windowParts, 'DictationWatcher'),
  fetched(windowParts, 'LoopDriver'),
  fetched(windowParts, 'TourHost'),
)
app.sidebarSections.fill(
  fetched(windowParts, 'SupervisorSection'),
  fetched(windowParts, 'VevevWorkSection'),
  fetched(windowParts, 'BenchmarkNavSection'),
)
app.landingNotices.fill(fetched(windowParts, 'WaitingDesks'))
app.sidebarDock.fill(fetched(windowParts, 'EngineGlanceSlot'))
app.navItemChips.fill({ itemId: 'nodes', Chip: lazy(() => import('../glance/dock/nodes-nav-chip.tsx')) })
app.outsideRouter.fill(fetched(windowParts, 'AnnouncementModal'), fetched(windowParts, 'TelemetryConsentPrompt'))

providers.engineTab.fill(fetched(() => import('../engine-local/engine/mlx-engine-view.tsx'), 'MlxEngineSection'))

settings.supervisorTab.fill(lazy(() => import('../work/supervisor/levers/supervisor-settings.tsx')))
settings.toursCard.fill(lazy(() => import('../tours/settings-card/tours-settings-section.tsx')))
