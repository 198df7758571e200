import { useEffect } from 'react'
import type { Project } from '../../../shared/channels.ts'
import { fireAppEvent, onAppEvent } from '../../engine/app-event.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

/** The folders that the person registered; null until they have been read. */
const registry = createStore<readonly Project[] | null>(null)

let isFollowed = false

function follow() {
  if (isFollowed) return
  isFollowed = true
  onAppEvent('projects-changed', ({ projects }) => registry.set(projects))
  window.desktopBridge.listProjects().then(
    (projects) => registry.get() ?? registry.set(projects),
    (error) => {
      console.error('Failed to load projects:', error)
      registry.set(registry.get() ?? [])
    },
  )
}

export function useProjects(): readonly Project[] | null {
  useEffect(follow, [])
  return useStore(registry)
}

function tell(projects: Project[], added: Project[]) {
  fireAppEvent('projects-changed', { projects, added })
  return { projects, added }
}

/** Asks for a folder. Nothing when the person chose none. */
export async function addProjectFolder(): Promise<{ projects: Project[]; added: Project[] } | undefined> {
  const { directoryChooser, listProjects, addProject } = window.desktopBridge
  const { canceled, filePaths } = await directoryChooser(window.appConfig.get('MARLO_WORKING_DIR'))
  const [folder] = filePaths
  if (canceled || !folder) return
  const known = new Set((await listProjects()).map(({ path }) => path))
  const projects = await addProject(folder)
  return tell(
    projects,
    projects.filter(({ path }) => !known.has(path)),
  )
}

export async function removeProjectFolder(path: string): Promise<Project[]> {
  return tell(await window.desktopBridge.removeProject(path), []).projects
}
