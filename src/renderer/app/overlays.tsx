import type { ComponentType } from 'react'
import { OpenForkedSessions } from '../chat/open-forked-sessions.tsx'
import { AnnouncementModal } from '../foundation/markdown/announcement-modal.tsx'
import { ProviderConnectionsWatcher } from '../providers/connections/provider-connections-watcher.tsx'
import { TelemetryConsentPrompt } from '../providers/telemetry/telemetry-consent-prompt.tsx'
import { RecipeParameterHost } from '../recipes/parameters/recipe-parameter-host.tsx'
import { RecipeTrustHost } from '../recipes/trust/recipe-warning-modal.tsx'
import { BenchmarkAutoOpen } from './window-events/benchmark-auto-open.tsx'

/** Where other rooms put what has no route of its own. Each is a component without props; most show nothing at first. */

/** Over every route, inside the router. */
export const everywhere: ComponentType[] = [
  RecipeTrustHost,
  RecipeParameterHost,
  BenchmarkAutoOpen,
  ProviderConnectionsWatcher,
]

/** With the chats' layout: what works for the open chats, and what lies over their navigation. */
export const besideChats: ComponentType[] = [OpenForkedSessions]

/** Dialogs that never navigate, outside the router. */
export const outsideRouter: ComponentType[] = [AnnouncementModal, TelemetryConsentPrompt]
