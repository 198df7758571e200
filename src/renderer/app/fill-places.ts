import { TurnFinishedNotices } from '../chat/controller/turn-finished.ts'
import { OpenForkedSessions } from '../chat/open-forked-sessions.tsx'
import * as chat from '../chat/places.ts'
import { fetched } from '../foundation/places/create-place.ts'
import { ProviderConnectionsWatcher } from '../providers/connections/provider-connections-watcher.tsx'
import { RecipeParameterHost } from '../recipes/parameters/recipe-parameter-host.tsx'
import { RecipeTrustHost } from '../recipes/trust/recipe-trust-host.tsx'
import * as app from './places.ts'
import { BenchmarkAutoOpen } from './window-events/benchmark-auto-open.tsx'

/*
 * Who stands where: the whole composition, each place in its order. Screens are in routes.tsx.
 *
 * What is imported above is loaded before the first screen, so it is only what has to listen from the start. What is
 * `fetched` comes when its place is wanted, for a chat's places with the chat's own code. What is `lazy` comes when it
 * is drawn.
 */

// The window

app.everywhere.fill(RecipeTrustHost, RecipeParameterHost, BenchmarkAutoOpen, ProviderConnectionsWatcher)

app.everywhere.fill(OpenForkedSessions, TurnFinishedNotices)

app.outsideRouter.fill(
  fetched(() => import('../foundation/markdown/announcement-modal.tsx'), 'AnnouncementModal'),
  fetched(() => import('../providers/telemetry/telemetry-consent-prompt.tsx'), 'TelemetryConsentPrompt'),
)

// A chat

chat.topDock.fill(fetched(() => import('../chat/recipe/recipe-header.tsx'), 'RecipeHeader'))

chat.openings.fill(fetched(() => import('../chat/recipe/recipe-activities.tsx'), 'RecipeActivities'))

chat.answerNotices.fill(
  fetched(() => import('../chat/notices/link-drop-notice.tsx'), 'linkDropNotice'),
  fetched(() => import('../chat/notices/network-cut-notice.tsx'), 'networkCutNotice'),
  fetched(() => import('../chat/notices/provider-error-notice.tsx'), 'providerErrorNotice'),
)

chat.rowsUnderList.fill(
  fetched(() => import('../chat/working/turn-working-row.tsx'), 'TurnWorkingRow'),
  fetched(() => import('../chat/working/unanswered-prompt.tsx'), 'UnansweredPrompt'),
  fetched(() => import('../chat/working/background-work-line.tsx'), 'BackgroundWorkLine'),
  fetched(() => import('../chat/working/forming-calls.ts'), 'FormingCallsPublisher'),
)

chat.rails.fill(fetched(() => import('../chat/rail/session-rail.tsx'), 'SessionRail'))

chat.railTabs.fill(
  fetched(() => import('../chat/rail/use-changes-tab.ts'), 'useChangesTab'),
  fetched(() => import('../chat/rail/use-context-tab.ts'), 'useContextTab'),
)

chat.trays.fill(fetched(() => import('../chat/trays/needs-you-tray.tsx'), 'NeedsYouTray'))

// Its composer

chat.composerBanners.fill(fetched(() => import('../chat/working/turn-elsewhere-banner.tsx'), 'TurnElsewhereBanner'))

chat.composerChips.fill(fetched(() => import('../providers/models-bar/models-bar.tsx'), 'ModelsBottomBar'))
