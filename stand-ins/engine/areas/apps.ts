import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { refused } from '../failures.ts'
import { addApp, appNamed, appsOf, isHtml } from '../world/apps.ts'

export function appMethods({ world }: Engine): Area {
  return {
    '_marlo/unstable/apps/list': () => ({ apps: appsOf(world).value.apps }),
    '_marlo/unstable/apps/export': ({ name }) => ({ html: appNamed(world, name).text }),
    '_marlo/unstable/apps/import': ({ html }) => {
      if (!isHtml(html)) throw refused('This file doesn’t contain any HTML.')
      const [, title = 'App'] = /<title[^>]*>([^<]+)<\/title>/i.exec(html) ?? []
      const { name } = addApp(world, title, { text: html })
      return { name, message: `The app “${name}” was imported.` }
    },
  }
}
