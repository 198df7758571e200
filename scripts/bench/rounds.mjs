import { median } from './median.mjs'

/** What each round gives, one after the other. The `warm` ones before them are not counted. */
export async function roundsOf(count, round, warm = 0) {
  const rounds = []
  while (rounds.length < warm + count) rounds.push(await round())
  return rounds.slice(warm)
}

/**
 * Takes two times in turns, so that both meet the same load on the machine. Gives their usual ratio and the usual time
 * of the first, as a line of the table has them.
 */
export async function compareInTurns(measure, against, { rounds: count, warm, digits = 0 }) {
  const rounds = await roundsOf(count, async () => [await measure(), await against()], warm)
  return [median(rounds.map(([ms, other]) => ms / other)), `${median(rounds.map(([ms]) => ms)).toFixed(digits)} ms`]
}
