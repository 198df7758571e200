import MessageSquare from 'lucide-react/icons/message-square'
import type { ReactNode } from 'react'
import type { MemoryEntry } from '../../../shared/channels.ts'
import { EngineError } from '../../engine-client/connection/json-rpc-connection.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { readSessionListItem } from '../../engine-client/sessions/session-calls.ts'
import { normalizeSessionName } from '../../engine-client/sessions/session-name.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { focusRing, tabularNums, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { formatFolderLabel, useFolderLabels } from '../../foundation/projects/folder-labels.ts'
import { openSessionInChat } from '../library/open-session-in-chat.ts'
import { formatMemoryDate, isSessionOriginKey, sourceTagLabel, splitSourceTags } from './memory-texts.ts'

export function MemoryProvenance({ memory, workingDir }: { memory: MemoryEntry; workingDir: string }) {
  const { scope, category, tags, updatedAt, filePath, origin } = memory
  const labelOf = useFolderLabels([workingDir])
  const { sources, rest } = splitSourceTags([...new Set(tags)])
  const project = workingDir ? `This project — ${formatFolderLabel(labelOf(workingDir))}` : 'This project'
  return (
    <dl
      data-testid="memory-provenance"
      aria-label="Where this memory came from"
      className="flex flex-col gap-2 border-t border-qv-border pt-4"
    >
      <LabeledFact name="scope" label="Scope">
        {scope === 'global' ? 'Global — recalled in every project' : project}
      </LabeledFact>
      {sources.map((tag) => (
        <LabeledFact key={tag} name={`source-${tag}`} label="Source">
          {sourceTagLabel(tag)}
        </LabeledFact>
      ))}
      {origin && (
        <LabeledFact name="source-proposal" label="Source">
          Saved from an agent proposal
        </LabeledFact>
      )}
      {origin && isSessionOriginKey(origin.key) && (
        <LabeledFact name="session" label="Session">
          <OriginSessionLink key={origin.key} sessionKey={origin.key} />
        </LabeledFact>
      )}
      {origin && origin.proposedAt > 0 && (
        <LabeledFact name="proposed" label="Proposed" className={tabularNums}>
          {formatMemoryDate(origin.proposedAt * 1000)}
        </LabeledFact>
      )}
      {origin?.why && (
        <LabeledFact name="why" label="Why it was kept">
          {origin.why}
        </LabeledFact>
      )}
      <LabeledFact name="category" label="Category" className={typeScale.mono}>
        {category}
      </LabeledFact>
      {rest.length > 0 && (
        <LabeledFact name="tags" label="Tags" className="flex flex-wrap gap-1">
          {rest.map((tag) => (
            <Chip key={tag} fit>
              {tag}
            </Chip>
          ))}
        </LabeledFact>
      )}
      {updatedAt > 0 && (
        <LabeledFact name="changed" label="File last changed" className={tabularNums}>
          {formatMemoryDate(updatedAt)}
        </LabeledFact>
      )}
      {filePath && (
        <LabeledFact name="file" label="Stored in" className={cn(typeScale.mono, 'break-all')}>
          {filePath}
        </LabeledFact>
      )}
    </dl>
  )
}

interface FactProps {
  name: string
  label: string
  className?: string
  children: ReactNode
}

const LabeledFact = ({ name, label, className, children }: FactProps) => (
  <div data-testid={`memory-provenance-${name}`} className="flex items-baseline gap-4">
    <dt className={cn('w-28 shrink-0', typeScale.meta)}>{label}</dt>
    <dd className={cn('min-w-0 wrap-anywhere', typeScale.body, className)}>{children}</dd>
  </div>
)

function OriginSessionLink({ sessionKey }: { sessionKey: string }) {
  const readName = async () => (await readSessionListItem(sessionKey)).name
  const { data: name, error } = useRead(['session-name', sessionKey], readName)

  // Only an error from the engine itself means that the session was deleted. After any other error we don't know.
  if (error instanceof EngineError)
    return (
      <>
        <span className={typeScale.mono}>{sessionKey}</span> — no longer in the session list
      </>
    )
  return (
    <button
      type="button"
      data-testid="memory-origin-session"
      onClick={() => openSessionInChat(sessionKey)}
      className={cn(
        'cursor-pointer rounded text-left text-qv-accent-text underline-offset-2 hover:underline',
        focusRing,
      )}
    >
      <MessageSquare aria-hidden className="mr-1.5 inline size-3.5 align-[-2px]" />
      {name === undefined ? sessionKey : normalizeSessionName(name)}
    </button>
  )
}
