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
function benchmarkProcessTree(runner: number, processes: readonly ListedProcess[], own = process.pid): number[] {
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

export function markedPids(workdir: string, processes: readonly ListedProcess[], own = process.pid): number[] {
  const markers = markersOf(workdir)
  const isMarked = ({ pid, args }: ListedProcess) => pid !== own && markers.some((marker) => args.includes(marker))
  return processes.filter(isMarked).map(({ pid }) => pid)
}

export function benchmarkPidsToKill(
  runner: number,
  workdir: string,
  processes: readonly ListedProcess[],
  own = process.pid,
): number[] {
  const tree = benchmarkProcessTree(runner, processes, own)
  return [...new Set([...tree, ...markedPids(workdir, processes, own), runner])]
}

/** What still works for a Vesk that is gone. A runner is told by where it is to write; this one's own are left out. */
export function abandonedPids(
  workDir: string,
  runFolders: readonly string[],
  processes: readonly ListedProcess[],
  own = process.pid,
): number[] {
  const runners = processes.filter(({ parent, args }) => parent !== own && args.includes(` --out ${workDir}/`))
  const trees = runners.flatMap(({ pid }) => [...benchmarkProcessTree(pid, processes, own), pid])
  return [...new Set([...trees, ...runFolders.flatMap((folder) => markedPids(folder, processes, own))])]
}
