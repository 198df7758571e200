import { request } from 'node:http'
import type { Order } from './control.ts'

/** Gives an order to the engine that was started with this path in VESK_ENGINE_CONTROL. */
export function order<T = unknown>(path: string, wanted: Order): Promise<T> {
  return new Promise((resolve, reject) => {
    const sent = request({ socketPath: path, method: 'POST' }, async (response) => {
      let text = ''
      for await (const part of response) text += part
      const { result, error } = JSON.parse(text)
      if (error) reject(new Error(error))
      else resolve(result)
    })
    sent.on('error', reject).end(JSON.stringify(wanted))
  })
}
