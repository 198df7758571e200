import { demand } from '../../../../../shared/demand.ts'
import { keptIfSame } from '../../../../../shared/kept-if-same.ts'
import type { CommandOrder, ControllerCommand, WorkEntry } from '../../../../../shared/protocol/controller.ts'
import {
  openControllerWork,
  readControllerHistory,
  readControllerHistoryLatest,
  readControllerWorkChanges,
  sendControllerCommand,
} from '../../../../serving/link/controller-client.ts'
import {
  controllerErrorText,
  isSnapshotRequiredError,
  isStaleRevisionError,
} from '../../../../serving/link/controller-errors.ts'
import { createStore, patchStore } from '../../../../stores/create-store.ts'
import { applyWorkFrame } from './apply-work-frame.ts'
import { type ListedCommand, readListedCommands, readReceiptOf, receiptFor } from './work-commands.ts'
import {
  applyHistoryPage,
  carryHistoryIntoSnapshot,
  isChat,
  isSameWork,
  snapshotFromOpenWork,
  type WorkSnapshot,
} from './work-snapshot.ts'

const REPLAY_EVERY_MS = 1000
const NOT_SENT =
  'Not sent: the session changed before the owner accepted this action. Review the refreshed session and try again.'

export interface WorkView {
  state: WorkSnapshot | null
  error: string | null
  /** Why the last thing that the person asked for did not go through. Unlike `error`, the next good read leaves it. */
  commandNotice: string | null
  commands: ListedCommand[]
  /** Refused because the work had changed. */
  unacceptedCommands: ControllerCommand[]
  loading: boolean
  loadingOlder: boolean
  sending: boolean
  /** Older output of a log is being read, so its newest is not fetched. */
  historyPaused: boolean
  /** How often the history had expired and was begun anew. */
  historyReset: number
}

/** One open work of another Mac: its snapshot and history, the replay of its changes, and the commands sent to it. */
export class ControllerWorkState {
  readonly view = createStore<WorkView>({
    state: null,
    error: null,
    commandNotice: null,
    commands: [],
    unacceptedCommands: [],
    loading: true,
    loadingOlder: false,
    sending: false,
    historyPaused: false,
    historyReset: 0,
  })
  readonly #entry: WorkEntry
  /** Each opening has its own. An answer that comes after it was aborted changes nothing. */
  #run = new AbortController()
  #timer: ReturnType<typeof setTimeout> | undefined
  #seenTokens = new Set<string | null>()
  /** The history has expired, and nothing has been read well since. */
  #isRecovering = false
  /** Counts the beginnings and ends of submissions. */
  #submissions = 0

  constructor(entry: WorkEntry) {
    this.#entry = entry
  }

  get #now() {
    return this.view.get()
  }

  #show(changed: Partial<WorkView>) {
    patchStore(this.view, changed)
  }

  async #during<T>(read: Promise<T>): Promise<T> {
    const { signal } = this.#run
    const answer = await read
    signal.throwIfAborted()
    return answer
  }

  stop() {
    this.#run.abort()
    clearTimeout(this.#timer)
  }

  async reload() {
    this.stop()
    this.#run = new AbortController()
    const { signal } = this.#run
    const { state: old } = this.#now
    const state = isChat(this.#entry) && !this.#isRecovering && !old?.deleted ? old : null
    this.#seenTokens = new Set([state?.nextHistoryPageToken ?? null])
    this.#show({ state, loading: true, loadingOlder: false, historyPaused: false, error: null, commands: [] })
    try {
      await this.#open()
      await this.#readCommands()
    } catch (error) {
      if (signal.aborted) return
      const hasOpened = !this.#now.loading
      this.#show({ loading: false, error: controllerErrorText(error) })
      if (!hasOpened) return
    }
    this.#replayLater()
  }

  async #open() {
    const { work, store_generation: generation } = this.#entry
    const fresh = snapshotFromOpenWork(await this.#during(openControllerWork(work, generation)))
    demand(isSameWork(fresh.entry, this.#entry), 'The owner returned a different work identity.')
    let state = fresh
    const { state: old } = this.#now
    if (isChat(this.#entry) && old && old.historyRevision !== null && !old.deleted)
      state = carryHistoryIntoSnapshot(old, fresh)
    else if (!this.#now.historyPaused) {
      const page = await this.#during(
        isChat(this.#entry)
          ? readControllerHistoryLatest(work, generation, fresh.cursor)
          : readControllerHistory(work, generation, null),
      )
      demand(
        !isChat(this.#entry) || page?.revision === fresh.snapshotRevision,
        'History did not match the selected work snapshot. Reload this work.',
      )
      state = applyHistoryPage(fresh, page)
      if (!this.#now.historyPaused) this.#seenTokens = new Set([state.nextHistoryPageToken])
    }
    if (this.#now.historyPaused && this.#now.state) {
      const { items, partialIds, historyRevision, nextHistoryPageToken } = this.#now.state
      state = { ...state, items, partialIds, historyRevision, nextHistoryPageToken }
    }
    this.#show({ state, loading: false })
  }

  async #readCommands() {
    const submissions = this.#submissions
    const commands = await this.#during(readListedCommands(this.#entry.work))
    // A list that was read beside a submission may lack that command.
    if (submissions === this.#submissions && !this.#now.sending)
      this.#show({ commands: keptIfSame(this.#now.commands, commands) })
  }

  #replayLater() {
    if (this.#now.state?.deleted) return
    const { signal } = this.#run
    this.#timer = setTimeout(async () => {
      try {
        await this.#replay()
        if (this.#now.state?.refreshSnapshot) await this.#open()
        await this.#readCommands()
        this.#show({ error: null })
      } catch (error) {
        if (signal.aborted) return
        this.#fail(error)
        if (isSnapshotRequiredError(error)) return
      }
      this.#replayLater()
    }, REPLAY_EVERY_MS)
  }

  async #replay() {
    const { work, store_generation: generation } = this.#entry
    for (;;) {
      const asked = this.#now.state!.cursor
      const changes = await this.#during(readControllerWorkChanges(work, generation, asked))
      const { frames, resume_cursor: cursor, has_more: hasMore } = changes ?? {}
      const state = (frames ?? []).reduce(applyWorkFrame, this.#now.state!)
      demand(cursor && !(hasMore && cursor === asked), 'Work replay did not advance.')
      this.#isRecovering = false
      this.#show({ state: state.cursor === cursor ? state : { ...state, cursor } })
      if (!hasMore || state.refreshSnapshot || state.deleted) return
    }
  }

  /** A chat whose history has expired begins anew by itself, once. */
  #fail(error: unknown) {
    if (!isSnapshotRequiredError(error) || !isChat(this.#entry) || this.#isRecovering)
      return this.#show({ error: controllerErrorText(error) })
    this.#isRecovering = true
    this.#show({ historyReset: this.#now.historyReset + 1 })
    void this.reload()
  }

  async loadOlder() {
    const { state, loadingOlder } = this.#now
    if (!state?.nextHistoryPageToken || state.deleted || loadingOlder) return
    const { signal } = this.#run
    const { work, store_generation: generation } = this.#entry
    this.#show({ loadingOlder: true, commandNotice: null, historyPaused: !isChat(this.#entry) })
    try {
      const page = await this.#during(readControllerHistory(work, generation, state.nextHistoryPageToken))
      const next = page?.next_page_token ?? null
      demand(next === null || !this.#seenTokens.has(next), 'History pagination did not advance.')
      this.#show({ state: applyHistoryPage(this.#now.state!, page), loadingOlder: false, error: null })
      this.#seenTokens.add(next)
      this.#isRecovering = false
    } catch (error) {
      if (signal.aborted) return
      const commandNotice = isSnapshotRequiredError(error) ? null : controllerErrorText(error)
      this.#show({ loadingOlder: false, commandNotice })
      this.#fail(error)
    }
  }

  /** Guarded by what the page has last seen of the work: the owner refuses it when that has changed. */
  async send(order: CommandOrder) {
    const { state } = this.#now
    const refuse = (commandNotice: string) => {
      this.#show({ commandNotice })
      return new Error(commandNotice)
    }
    if (!state || state.deleted || state.refreshSnapshot)
      throw refuse('Reload the owner state before sending a command.')
    const { work, store_generation, revision, current_run_id, capabilities } = state.entry
    if (!capabilities?.includes(order.action)) throw refuse('The owner does not allow this action.')
    await this.retry({
      ...order,
      command_id: crypto.randomUUID(),
      work,
      expected_store_generation: store_generation,
      expected_revision: revision,
      expected_run_id: current_run_id,
    })
  }

  /** Submits exactly this command, so that an owner who has it already does not carry it out twice. */
  async retry(command: ControllerCommand) {
    demand(!this.#now.sending, 'A command is already being submitted.')
    const isOther = ({ command_id }: ControllerCommand) => command_id !== command.command_id
    const others = () => this.#now.commands.filter((listed) => isOther(listed.command))
    this.#submissions++
    this.#show({ sending: true, commandNotice: null, commands: [...others(), { command, receipt: null }] })
    try {
      const receipt = receiptFor(command, await sendControllerCommand(command))
      this.#show({ error: null, commands: [...others(), { command, receipt }] })
      demand(receipt.state !== 'rejected' && receipt.state !== 'outcome_unknown', receipt.reason || receipt.state)
    } catch (error) {
      const commandNotice = isStaleRevisionError(error) ? NOT_SENT : controllerErrorText(error)
      if (isStaleRevisionError(error)) {
        const unacceptedCommands = [...this.#now.unacceptedCommands.filter(isOther), command]
        this.#show({ commandNotice, unacceptedCommands, commands: others() })
        if (!this.#run.signal.aborted) void this.reload()
      } else this.#show({ commandNotice, error: commandNotice })
      throw new Error(commandNotice)
    } finally {
      this.#submissions++
      this.#show({ sending: false })
    }
  }

  async checkReceipt({ command }: ListedCommand) {
    this.#show({ commandNotice: null })
    try {
      const receipt = await readReceiptOf(command)
      const isIt = (listed: ListedCommand) => listed.command.command_id === command.command_id
      this.#show({ commands: this.#now.commands.map((listed) => (isIt(listed) ? { command, receipt } : listed)) })
    } catch (error) {
      const commandNotice = controllerErrorText(error)
      this.#show({ commandNotice, error: commandNotice })
    }
  }
}
