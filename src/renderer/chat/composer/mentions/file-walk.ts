import type { FolderEntry } from '../../../../shared/channels.ts'
import type { MentionItem } from './mention-item.ts'

/** They come first, and are looked into at any depth. */
const PREFERRED = ['Desktop', 'Documents', 'Downloads', 'Projects', 'Development', 'Code', 'src', 'components', 'icons']
const SKIPPED = ['.git', '.svn', '.hg', 'node_modules', '__pycache__']
/** Deeper down these are somebody's own. */
const SKIPPED_ABOVE = [
  'target',
  'dist',
  'build',
  '.cache',
  '.npm',
  '.yarn',
  'Library',
  'System',
  'Applications',
  '.Trash',
]
const DOT_FOLDERS = ['.github', '.vscode', '.idea', '.config', '.gitlab', '.circleci', '.azure', '.jenkins']
const KNOWN_EXTENSIONS = new Set(
  [
    'txt md js ts jsx tsx py java cpp c h css html json xml yaml yml toml ini cfg sh bat ps1 rb go rs php sql r scala',
    'swift kt dart vue svelte astro scss less readme license changelog contributing gitignore dockerignore editorconfig',
    'prettierrc eslintrc png jpg jpeg gif svg ico webp bmp tiff tif ai eps sketch fig xd psd pdf doc docx xls xlsx ppt pptx',
  ].flatMap((line) => line.split(' ')),
)
const KNOWN_NAMES = ['readme', 'license', 'changelog', 'contributing', 'dockerfile', 'makefile']

const MOST_ENTRIES = [50, 40, 30]
const DEEPEST = 5
/** Only preferred folders are looked into from here on. */
const DEEP = 4

const byName = new Intl.Collator().compare
const isPreferred = ({ name }: FolderEntry) => PREFERRED.includes(name)

const isSkipped = (name: string, depth: number) =>
  SKIPPED.includes(name) ||
  (depth < 3 && SKIPPED_ABOVE.includes(name)) ||
  (name.startsWith('.') && !DOT_FOLDERS.includes(name))

function isKnownFile(name: string) {
  const at = name.lastIndexOf('.')
  return at < 0 ? KNOWN_NAMES.includes(name.toLowerCase()) : KNOWN_EXTENSIONS.has(name.slice(at + 1).toLowerCase())
}

interface Walk {
  list: (folder: string) => Promise<FolderEntry[]>
  /** Nobody waits for it any more. */
  isOver: () => boolean
}

/** The files and folders that a message is likely to mention: each folder with what it holds right after it. */
export async function walkFolder(folder: string, walk: Walk, depth = 0, prefix = ''): Promise<MentionItem[]> {
  if (depth > DEEPEST || walk.isOver()) return []
  let entries: FolderEntry[]
  try {
    entries = await walk.list(folder)
  } catch (error) {
    console.error(`Error scanning directory ${folder}:`, error)
    return []
  }
  const shown = entries
    .toSorted((a, b) => Number(isPreferred(b)) - Number(isPreferred(a)) || byName(a.name, b.name))
    .slice(0, MOST_ENTRIES[depth] ?? MOST_ENTRIES.at(-1))
    .filter(({ name }) => !isSkipped(name, depth))

  const found = shown.map(async (entry): Promise<MentionItem[]> => {
    const { name, isFolder } = entry
    const path = `${folder === '/' ? '' : folder}/${name}`
    const item = { name, extra: path, relativePath: prefix + name }
    if (!isFolder) return isKnownFile(name) ? [{ ...item, itemType: 'File' }] : []
    const inside =
      depth < DEEP || isPreferred(entry) ? await walkFolder(path, walk, depth + 1, `${prefix}${name}/`) : []
    return [{ ...item, itemType: 'Directory' }, ...inside]
  })
  return (await Promise.all(found)).flat()
}
