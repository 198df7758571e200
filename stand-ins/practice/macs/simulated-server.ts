import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { InferenceServer, ServeResult } from '../../../engine/macs/way.ts'
import { sendJson, sendText } from '../../../engine/server.ts'
import type { Model, Turn } from '../../../engine/turns/turn.ts'
import type { ModelProfile } from '../../../src/shared/protocol/mlx-engine/settings.ts'
import { GB, type Speed } from './catalog.ts'
import type { MacRecord } from './mac-record.ts'
import { SimulatedRequest } from './simulated-request.ts'

export interface ServerPlan extends Speed {
  servedModelId: string
  contextWindow: number
  residentBytes: number
  capacity?: number
  sampling?: ModelProfile
  /** The preferred port. If it is taken, any free one is used. */
  port?: number
}

interface ServerSurroundings {
  /** Determines which phases are held, the speed, and the simulated errors. */
  record: MacRecord
  /** The model that generates the text. */
  model: Model
  /** Returns why other Macs can't reach this server now, or undefined if they can. */
  whyRelayIsDown: () => string | undefined
}

/**
 * Simulates an inference server. It doesn't compute anything, but reports the progress of the practice model's answers
 * on `/v1/status`.
 */
export class SimulatedServer implements InferenceServer {
  readonly servedModelId: string
  readonly contextWindow: number
  readonly capacity: number
  readonly #plan: ServerPlan
  readonly #around: ServerSurroundings
  readonly #http = createServer((request, response) => this.#handleRequest(request, response))
  readonly #relayPath = `/relay/${randomBytes(16).toString('hex')}`
  readonly #startedAt = Date.now()
  readonly #requests = new Set<SimulatedRequest>()
  /** The number of cached tokens by chat. These tokens needn't be read again. */
  readonly #cache = new Map<string, number>()
  readonly #totals = { requests: 0, prompt: 0, completion: 0, cached: 0, hits: 0 }
  #stopped: string | undefined
  port = 0

  static async start(plan: ServerPlan, around: ServerSurroundings): Promise<SimulatedServer> {
    const server = new SimulatedServer(plan, around)
    const listen = (port: number) => once(server.#http.listen(port, '127.0.0.1').unref(), 'listening')
    await listen(plan.port ?? 0).catch(() => listen(0))
    server.port = (server.#http.address() as AddressInfo).port
    return server
  }

  private constructor(plan: ServerPlan, around: ServerSurroundings) {
    this.#plan = plan
    this.#around = around
    this.servedModelId = plan.servedModelId
    this.contextWindow = plan.contextWindow
    this.capacity = plan.capacity ?? 4
  }

  get baseUrl() {
    return `http://127.0.0.1:${this.port}`
  }

  get relayUrl() {
    return this.baseUrl + this.#relayPath
  }

  get #active() {
    return [...this.#requests].filter(({ phase }) => phase !== 'leaving')
  }

  get activeRequests() {
    return this.#active.length
  }

  get generationTps() {
    return this.#active.reduce((sum, request) => sum + (request.phase === 'writing' ? request.speed.decodeTps : 0), 0)
  }

  /** Closes the port and aborts all answers with the given reason. */
  stop(why = 'the engine was stopped.') {
    this.#stopped = why
    this.#http.close()
    this.#http.closeAllConnections()
    for (const request of this.#requests) request.abort(why)
  }

  /** Aborts answers for other Macs that can no longer reach this server. */
  checkRelay() {
    const why = this.#around.whyRelayIsDown()
    for (const request of this.#requests) if (why && request.isRelayed) request.abort(why)
  }

  async serve(turn: Turn, { isRelayed }: { isRelayed: boolean }): Promise<ServeResult> {
    const cut = this.#stopped ?? (isRelayed ? this.#around.whyRelayIsDown() : undefined)
    if (cut) return { cut }
    const chat = turn.session.facts.id
    const request = new SimulatedRequest(turn, this.#plan, this.#cache.get(chat) ?? 0, isRelayed)
    this.#requests.add(request)
    try {
      return await request.play(this.#around, () => this.#active.indexOf(request) < this.capacity)
    } finally {
      if (request.completionTokens > 0) this.#cache.set(chat, request.promptTokens + request.completionTokens)
      void request.simulateRelease(this.#around.record).then(() => this.#countFinished(request))
    }
  }

  #countFinished(request: SimulatedRequest) {
    this.#requests.delete(request)
    this.#totals.requests++
    this.#totals.prompt += request.promptTokens
    this.#totals.completion += request.completionTokens
    this.#totals.cached += request.cachedTokens
    if (request.cachedTokens > 0) this.#totals.hits++
  }

  #handleRequest({ url }: IncomingMessage, response: ServerResponse) {
    const isRelayed = url === `${this.#relayPath}/v1/status`
    if (!isRelayed && url !== '/v1/status') return sendText(response, 404, 'Not Found')
    if (isRelayed && this.#around.whyRelayIsDown()) return void response.destroy()
    const fault = this.#around.record.statusFault
    if (fault === 'error') sendText(response, 500, 'Internal Server Error')
    else if (fault === 'junk') sendText(response, 200, '<html>')
    else if (fault === 'bare') sendJson(response, { status: 'idle' })
    else if (fault !== 'hang') sendJson(response, this.#statusResponse())
  }

  #statusResponse() {
    const totals = this.#totals
    const waiting = this.#active.filter(({ phase }) => phase === 'queued').length
    const { temperature, topP, topK, minP, repetitionPenalty, presencePenalty, frequencyPenalty } =
      this.#plan.sampling ?? {}
    return {
      status: this.activeRequests > 0 ? 'generating' : 'idle',
      model: this.servedModelId,
      uptime_s: (Date.now() - this.#startedAt) / 1000,
      generation_tps: this.generationTps,
      num_running: this.activeRequests - waiting,
      num_waiting: waiting,
      metal: { active_memory_gb: this.#plan.residentBytes / GB },
      cache: { hit_rate: totals.requests ? totals.hits / totals.requests : 0, tokens_saved: totals.cached },
      total_requests_processed: totals.requests,
      total_prompt_tokens: totals.prompt,
      total_completion_tokens: totals.completion,
      requests: [...this.#requests].map((request) => request.statusRow()),
      sampling_defaults: {
        profile: {
          temperature,
          top_p: topP,
          top_k: topK,
          min_p: minP,
          repetition_penalty: repetitionPenalty,
          presence_penalty: presencePenalty,
          frequency_penalty: frequencyPenalty,
        },
        generation_config: { temperature: 0.7, top_p: 0.8, top_k: 20 },
        engine_fallback: { min_p: 0, repetition_penalty: 1, presence_penalty: 0, frequency_penalty: 0 },
      },
    }
  }
}
