import { demand } from '../../../../../shared/demand.ts'
import type { ControllerCommand } from '../../../../../shared/protocol/controller.ts'
import { createBegun } from '../../../../foundation/begun/begun.ts'
import { createTypedStore } from '../../../../foundation/navigation/unsaved-work.ts'
import { readControllerCatalog, sendControllerCommand } from '../../../../serving/link/controller-client.ts'
import { controllerErrorText, isStaleRevisionError } from '../../../../serving/link/controller-errors.ts'
import { createMapStore } from '../../../../stores/map-store.ts'
import { commandText, type ListedCommand, receiptFor } from './work-commands.ts'
import { workIdentity } from './work-snapshot.ts'

/*
 * What a person writes to a work of another Mac, and what is on its way there, belongs to that work and not to the
 * screen that shows it. All of it is kept by `workIdentity`.
 */

const NOT_SENT =
  'Not sent: the session changed before the owner accepted this action. Review the refreshed session and try again.'

/** Of a key that begins with the work. */
export const isWorkThere = async (key: string) =>
  (await readControllerCatalog()).hosts.some(({ entries }) =>
    entries.some((entry) => key.startsWith(workIdentity(entry))),
  )

/** What is typed, and the command that has taken it along, until more is typed. */
export const drafts = createTypedStore<{ text: string; sentAs?: string }>({ isThere: isWorkThere })
export const typeFor = (work: string, text: string) => drafts.put(work, text ? { text } : undefined)

/** Refused because the work had changed. They are listed until the same has been sent. */
export const unacceptedCommands = createMapStore<readonly ControllerCommand[]>()

/** One command at a time for each work. */
export const submissions = createBegun<void, ListedCommand>()

export const whyNotSent = (error: unknown) => (isStaleRevisionError(error) ? NOT_SENT : controllerErrorText(error))

const isSame = (a: ControllerCommand, b: ControllerCommand) =>
  JSON.stringify([a.action, a.payload]) === JSON.stringify([b.action, b.payload])

function forgetRefused(work: string, command: ControllerCommand) {
  const left = unacceptedCommands.at(work)?.filter((known) => !isSame(known, command))
  unacceptedCommands.put(work, left?.length ? left : undefined)
}

function keepRefused(work: string, command: ControllerCommand) {
  forgetRefused(work, command)
  unacceptedCommands.put(work, [...(unacceptedCommands.at(work) ?? []), command])
  if (!drafts.at(work)) typeFor(work, commandText(command) ?? '')
}

const isAccepted = ({ receipt }: ListedCommand) =>
  receipt !== null && receipt.state !== 'rejected' && receipt.state !== 'outcome_unknown'

/** What the owner has is not sent once more. Its receipt may come long after the answer was given up. */
export function forgetSent(work: string, listed: ListedCommand) {
  if (isAccepted(listed) && drafts.at(work)?.sentAs === listed.command.command_id) drafts.put(work, undefined)
}

/** Submits exactly this command, so that an owner who has it already does not carry it out twice. */
export function submit(work: string, title: string, command: ControllerCommand) {
  const text = commandText(command)
  if (text && drafts.at(work)?.text === text && !submissions.isRunning(work))
    drafts.put(work, { text, sentAs: command.command_id })
  return submissions.begin(work, {
    about: { command, receipt: null },
    failed: title,
    reason: whyNotSent,
    work: async (show) => {
      try {
        const listed = { command, receipt: receiptFor(command, await sendControllerCommand(command)) }
        show(listed)
        demand(isAccepted(listed), listed.receipt.reason || listed.receipt.state)
        forgetSent(work, listed)
        forgetRefused(work, command)
      } catch (error) {
        if (isStaleRevisionError(error)) keepRefused(work, command)
        throw error
      }
    },
  })
}
