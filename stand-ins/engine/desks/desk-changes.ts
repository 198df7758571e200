import { createHash } from 'node:crypto'
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { readTextInside } from '../../../src/main/files/guarded-read.ts'
import { appendInside } from '../../../src/main/files/guarded-write.ts'
import { isInside } from '../../../src/main/folders/path-roots.ts'
import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { type Desk, OUT_OF_GIT, STATE, type Texts } from './desk.ts'
import { Busy, bytesOf, type Git, gitIn, namesIn, textOf, whenFree } from './git.ts'
import { environmentPathsInside } from './scripts.ts'
import { type Held, HeldForNow } from './shown-desk.ts'
import { isAtGit, lacksBranch } from './when-to-commit.ts'

const LONGEST_WAIT_MS = 600_000
const LAST_MS = 5000
const AT_GIT = 'Somebody is at git in this repository, or was so just now. The work is committed afterwards.'
/** Such files hold secrets, but for the examples of them. */
const SECRETS = /(^|\/)\.env(?!\.(example|sample|template)$)(\.[^/]*)?$/i

/** What git says of an index that a power cut has left half written, or empty. */
const TORN = /bad (?:signature|index)|index (?:entry|file smaller|info|uses)/

const UNTRACK = ['rm', '--cached', '--force', '--quiet', '--ignore-unmatch']

/** The setting of a repository that was made for a desk alone. It stays on this computer: no clone brings it. */
const MARK = 'vesk.desk'

const WHERE = ['rev-parse', '--show-prefix', '--show-toplevel', '--absolute-git-dir', '--git-common-dir']

/** A desk's place in a repository, if it lies in one. It fails where git does not open that. */
async function placeOf(dir: string) {
  const found = await gitIn(dir)(WHERE).catch((error: Error) => {
    if (!error.message.includes('not a git repository (')) throw error
  })
  if (found === undefined) return undefined
  /** From the top to the desk. */
  const [way = '', ...paths] = found.split('\n')
  // Git may name its own folders as seen from the desk.
  const [top = '', gitDir = '', common = ''] = paths.map((path) => resolve(dir, textOf(path)))
  // Versions before 2.38 open what only looks like a repository all the same.
  if (isInside(join(dir, 'vevev.yaml'), gitDir)) throw new Error(`${gitDir} is no repository with files.`)
  // Some commands take no list of names in a folder below.
  const git = gitIn(top)
  /** It was made for this desk. */
  const isOwn = !way && (await git(['config', '--local', '--get', MARK]).catch(() => '')) !== ''
  const last = git(['rev-parse', 'HEAD^{tree}', 'HEAD']).catch(() => git(['hash-object', '-t', 'tree', '/dev/null']))
  const [tree = '', head = ''] = (await last).split('\n')
  // There the desk's next commit grows, beside the person's.
  const index = join(gitDir, `vesk-${createHash('sha256').update(way).digest('hex').slice(0, 16)}`)
  // Only this process works with them.
  for (const lock of ['.lock', '.now.lock']) rmSync(index + lock, { force: true })
  const place = {
    dir,
    way,
    isOwn,
    top,
    git,
    next: gitIn(top, { index }),
    gitDir,
    common,
    index,
    noted: `${index}.tree`,
    /** The documents that were links when the desk last committed, and are not committed by the person since. */
    linked: `${index}.links`,
  }
  const follow = async (): Promise<Status> => {
    await followHead(place, tree)
    return statusOf(place.next, way)
  }
  const files = await follow().catch((error: Error) => {
    if (!TORN.test(error.message)) throw error
    rmSync(index)
    return follow()
  })
  return { ...place, head, tree, ...(await changesIn(way, git, files)) }
}
export type Place = NonNullable<Awaited<ReturnType<typeof placeOf>>>

const linkedIn = ({ linked }: Place) => (existsSync(linked) ? readFileSync(linked, 'utf8').split('\n') : [])

/** Of files that are as old as an index git compares the content. */
const copyIndex = (from: string, to: string) => cpSync(from, to, { preserveTimestamps: true })

/** A change as git tells it, and as it takes it over into an index. */
const CHANGED = /:\d+ (\d+) \w+ (\w+) \w\0([^\0]+\0)/g

/** Puts what the desk has made upon another commit, whose tree is then noted. */
async function followHead(
  { top, gitDir, index, noted, next }: Pick<Place, 'top' | 'gitDir' | 'index' | 'noted' | 'next'>,
  tree: string,
) {
  const before = existsSync(index) && existsSync(noted) ? readFileSync(noted, 'utf8') : ''
  if (before === tree) return
  const compare = (...words: string[]) => next([...words, '--no-renames', '-z', before]).catch(() => '')
  const made = await compare('diff-index', '--cached')
  // What somebody has taken out of git stays out. On another branch it may just be missing.
  const gone = namesIn(await compare('diff', '--name-only', '--diff-filter=A', tree))
  // The person's index knows how their files lie there.
  if (!before && existsSync(join(gitDir, 'index'))) copyIndex(join(gitDir, 'index'), index)
  await next(['read-tree', '--reset', tree])
  await next(['update-index', '-z', '--index-info'], undefined, made.replace(CHANGED, '$1 $2\t$3'))
  await next(
    ['reset', '--quiet'],
    gone.filter((path) => existsSync(join(top, textOf(path)))),
  )
  writeFileSync(noted, tree)
}

/** How the files of a desk differ from the last commit, by an index, and from that index. Git notes there how they lie. */
async function statusOf(git: Git, way: string, ...options: string[]) {
  // A submodule is a repository of its own.
  const wanted = ['--porcelain', '--no-renames', '--untracked-files=all', '--ignore-submodules=all', '-z']
  const status = await git([...options, 'status', ...wanted, '--', `:(top,literal)${textOf(way)}`])
  const files = new Map<string, Record<'made' | 'since' | 'path' | 'name', string>>()
  for (const line of namesIn(status)) {
    const [path, name] = [line.slice(3), textOf(line.slice(3 + way.length))]
    // What the index has no more, and lies there all the same, is told twice.
    files.set(path, { made: files.get(path)?.made ?? line[0]!, since: line[1]!, path, name })
  }
  return [...files.values()]
}

type Status = Awaited<ReturnType<typeof statusOf>>

async function changesIn(way: string, git: Git, files: Status) {
  /** Something that its commands have changed, and the next commit takes, stands in the way of a pull until then. */
  const isInTheWay = files.some(({ made, since }) => since === ' ' && made !== 'A')
  // The name of a repository in the folder ends with a slash.
  const found = files.filter(({ since, path }) => since !== ' ' && !path.endsWith('/'))
  // That would stand in the way of the person's git.
  const theirs = found.length > 0 ? await statusOf(git, way, '--no-optional-locks') : []
  const changed = new Map(theirs.map(({ path, made }) => [path, made]))
  // Somebody has gone on with what the desk had made, has taken it back, or has put it aside for a while.
  const touched = found.filter(({ made, path }) => (made === '?' ? !changed.has(path) : made !== ' '))
  const isStaged = (path: string) => !' ?'.includes(changed.get(path)!)
  const changes = found.flatMap((file) => (changed.has(file.path) ? [{ ...file, isStaged: isStaged(file.path) }] : []))
  return { isInTheWay, touched: touched.map(({ path }) => path), changes }
}
type Change = Place['changes'][number]

/**
 * Tells what a desk changes in a repository from what the person does there, which is theirs to commit. The desk's are the
 * files that it writes itself, and those that its commands and tools have changed and the person has not. What they have
 * staged is theirs in any case.
 */
export class DeskChanges {
  readonly #desk: Desk
  readonly #manifest: VevevManifest
  readonly #documents: string[]
  readonly #signal: AbortSignal
  /** What the person has changed since which commit, as seen in this tick. Hooks and stashes put it aside for a while. */
  readonly #theirs = new Set<string>()
  /** Until then it waits for the person. */
  #end = Number.POSITIVE_INFINITY

  constructor(desk: Desk, manifest: VevevManifest, signal: AbortSignal) {
    this.#desk = desk
    this.#manifest = manifest
    this.#documents = desk.documentsOf(manifest)
    this.#signal = signal
  }

  /** Runs a command or a tool of the desk. Where no repository can be read, nobody knows whose a change is. */
  async during<T>(run: () => T | Promise<T>): Promise<T> {
    const before = await placeOf(this.#desk.dir).catch(() => undefined)
    const { tree = '', changes = [] } = before ?? {}
    for (const { path } of changes) this.#theirs.add(tree + path)
    // The person may write in its documents just then.
    const isDesks = ({ path, name }: Change) => !this.#theirs.has(tree + path) && !this.#documents.includes(name)
    const take = async () => {
      const place = (await placeOf(this.#desk.dir))!
      await this.#add(place.next, place.changes.filter(isDesks))
    }
    try {
      return await run()
    } finally {
      if (before) await whenFree(take, this.#signal).catch(() => {})
    }
  }

  async #add(next: Git, changes: readonly Change[]) {
    // A letter with an accent can be written in two ways, and git may tell the other one.
    const secret = environmentPathsInside(this.#manifest, this.#desk.dir).map((name) => name.normalize())
    const isSecret = ({ name, made }: Change) =>
      (made === '?' && SECRETS.test(name)) || secret.includes(name.normalize())
    const own = changes.filter((change) => !isSecret(change))
    const pathsOf = (areGone: boolean) => own.flatMap(({ path, since }) => ((since === 'D') === areGone ? [path] : []))
    // Where a link has taken the place of a folder, "add" refuses what was in there.
    await next(UNTRACK, pathsOf(true))
    await next(['add', '--ignore-errors'], pathsOf(false)).catch((error) => {
      // Of a file that cannot be read nothing is known.
      if (error instanceof Busy) throw error
    })
  }

  /** Git refuses whoever commits or pulls when another commit comes in between. */
  async isPersonAtGit(place?: Place): Promise<boolean> {
    if (this.#signal.aborted || performance.now() > this.#end) return false
    const found = place ?? (await placeOf(this.#desk.dir))
    if (!found || found.isOwn) return false
    // The copies that it writes in the place of links are never committed, and so they look like the person's work.
    const copies = linkedIn(found)
    return isAtGit(
      found,
      this.#documents.filter((name) => !copies.includes(name)),
    )
  }

  /** Why a commit has to wait now, if it has to. */
  async hold(): Promise<Held | undefined> {
    this.#end = Math.min(this.#end, performance.now() + LONGEST_WAIT_MS)
    return (await this.isPersonAtGit()) ? new HeldForNow(AT_GIT) : undefined
  }

  /** What the last commit holds of a document. */
  committed = (name: string) =>
    gitIn(this.#desk.dir)(['cat-file', '--filters', `HEAD:./${name}`]).then(textOf, () => '')

  /** Commits what is the desk's, with texts that `write` puts into its folder just then. A folder in no repository gets one. */
  async commit(message: string, texts: Texts, write: () => void) {
    const { dir } = this.#desk
    const git = gitIn(dir)
    const make = () => git(['init', '--quiet']).then(() => git(['config', MARK, 'true']))
    const place = (await placeOf(dir)) ?? (await make().then(() => placeOf(dir)))!
    const { way, isOwn, tree: before, changes, touched } = place
    // What is left out now stays in the next one.
    const index = `${place.index}.now`
    copyIndex(place.index, index)
    const signal = this.#signal.aborted ? AbortSignal.timeout(LAST_MS) : this.#signal
    const now = gitIn(place.top, { index, signal })
    const [staged, toUntrack, unwanted] = await Promise.all([
      place.git(['diff', '--cached', '--ita-visible-in-index', '--no-renames', '--name-only', '-z']).then(namesIn),
      git(['ls-files', '--full-name', '-z', '--', ...OUT_OF_GIT]).then(namesIn),
      git(['-c', 'core.quotePath=false', 'check-ignore', '--', '.', STATE, ...Object.keys(texts)]).catch(() => ''),
    ])
    const ignored = unwanted.split('\n')
    // What lies behind a link may be no note at all, and the desk writes a copy of it in its place. Git tells that by a "T".
    const were = linkedIn(place)
    const copies = changes.flatMap(({ name, since }) => (since === 'T' || were.includes(name) ? [name] : []))
    const links = this.#documents.filter((name) => this.#desk.isLink(name) || copies.includes(name))
    writeFileSync(place.linked, links.join('\n'))
    const left = [...staged, ...links.map((name) => way + bytesOf(name))]
    await now(UNTRACK, toUntrack)
    // What somebody has gone on with since is theirs too, such as a log.
    await now(['reset', '--quiet'], touched)
    // Later it is the person who edits it. The scratchpad may still be empty.
    const definition = [this.#manifest.charter ?? 'CHARTER.md', 'vevev.yaml', this.#documents[0]]
    const isDefined = ({ name, made }: Change) => made === '?' && definition.includes(name)
    await this.#add(now, isOwn ? changes : changes.filter(isDefined))
    const wanted = Object.keys(texts).filter(
      (name) => !ignored.includes(name.startsWith(STATE) ? STATE : bytesOf(name)) && !links.includes(name),
    )
    const fresh = wanted.map(async (name) => {
      const path = textOf(way) + name
      const hash = await now(['hash-object', '-w', '--stdin', `--path=${path}`], undefined, bytesOf(texts[name]!))
      return ['--cacheinfo', `100644,${hash.trim()},${path}`]
    })
    await now(['update-index', '--add', ...(await Promise.all(fresh)).flat()])
    await now(['reset', '--quiet'], left)
    const answer = await now(['write-tree']).catch((error) => {
      // Git has cleared away what it held for long. So the next one begins anew, unless this one was only stopped.
      if (!signal.aborted) rmSync(place.noted)
      throw error
    })
    const tree = answer.trim()
    if (tree === before && ignored.includes('.')) throw new Error('Git ignores it.')
    if (tree === before) return
    const made = await commitOf(place, now, tree, message)
    const last = await placeOf(dir)
    if (last?.tree !== before || lacksBranch(last.gitDir) || (await this.isPersonAtGit(last)))
      throw new Busy('Another git is at work there.')
    await putOnBranch(place, made, tree, message, write)
    joinInMerges(place, this.#documents)
    // Programs that ask git without this would take them for changed.
    await git(['update-index', '-q', '--refresh']).catch(() => {})
    await git(['gc', '--auto', '--quiet']).catch(() => {})
  }
}

/** Has merges keep what each branch has added to what the desk writes. Git notes that beside the repository, not in it. */
function joinInMerges({ way, common }: Place, documents: readonly string[]) {
  const known = readTextInside(common, join(common, 'info/attributes')) ?? ''
  const literal = (path: string) => path.replace(/[[\]*?\\]/g, String.raw`\$&`)
  const patterns = [...documents.map(literal), `${STATE}/**`]
  const lines = patterns.map((each) => `${JSON.stringify(`/${literal(textOf(way))}${each}`)} merge=union\n`)
  const lacking = lines.filter((line) => !known.includes(line))
  if (lacking.length > 0) appendInside(common, ['info', 'attributes'], `\n${lacking.join('')}`)
}

/** Makes a commit that belongs to no branch yet. */
async function commitOf({ git, head }: Place, now: Git, tree: string, message: string): Promise<string> {
  const isNamed = await git(['config', 'user.email']).catch(() => '')
  const author = isNamed ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
  const isSigned = await git(['config', '--type=bool', 'commit.gpgsign']).catch(() => '')
  const about = [...(head ? ['-p', head] : []), ...(isSigned.startsWith('true') ? ['--gpg-sign'] : [])]
  return (await now([...author, 'commit-tree', ...about, '-m', message, tree])).trim()
}

/** The person's index takes the files over in one step, as with a checkout, and the folder right afterwards. */
async function putOnBranch(place: Place, made: string, tree: string, message: string, write: () => void) {
  const { git, head, tree: before } = place
  // Git refuses that where they have staged one of these files meanwhile.
  await git(['read-tree', '-i', '-m', before, tree])
  write()
  await git(['update-ref', '-m', `commit: ${message}`, 'HEAD', made, head]).catch(async (error) => {
    const names = namesIn(await git(['diff', '--name-only', '-z', before, tree]))
    await whenFree(() => git(['reset', '--quiet'], names), AbortSignal.timeout(60_000))
    throw error
  })
  // Where they have stashed in that very moment, index and folder are back at the commit before.
  await git(['read-tree', '-m', '-u', before, tree]).catch(() => {})
  await followHead(place, tree)
}
