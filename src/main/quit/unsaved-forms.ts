import type { BrowserWindow, WebContents } from 'electron'
import { receive } from '../channels.ts'
import { oncePageGone, sendToWindow, windowOf } from '../reach.ts'
import { setPageReady } from '../windows/page-start.ts'
import { canAsk, HEARD_WITHIN_MS } from './leave-question.ts'

interface PageForms {
  areAny: boolean
  /** The titles of those that held unsaved text when the page was last asked. */
  unsaved: string[]
  /** While it is being asked. */
  answer?: { isThere: Promise<void>; settle(): void }
}

/** Of each page that ever had a form. */
const pages = new Map<number, PageForms>()

export const unsavedFormsOf = (page: WebContents): string[] => pages.get(page.id)?.unsaved ?? []

/**
 * Asks the pages anew what is half written in them, for nothing tells of that while a person types. Null when no form
 * stands in any of them. A page that hangs or goes meanwhile is not waited for.
 */
export function readUnsavedForms(windows: BrowserWindow[]): Promise<unknown> | null {
  const answers = windows.flatMap((window) => {
    const forms = pages.get(window.webContents.id)
    if (!forms) return []
    forms.unsaved = []
    return forms.areAny && canAsk(window) ? [readForms(window, forms)] : []
  })
  return answers.length > 0 ? Promise.all(answers) : null
}

/** For a question that stands already: it is about what is half written by now, as the pages answer a moment later. */
export function lookAtFormsAgain(windows: BrowserWindow[]): void {
  for (const window of windows)
    if (pages.get(window.webContents.id)?.areAny && canAsk(window)) sendToWindow(window, 'tell-unsaved', true)
}

function readForms(window: BrowserWindow, forms: PageForms): Promise<void> {
  if (forms.answer) return forms.answer.isThere
  const { id } = window
  let settle = () => {}
  const isThere = new Promise<void>((resolve) => {
    const hangs = setTimeout(() => {
      setPageReady(id, false)
      settle()
    }, HEARD_WITHIN_MS)
    settle = () => {
      clearTimeout(hangs)
      forms.answer = undefined
      resolve()
    }
  })
  forms.answer = { isThere, settle }
  sendToWindow(window, 'tell-unsaved', false)
  return isThere
}

export function registerFormChannels(): void {
  receive('forms-standing', ({ sender }, areAny) => {
    const known = pages.get(sender.id)
    if (known) Object.assign(known, areAny === true ? { areAny } : { areAny: false, unsaved: [] })
    else if (areAny === true) {
      const forms: PageForms = { areAny, unsaved: [] }
      pages.set(sender.id, forms)
      oncePageGone(sender, () => {
        pages.delete(sender.id)
        forms.answer?.settle()
      })
    }
  })
  receive('unsaved-forms', (event, titles) => {
    const forms = pages.get(event.sender.id)
    if (!forms || !Array.isArray(titles)) return
    forms.unsaved = titles.filter((title) => typeof title === 'string')
    if (forms.answer) forms.answer.settle()
    // It hung for a while, and can ask again.
    else setPageReady(windowOf(event)?.id ?? 0, true)
  })
}
