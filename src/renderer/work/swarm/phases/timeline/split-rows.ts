import type { PhaseTodoItem, PhaseTodoState } from '../../phase-records.ts'
import { grouped, plural } from '../../texts/plural.ts'
import type { TimelineFacts } from './collect-timeline-facts.ts'
import { row, said, some } from './rows.ts'
import type { SplitFacts } from './split-facts.ts'

function fatTaskRow(key: string, splits: SplitFacts, hasPlan: boolean): PhaseTodoItem | null {
  const fat = splits.fatTasks.get(key)
  if (!fat || splits.splits.has(key) || splits.declined.has(key)) return null
  const { sections, files, perFile, threshold } = fat
  const detail = said(
    sections !== null && `${sections} spec sections for ${plural(files, 'file')}`,
    perFile !== null && threshold !== null && `${perFile.toFixed(1)}/file vs threshold ${threshold.toFixed(1)}`,
  )
  return hasPlan
    ? row(`s-fat-${key}`, `Fat task ${key} flagged — no split event followed`, 'advisory', detail)
    : row(`s-fat-${key}`, `Fat task ${key} — asking synthesis for a split`, 'running', detail)
}

function sizedRow(key: string, { sized }: SplitFacts): PhaseTodoItem | null {
  const size = sized.get(key)
  if (!size) return null
  const { declared, hosts, weights } = size
  const shards = size.shards ?? 0
  const detail = said(
    declared !== null && declared !== shards && `${declared} declared`,
    weights.length > 0 && `weights ${weights.join(', ')}`,
    hosts === null && 'free host count unknown — clusters stand as declared',
  )
  const on = hosts === null ? '' : ` on ${plural(hosts, 'free host')}`
  return row(`s-sized-${key}`, `${key} sized to ${plural(shards, 'shard')}${on}`, 'done', detail)
}

function splitRow(key: string, { splits }: SplitFacts): PhaseTodoItem | null {
  const split = splits.get(key)
  if (!split) return null
  const detail = said(
    `${split.exports} exports declared`,
    split.planSize !== null && `plan now ${split.planSize} tasks`,
  )
  return row(`s-split-${key}`, `Fat task ${key} split into ${plural(split.shards, 'shard')} + a merger`, 'done', detail)
}

function taskRows(key: string, splits: SplitFacts, hasPlan: boolean): (PhaseTodoItem | null)[] {
  const { scarceHosts, declined } = splits
  const scarce = `${plural(scarceHosts.get(key) ?? null, 'free host')} at split time — shards sized by the declaration, queue as nodes free`
  return [
    fatTaskRow(key, splits, hasPlan),
    scarceHosts.has(key) ? row(`s-hosts-scarce-${key}`, scarce, 'advisory') : null,
    sizedRow(key, splits),
    splitRow(key, splits),
    declined.has(key)
      ? row(`s-split-declined-${key}`, `Split of ${key} declined — builds as one lane`, 'advisory', declined.get(key))
      : null,
  ]
}

const shardRows = ({ shardChecks }: SplitFacts) =>
  [...shardChecks].map(([key, { module, shard, unparsed, undefinedNames, unavailable, hasNoPieces }]) => {
    const problems = plural(unparsed + undefinedNames, 'problem')
    const label = `Shard ${shard} of ${module} ${hasNoPieces ? 'delivered no pieces' : `verified with ${problems}`}`
    const state: PhaseTodoState =
      unparsed > 0 || hasNoPieces ? 'failed' : undefinedNames > 0 ? 'unverified' : 'advisory'
    const detail = said(
      some(unparsed, (n) => `${plural(n, 'piece')} did not parse`),
      some(undefinedNames, (n) => plural(n, 'undefined name')),
      some(unavailable, (n) => `${plural(n, 'check')} unavailable`),
    )
    return row(`s-verify-${key}`, label, state, detail)
  })

const holeRows = ({ holes }: SplitFacts) =>
  [...holes].map(([module, { shards, readmes }]) => {
    const label = `Merge of ${module} has holes — ${plural(shards, 'shard')} missing and unexplained`
    const detail = some(readmes, (n) => `${plural(n, 'README')} missing`) || undefined
    return row(`s-hole-${module}`, label, 'unverified', detail)
  })

const dossierRows = ({ incompleteDossiers }: SplitFacts) =>
  [...incompleteDossiers].map(([key, { readmes, absent, undefinedRefs, unparsed }]) => {
    const detail = `READMEs missing ${readmes} · pieces absent ${absent} · undefined refs ${undefinedRefs} · unparsed ${unparsed}`
    return row(`s-dossier-${key}`, `Merger ${key} dispatched over an incomplete dossier`, 'unverified', detail)
  })

const mergeRows = ({ assembled, promoted }: SplitFacts) =>
  [...assembled].map(([key, { pieces, definitions, lines, glue, missing, duplicates, skipped }]) => {
    const isPromoted = promoted.has(key)
    const parts = `${plural(pieces, 'piece')}, ${plural(definitions, 'definition')}, ${grouped(lines)} lines`
    const detail = said(
      glue > 0 ? `glue needed for ${plural(glue, 'name')}` : 'no glue needed',
      some(missing, (n) => `${plural(n, 'declared export')} missing`),
      some(duplicates, (n) => plural(n, 'duplicate definition')),
      some(skipped, (n) => `${plural(n, 'piece')} skipped`),
      isPromoted && 'promoted',
    )
    const isWhole = isPromoted || missing + duplicates + skipped === 0
    return row(`s-assembled-${key}`, `Merge of ${key} assembled — ${parts}`, isWhole ? 'done' : 'unverified', detail)
  })

export function splitRows({ splits, course }: TimelineFacts): PhaseTodoItem[] {
  const { fatTasks, scarceHosts, sized, declined } = splits
  const keys = new Set([fatTasks, scarceHosts, sized, splits.splits, declined].flatMap((known) => [...known.keys()]))
  return [
    ...[...keys].flatMap((key) => taskRows(key, splits, course.hasPlan)).filter((found) => found !== null),
    ...shardRows(splits),
    ...holeRows(splits),
    ...dossierRows(splits),
    ...mergeRows(splits),
  ]
}
