import { isLoopControlCommand, type LoopCommand, parseLoopCommand } from '../../../shared/loops/loop-command.ts'
import type { Store } from '../../stores/create-store.ts'
import type { Outbox } from '../waiting/outbox.ts'
import { type Draft, EMPTY_DRAFT, withDictated } from './draft.ts'
import type { DroppedFiles } from './dropped-files.ts'
import { mentionAt } from './mentions/trigger.ts'
import { interruptionIn } from './queue/interruption.ts'
import type { QueueRunner } from './queue/queue-runner.ts'
import { promptHistory } from './recall/prompt-history.ts'
import { step } from './recall/recall.ts'
import { hasContent, isReading, pathsOf, submissionOf } from './submission.ts'

/** What the composer works on. All of it is the chat's: the composer keeps nothing itself. */
interface Belongings {
  draft: Store<Draft>
  files: Store<DroppedFiles>
  outbox: Pick<Outbox, 'chat' | 'queue' | 'send'>
}

/** What the card knows, as it is at the moment. */
export interface Surroundings {
  /** The person's messages in this chat, newest first. */
  prompts: readonly string[]
  /** Answers commands about the chat's loop; there is none where loops cannot be made. */
  commandLoop?: (command: LoopCommand) => void
}

/** Where a person writes, and what happens to what they wrote. */
export interface Composer {
  readonly draft: Pick<Store<Draft>, 'get' | 'subscribe'>
  readonly queue: QueueRunner
  /** The person changed the text, with the caret now standing there. */
  readonly type: (text: string, caret: number) => void
  /** Puts a text into the box that the person did not type. */
  readonly put: (text: string) => void
  /** Goes to an older or a newer prompt; false when the key means something else. */
  readonly recall: (direction: 'older' | 'newer') => boolean
  readonly closeMention: () => void
  /** Sends what there is, or lets it wait its turn. What the chat does not take stays in the box. */
  readonly submit: () => void
  /** Adds what was said. True when it is to be sent. */
  readonly dictate: (transcription: string) => boolean
}

export function createComposer({ draft, files: attached, outbox }: Belongings, now: () => Surroundings): Composer {
  const { chat, queue, send } = outbox
  const change = (news: Partial<Draft>) => draft.set({ ...draft.get(), ...news })

  function clear() {
    draft.set(EMPTY_DRAFT)
    if (attached.get().length > 0) attached.set([])
  }

  function submit() {
    const { text } = draft.get()
    const files = attached.get()
    const { isBusy, isStopping, isHeld } = chat()
    const { commandLoop } = now()
    if (isReading(files) || !hasContent(text, files)) return
    const submission = submissionOf(text, files)
    const interruption = interruptionIn(text)

    if (isBusy || isHeld) {
      const command = parseLoopCommand(text)
      if (isBusy && commandLoop && files.length === 0 && command && isLoopControlCommand(command)) {
        promptHistory.add(text)
        commandLoop(command)
      } else queue.add({ content: submission.msg, images: submission.images }, interruption)
      return clear()
    }
    if (isStopping || !send(submission)) return
    promptHistory.add(text.trim() ? text : pathsOf(files))
    queue.hasSent(interruption !== undefined)
    clear()
  }

  return {
    draft,
    queue,
    type: (text, caret) => change({ text, isTyped: true, mention: mentionAt(text, caret) }),
    put: (text) => draft.set({ ...EMPTY_DRAFT, text }),
    recall(direction) {
      const { text, isTyped, recall } = draft.get()
      if (isTyped && text.trim()) return false
      const next = step(direction, text, recall, { chat: now().prompts, everywhere: promptHistory.recent() })
      if (next) change({ ...next, isTyped: false, mention: undefined })
      return true
    },
    closeMention: () => change({ mention: undefined }),
    submit,
    dictate(transcription) {
      const next = withDictated(draft.get().text, transcription)
      if (next) change({ text: next.text, isTyped: true })
      return next?.isSent === true
    },
  }
}
