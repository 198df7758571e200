import { EventEmitter } from 'node:events'
import type { Tray as ElectronTray } from 'electron'
import type { Menu } from './menu.ts'
import { NativeImage, nativeImage } from './native-image.ts'

type Members = Pick<ElectronTray, 'setImage' | 'setToolTip' | 'setTitle' | 'setContextMenu' | 'destroy' | 'isDestroyed'>

const trays = new Set<Tray>()

export const trayChanges = new EventEmitter<{ changed: [] }>()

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
    trayChanges.emit('changed')
  }
  setToolTip = (text: string) => {
    this.toolTip = text
    trayChanges.emit('changed')
  }
  setTitle = (title: string) => {
    this.title = title
    trayChanges.emit('changed')
  }
  setContextMenu: ElectronTray['setContextMenu'] = (menu) => {
    this.menu = menu as unknown as Menu | null
  }
  destroy = () => {
    if (trays.delete(this)) trayChanges.emit('changed')
  }
  isDestroyed = () => !trays.has(this)
}
