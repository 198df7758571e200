import { VIEW_ROUTES } from '../../shared/view-routes.ts'

/** What a new chat window is for. */
export interface ChatWindowRequest {
  dir?: string
  /** The person chose that folder, so the window offers a session there. */
  isForFolder?: boolean
  /** A page named that folder, so its engine knows it. */
  isOfPage?: boolean
  /** Placed in the new chat once the page is ready. */
  initialMessage?: string
  /** The prompt is typed, and waits for the person to send it. */
  initialMessageNoAutoSubmit?: boolean
  sessionExtensions?: string[]
  resumeSessionId?: string
  viewType?: string
  /** The encoded recipe of a link. */
  recipeDeeplink?: string
  recipeId?: string
  recipeParameters?: Record<string, string>
}

/** Where the page of a new window begins. */
export function buildRouteHash(request: ChatWindowRequest): string {
  const { viewType = '', initialMessage, recipeDeeplink, recipeId, resumeSessionId } = request
  const startsChat = Boolean(initialMessage || recipeDeeplink || recipeId)
  const query = new URLSearchParams()
  let route = Object.hasOwn(VIEW_ROUTES, viewType) ? VIEW_ROUTES[viewType as keyof typeof VIEW_ROUTES] : '/'
  if (route === '/' && (startsChat || resumeSessionId)) route = '/pair'
  if (resumeSessionId) query.set('resumeSessionId', resumeSessionId)
  else if (route === '/pair' && !startsChat) query.set('newSession', '1')
  return `${route}?${query}`
}
