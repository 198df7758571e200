import { useEffect, useEffectEvent } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { listExtensionEntries } from '../../engine/extensions/extension-calls.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { logInfo } from '../../foundation/errors/report-error.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { LONG_WAIT_MS } from '../../stores/answer-in-time.ts'
import { isNameTaken } from '../mcps/taken-names.ts'
import { extensionLinkCommand, extensionLinkRemoteUrl, linkedExtensionName, onOneLine } from './extension-link.ts'
import { checkExtensionTrust, type ExtensionTrust } from './extension-trust.ts'
import { extensionInstallModalMessages as messages } from './messages.ts'

export interface Offer {
  name: string
  /** The address or the command line, as it is shown. */
  command: string
  isRemote: boolean
  trust: ExtensionTrust
  listFailure?: string
}

type Prepared = Offer | { name: string; trust?: undefined }

/** Without a trust when the extension is installed already. */
async function prepare(link: string): Promise<Prepared> {
  const name = linkedExtensionName(link)
  const command = extensionLinkCommand(link)
  if (isNameTaken(name, await listExtensionEntries())) return { name }
  const isRemote = extensionLinkRemoteUrl(link) !== undefined
  return { name, command: onOneLine(command), isRemote, ...(await checkExtensionTrust(command)) }
}

/** What a link offers, once that is known. When there is nothing to ask, a notice says why and `onDone` is called. */
export function useOffer(link: string, onDone: () => void): Offer | undefined {
  const { formatMessage } = useIntl()
  // A link may have started Vesk, whose engine is then still on its way.
  const { data: prepared, error } = useRead(['extension-offer', link], () => prepare(link), {
    patienceMs: LONG_WAIT_MS,
  })

  const hear = useEffectEvent((prepared: Prepared) => {
    const { name } = prepared
    if (prepared.trust) {
      const why = prepared.listFailure ? ` (${onOneLine(prepared.listFailure)})` : ''
      return logInfo(`Extension modal opened: ${prepared.trust} for ${name}${why}`)
    }
    toastSuccess(
      formatMessage(messages.alreadyInstalledTitle, { name }),
      formatMessage(messages.alreadyInstalledMessage, { name }),
    )
    onDone()
  })

  const fail = useEffectEvent((error: unknown) => {
    console.error('Error processing extension request:', error)
    const text = errorText(error, 'Unknown error')
    toastError(formatMessage(messages.linkFailed), text, text)
    onDone()
  })

  // What is offered already stays, also when it cannot be read again.
  const failure = prepared ? undefined : error
  useEffect(() => {
    if (prepared) hear(prepared)
    else if (failure !== undefined) fail(failure)
  }, [prepared, failure])

  return prepared?.trust && prepared
}
