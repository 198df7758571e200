/** One line of the system's list: its id, its parent's, and its arguments. */
interface ListedProcess {
  pid: number
  parent: number
  args: string
}

export const parseProcessList = (list: string): ListedProcess[] =>
  list.split('\n').flatMap((line) => {
    const [, pid, parent, args = ''] = /^\s*(\d+)\s+(\d+)(?:\s+(.*))?$/.exec(line) ?? []
    return pid ? [{ pid: Number(pid), parent: Number(parent), args }] : []
  })

/** All that descends from the runner, the youngest first. */
export function benchmarkProcessTree(runner: number, processes: readonly ListedProcess[], own = process.pid): number[] {
  const found = new Set([runner])
  for (let before = 0; before < found.size; ) {
    before = found.size
    for (const { pid, parent } of processes) if (found.has(parent) && pid !== own) found.add(pid)
  }
  found.delete(runner)
  return [...found].reverse()
}

/** What else a harness starts works in its run folder, whoever is its parent by now. */
const markersOf = (workdir: string) => [
  `--log-file ${workdir}/run.jsonl`,
  `${workdir}/graded`,
  `${workdir}/sb7-empty-db`,
  `${workdir}/sb7-combined-db`,
]

export function benchmarkPidsToKill(runner: number, workdir: string, list: string, own = process.pid): number[] {
  const processes = parseProcessList(list)
  const markers = markersOf(workdir)
  const marked = processes.filter(({ args }) => markers.some((marker) => args.includes(marker))).map(({ pid }) => pid)
  return [...new Set([...benchmarkProcessTree(runner, processes, own), ...marked, runner])].filter((pid) => pid !== own)
}
