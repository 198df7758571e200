import AudioLines from 'lucide-react/icons/audio-lines'
import { useEffect, useState } from 'react'
import { onAppEvent } from '../../engine-client/app-event.ts'
import { deleteVoiceTake, listVoiceTakes, type VoiceTake } from '../../engine-client/media/voice-gen-client.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { MediaDeletePrompt } from '../library/media-delete-prompt.tsx'
import { MEDIA_LIMIT, MediaPage, useProgressiveList } from '../library/media-page.tsx'
import { voicesViewMessages as messages } from './messages.ts'
import { releaseVoiceAudio } from './take-audio.ts'
import { VoiceTakeRow } from './voice-take-row.tsx'

function useVoiceTakes() {
  const list = useRead(['voices'], () => listVoiceTakes({ limit: MEDIA_LIMIT }), { onFocus: true })
  const { again } = list
  useEffect(() => onAppEvent('voicegen-takes-changed', again), [again])
  return { takes: [], total: 0, ...list.data, ...list }
}

function VoiceTakeList({ takes, onDelete }: { takes: VoiceTake[]; onDelete: (take: VoiceTake) => void }) {
  const drawn = useProgressiveList(takes, 10)
  return (
    <ul data-testid="voices-list" className="flex max-w-4xl flex-col gap-3">
      {drawn.map((take) => (
        <VoiceTakeRow key={take.id} take={take} onDelete={onDelete} />
      ))}
    </ul>
  )
}

async function removeVoiceTake({ id, path }: VoiceTake) {
  await deleteVoiceTake(id)
  if (path) releaseVoiceAudio(path)
}

export default function VoicesView() {
  const { takes, total, ...list } = useVoiceTakes()
  const [toDelete, setToDelete] = useState<VoiceTake>()
  if (toDelete && takes.every(({ id }) => id !== toDelete.id)) setToDelete(undefined)
  return (
    <>
      <MediaPage
        name="voices"
        icon={<AudioLines />}
        messages={messages}
        list={list}
        total={total}
        isEmpty={takes.length === 0}
      >
        <VoiceTakeList takes={takes} onDelete={setToDelete} />
      </MediaPage>
      {toDelete && (
        <MediaDeletePrompt
          messages={messages}
          item={toDelete}
          remove={() => removeVoiceTake(toDelete)}
          onDeleted={() => setToDelete(undefined)}
          onKeep={() => setToDelete(undefined)}
        />
      )}
    </>
  )
}
