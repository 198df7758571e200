import { isNumber, stringifyItems } from '../../../../shared/checks.ts'
import { isRecord, recordOrEmpty } from '../../../../shared/is-record.ts'
import { MetricTile } from '../metric-tile.tsx'
import { ExplanationNote, ExplanationStep, MissingDataNote } from './explanation-step.tsx'
import { OutcomeChip } from './outcome-chip.tsx'

const formatThreeDecimals = (value: unknown) => (isNumber(value) ? value.toFixed(3) : '—')

/** Shows the gates that a build has to pass in the seventh Tarrock, and the highest score that they allow. */
export function ScoreAdmission({
  admission,
  rawScore,
  finalScore,
}: {
  admission: unknown
  rawScore: unknown
  finalScore: number
}) {
  if (!isRecord(admission) || !isNumber(rawScore))
    return (
      <ExplanationStep title="Score admission">
        <MissingDataNote>This result is missing its score admission evidence.</MissingDataNote>
      </ExplanationStep>
    )
  const { visible, matching, good, ceiling, reasons } = admission
  const { visual, backend } = recordOrEmpty(admission.excellence)
  const gates: [string, unknown][] = [
    ['Visible payment scene', visible],
    ['Required structure and data mapping', matching],
    ['Presentation and animation quality', good],
    ['Visual excellence', visual],
    ['Backend excellence', backend],
  ]
  return (
    <ExplanationStep title="Score admission">
      <div className="flex flex-wrap gap-1.5">
        {gates.map(([gate, passed]) => (
          <OutcomeChip
            key={gate}
            ok={passed === true}
          >{`${gate}: ${passed === true ? 'passed' : 'not met'}`}</OutcomeChip>
        ))}
      </div>
      <div className="grid gap-2 @md:grid-cols-3">
        <MetricTile label="Earned score before ceiling" value={formatThreeDecimals(rawScore)} />
        <MetricTile label="Admission ceiling" value={formatThreeDecimals(ceiling)} />
        <MetricTile label="Final score" value={formatThreeDecimals(finalScore)} tone="accent" />
      </div>
      <ExplanationNote>
        Final score is the lower of earned credit and the admission ceiling. Passing admission adds no points; visual
        and backend excellence must both pass for the highest band.
      </ExplanationNote>
      {stringifyItems(reasons).map((reason) => (
        <ExplanationNote key={reason}>{reason}</ExplanationNote>
      ))}
    </ExplanationStep>
  )
}
