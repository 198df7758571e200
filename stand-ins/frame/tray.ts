import { EventEmitter } from 'node:events'
import type { Tray as ElectronTray } from 'electron'
import type { Menu } from './menu.ts'
import { NativeImage, nativeImage } from './native-image.ts'

type Members = Pick<ElectronTray, 'setImage' | 'setToolTip' | 'setTitle' | 'setContextMenu' | 'destroy' | 'isDestroyed'>

const trays = new Set<Tray>()

export class Tray extends EventEmitter implements Members {
  static all = () => [...trays]

  image!: NativeImage
  toolTip = ''
  title = ''
  menu: Menu | null = null

  constructor(image: Parameters<ElectronTray['setImage']>[0]) {
    super()
    this.setImage(image)
    trays.add(this)
  }

  setImage: ElectronTray['setImage'] = (image) => {
    const read = image instanceof NativeImage ? image : nativeImage.createFromPath(String(image))
    if (read.isEmpty()) throw new Error(`Failed to load image from path '${image}'`)
    this.image = read
  }
  setToolTip = (text: string) => {
    this.toolTip = text
  }
  setTitle = (title: string) => {
    this.title = title
  }
  setContextMenu: ElectronTray['setContextMenu'] = (menu) => {
    this.menu = menu as unknown as Menu | null
  }
  destroy = () => void trays.delete(this)
  isDestroyed = () => !trays.has(this)
}
