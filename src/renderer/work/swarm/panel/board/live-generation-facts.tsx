import { fontWeight, tabularNums, toneText, typeScale } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'
import type { SwarmLane } from '../../lane-records.ts'
import { groupDigits } from '../../texts/group-digits.ts'
import { thinkingAnswerWindowNote } from '../lanes/lane-logs.ts'
import { laneStreamText } from '../lanes/lane-texts.ts'
import { ReasoningView } from '../lanes/reasoning-view.tsx'

function callCountsText({ calls = [] }: SwarmLane): string {
  const counts = new Map<string, number>()
  for (const { name } of calls) counts.set(name || 'other', (counts.get(name || 'other') ?? 0) + 1)
  return [...counts].map(([name, count]) => `${count} ${name}`).join(' · ')
}

/** Shows the model call for a task that has no lane. */
export function LiveGenerationFacts({ lane }: { lane: SwarmLane }) {
  const { model = '', toolCalls = 0, thinkingChars = 0, errors = 0, malformed = 0, status } = lane
  const shortModel = model.split('-').slice(0, 2).join('-') || model
  const text = laneStreamText(lane)
  if (!toolCalls && !thinkingChars && !shortModel && !text.trim()) return null
  const names = callCountsText(lane)
  const note = thinkingAnswerWindowNote(lane)
  return (
    <div className="flex flex-col gap-2">
      <p className={cn('flex flex-wrap gap-x-3', typeScale.meta, tabularNums)}>
        <span className={cn('text-qv-ink', fontWeight.medium)}>Live generation</span>
        {shortModel && <span>{`model ${shortModel}`}</span>}
        {toolCalls > 0 && <span>{`tool calls ${toolCalls}${names && ` (${names})`}`}</span>}
        {thinkingChars > 0 && <span>{`thinking ${groupDigits(thinkingChars)} ch`}</span>}
        {errors > 0 && (
          <span
            className={toneText.warn}
          >{`${errors} app-error${malformed > 0 ? ` · ${malformed} malformed` : ''}`}</span>
        )}
      </p>
      {text.trim() && (
        <ReasoningView
          text={text}
          label={status === 'running' && !note ? 'Model reasoning (live)' : 'Model reasoning'}
          live={status === 'running'}
          note={note}
        />
      )}
    </div>
  )
}
