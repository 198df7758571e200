import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import {
  carryStoredSplitSizes,
  dirtySplitEdit,
  normalizeSplitConfig,
} from '../../../../shared/engine-status/split-config.ts'
import type { SplitConfig, SplitDiscovery } from '../../../../shared/protocol/mlx-engine/split.ts'
import {
  discoverSplit,
  provisionSplit,
  readSplitPeerCandidates,
  updateSplitConfig,
} from '../../../serving/split/split-client.ts'
import { failureText } from '../split-texts.ts'
import { useOneAction } from '../use-one-action.ts'
import { useRecordedEdit } from '../use-recorded-edit.ts'
import { setupMessages as messages } from './messages.ts'

export type PeerCandidates = Partial<Awaited<ReturnType<typeof readSplitPeerCandidates>>> & { error?: string }

/** The Macs that can be picked: empty until they are read. */
export function usePeerCandidates(): PeerCandidates {
  const [read, setRead] = useState<PeerCandidates>({})
  useEffect(() => {
    let isOpen = true
    void readSplitPeerCandidates()
      .catch((error) => ({ error: failureText(error) }))
      .then((answer) => isOpen && setRead(answer))
    return () => {
      isOpen = false
    }
  }, [])
  return read
}

export function useSplitSetup(initialPeer: string, saved: SplitConfig | null, onSaved: () => unknown) {
  const { formatMessage } = useIntl()
  const { busy, error, run } = useOneAction<'detect' | 'save'>()
  const [peer, setPeer] = useState(initialPeer)
  const [discovery, setDiscovery] = useState<SplitDiscovery | null>(null)
  const [working, setWorking] = useState<SplitConfig | null>(null)
  useRecordedEdit(dirtySplitEdit(working, saved), 'setup')

  async function detect(modelId: string | null, wanted = peer) {
    const host = wanted.trim()
    if (!host) return
    setPeer(host)
    await run('detect', formatMessage(messages.errorDetect), async () => {
      await window.desktopBridge.touchLocalNetwork()
      const found = await discoverSplit([host], modelId)
      setDiscovery(found)
      setWorking(carryStoredSplitSizes(found.config, saved))
    })
  }

  const save = (config: SplitConfig) =>
    run('save', formatMessage(messages.errorSave), async () => {
      await provisionSplit(await updateSplitConfig(normalizeSplitConfig(config)))
      await onSaved()
    })

  return { peer, discovery, working, setWorking, busy, error, detect, save }
}
