import { BrowserWindow } from 'electron'
import type { Pushes } from '../../shared/channels.ts'
import { sendToWindows } from '../reach.ts'

export const pushToPages = <C extends keyof Pushes>(channel: C, ...values: Parameters<Pushes[C]>): void =>
  void sendToWindows(BrowserWindow.getAllWindows(), channel, ...values)
