import { EventEmitter } from 'node:events'
import type { NotificationConstructorOptions } from 'electron'
import { chromium, isHeadless, onChromiumStart } from './chromium.ts'
import { recordOutsideEvent } from './outside.ts'

const shownNotifications = new Map<string, Notification>()
let lastId = 0

export class Notification extends EventEmitter {
  static isSupported = () => true
  static all = shownNotifications

  readonly id = String(++lastId)
  title: string
  body: string

  constructor({ title = '', body = '' }: NotificationConstructorOptions = {}) {
    super()
    this.title = title
    this.body = body
  }

  show = () => {
    const { id, title, body } = this
    shownNotifications.set(id, this)
    recordOutsideEvent({ kind: 'notification', id, title, body })
    this.emit('show', {})
    if (isHeadless) return
    const iconUrl = `data:image/png;base64,${BLANK_ICON}`
    const options = JSON.stringify({ type: 'basic', title, message: body, iconUrl })
    chromium()
      .then(({ desktop }) => desktop(`chrome.notifications.create('${id}', ${options})`))
      .catch((error) => this.emit('failed', {}, String(error)))
  }

  close = () => {
    shownNotifications.delete(this.id)
    this.emit('close', {})
  }
}

const BLANK_ICON = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='

onChromiumStart(({ onDesktopEvent }) => {
  onDesktopEvent('chrome.notifications.onClicked', (id) => shownNotifications.get(id as string)?.emit('click', {}))
})
