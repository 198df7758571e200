import { useEffect } from 'react'
import type { Project } from '../../../shared/channels.ts'
import { fireAppEvent, onAppEvent } from '../../engine/app-event.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

/** The folders that the person registered; null until they have been read. */
const registry = createStore<readonly Project[] | null>(null)

/** Grows with each read and each change, so that a late answer replaces no newer one. */
let newest = 0

function readProjects() {
  const mine = ++newest
  window.desktopBridge.listProjects().then(
    (projects) => mine === newest && registry.set(projects),
    (error) => {
      console.error('Failed to load projects:', error)
      if (mine === newest) registry.set(registry.get() ?? [])
    },
  )
}

/** Read anew by each view that comes: a folder may have been deleted meanwhile, and nobody tells of that. */
export function useProjects(): readonly Project[] | null {
  useEffect(() => {
    readProjects()
    return onAppEvent('projects-changed', ({ projects }) => {
      newest++
      registry.set(projects)
    })
  }, [])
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
