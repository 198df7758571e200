import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { notFound, refused } from '../failures.ts'
import { appsOf } from '../world/apps.ts'
import { freeName, nameOfTitle } from '../world/names.ts'

export function appMethods({ world }: Engine): Area {
  const apps = appsOf(world)
  return {
    '_marlo/unstable/apps/list': () => ({ apps: apps.value.apps }),
    '_marlo/unstable/apps/export': ({ name }) => {
      const app = apps.value.apps.find((known) => known.name === name)
      if (!app) throw notFound(`There is no app “${name}”.`)
      return { html: app.text }
    },
    '_marlo/unstable/apps/import': ({ html }) => {
      if (!/<\w+[^>]*>/.test(html)) throw refused('This file holds no HTML.')
      const [, title = 'App'] = /<title[^>]*>([^<]+)<\/title>/i.exec(html) ?? []
      const name = freeName(nameOfTitle(title, 'app'), (free) => apps.value.apps.some((app) => app.name === free))
      apps.value.apps.push({
        name,
        uri: `ui://apps/${name}`,
        description: title.trim(),
        mcpServers: ['apps'],
        text: html,
      })
      apps.changed()
      return { name, message: `The app “${name}” was imported.` }
    },
  }
}
