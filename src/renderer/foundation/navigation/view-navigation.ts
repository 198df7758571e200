import { useCallback } from 'react'
import { useNavigate } from 'react-router'

const routes = {
  chat: '/',
  pair: '/pair',
  settings: '/settings',
  sessions: '/sessions',
  schedules: '/schedules',
  recipes: '/recipes',
  skills: '/skills',
  permission: '/permission',
  ConfigureProviders: '/configure-providers',
  extensions: '/extensions',
  mlxEngine: '/quorvane-swarm?tab=mlx&mlx=engine',
  nodes: '/nodes',
}

export type ViewName = keyof typeof routes
export type ViewState = Record<string, unknown>
export type ViewNavigation = (view: ViewName, state?: ViewState) => void

export function useViewNavigation(): ViewNavigation {
  const navigate = useNavigate()
  return useCallback(
    (view, state) => {
      const session = view === 'pair' && typeof state?.resumeSessionId === 'string' ? state.resumeSessionId : undefined
      const query = session === undefined ? '' : `?${new URLSearchParams({ resumeSessionId: session })}`
      navigate((routes[view] ?? '/') + query, { state })
    },
    [navigate],
  )
}
