import type { OpenedSessionMeta } from '../../../shared/protocol/acp.ts'
import type { Recipe, SubRecipeText } from '../../../shared/protocol/recipes.ts'
import type { SessionInfo } from '../../../shared/protocol/sessions.ts'
import { DEFAULT_SESSION_NAME } from '../../../shared/session-name.ts'

/** A session as its chat shows it. Times are ISO texts, empty when unknown. */
export interface SessionRecord {
  id: string
  name: string
  working_dir: string
  created_at: string
  updated_at: string
  last_message_at?: string
  message_count: number
  archived_at?: string
  project_id?: string
  provider_name?: string
  model_config: { model_name: string } | null
  /** "user", "scheduled" and others. */
  session_type?: string
  recipe?: Recipe
  /** With these it runs the recipe's `sub_recipes`, as far as the engine tells. */
  sub_recipes?: SubRecipeText[]
  /** What was filled into the recipe's parameters. */
  user_recipe_values?: Record<string, string>
  /** The person chose the name. */
  user_set_name?: boolean
}

/** A row of a list of sessions. */
export interface SessionListItem {
  id: string
  name: string
  workingDir: string
  updatedAt: string
  messageCount: number
  lastMessageAt?: string
  createdAt: string
  archivedAt?: string
  projectId?: string
  providerId?: string
  modelId?: string
  userSetName?: boolean
  hasRecipe?: boolean
  /** Another window has it, or may come back to it, here or at another computer. */
  isOpenElsewhere?: boolean
}

/** Somebody has written in it, though `/clear` may have emptied it since. */
export const wasUsed = ({ messageCount, lastMessageAt }: SessionListItem) => messageCount > 0 || Boolean(lastMessageAt)

/** What the engine says of a session beside the protocol's own fields; taken as it comes. */
type InfoMeta = Partial<Omit<SessionListItem, 'id' | 'name' | 'workingDir' | 'updatedAt'>> & { sessionType?: string }

const metaOf = ({ _meta }: SessionInfo): InfoMeta => _meta ?? {}

export function toSessionRecord(info: SessionInfo, opened: OpenedSessionMeta = {}): SessionRecord {
  const meta = metaOf(info)
  const created = meta.createdAt ?? info.updatedAt ?? ''
  return {
    id: String(info.sessionId),
    name: info.title || DEFAULT_SESSION_NAME,
    working_dir: typeof opened.workingDir === 'string' ? opened.workingDir : info.cwd,
    created_at: created,
    updated_at: info.updatedAt ?? created,
    last_message_at: meta.lastMessageAt,
    message_count: meta.messageCount ?? 0,
    archived_at: meta.archivedAt,
    project_id: meta.projectId,
    provider_name: meta.providerId,
    model_config: meta.modelId ? { model_name: meta.modelId } : null,
    session_type: meta.sessionType,
    recipe: opened.recipe ?? undefined,
    sub_recipes: opened.subRecipes ?? undefined,
    user_recipe_values: opened.userRecipeValues ?? undefined,
    user_set_name: meta.userSetName,
  }
}

export function toSessionListItem(info: SessionInfo): SessionListItem {
  const { createdAt, messageCount, sessionType: _, ...meta } = metaOf(info)
  const updatedAt = info.updatedAt ?? ''
  return {
    id: String(info.sessionId),
    name: info.title || DEFAULT_SESSION_NAME,
    workingDir: info.cwd,
    updatedAt,
    messageCount: messageCount ?? 0,
    lastMessageAt: meta.lastMessageAt,
    createdAt: createdAt ?? updatedAt,
    archivedAt: meta.archivedAt,
    projectId: meta.projectId,
    providerId: meta.providerId,
    modelId: meta.modelId,
    userSetName: meta.userSetName,
    hasRecipe: meta.hasRecipe,
    isOpenElsewhere: meta.isOpenElsewhere,
  }
}
