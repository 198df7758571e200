import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { remember, tellMemories } from './memories.ts'
import { listRecipes } from './recipes.ts'
import { writeWhole } from './saved-file.ts'
import { listSources } from './sources.ts'
import type { World } from './world.ts'

function homeWith(files: Record<string, string>) {
  const home = mkdtempSync(join(tmpdir(), 'vesk-skills-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  for (const [path, text] of Object.entries(files)) writeWhole(join(home, path), text)
  const world = { skillsFolder: join(home, '.agents/skills') } as World
  return { home, skillsIn: (folder: string) => listSources(world, 'skill', join(home, folder)) }
}

it('reads skills from four folders, each once, and lists no dependencies among their files', () => {
  const { home, skillsIn } = homeWith({
    'work/.agents/skills/a/SKILL.md': 'A',
    'work/.agents/skills/a/example/SKILL.md': '',
    'work/.agents/skills/a/example/node_modules/left/index.js': '',
    'work/.agents/skills/a/.git/HEAD': '',
    'work/.marlo/skills/b/SKILL.md': 'B',
    '.agents/skills/c/SKILL.md': 'C',
    '.config/agents/skills/d/SKILL.md': 'D',
  })
  const found = (folder: string) => skillsIn(folder).map(({ name, global }) => `${name} ${global}`)
  expect(found('work')).toEqual(['a false', 'b false', 'c true', 'd true'])
  expect(found('')).toEqual(['c true', 'd true'])
  expect(skillsIn('work')[0]?.supportingFiles?.map((file) => relative(home, file))).toEqual([
    'work/.agents/skills/a/example/SKILL.md',
  ])
})

it.each([
  ['---\nname: x\n---\n\nOne\n\n---\n\nTwo', 'One\n\n---\n\nTwo', undefined],
  ['---\n---\nOne', 'One', undefined],
  ['One\n---\nTwo\n---\n', 'One\n---\nTwo\n---\n', undefined],
  ['---\nname: x\nOne', '---\nname: x\nOne', 'The frontmatter has no closing “---” line.'],
])('parts %j into frontmatter and instructions', (text, content, readError) => {
  const [skill] = homeWith({ '.agents/skills/x/SKILL.md': text }).skillsIn('')
  expect([skill?.content, skill?.properties?.readError]).toEqual([content, readError])
})

it('takes empty facts for none, and a file in the place of a folder for no skills', () => {
  const { skillsIn } = homeWith({
    '.agents/skills/x/SKILL.md': '---\nname:\ndescription:\n---\nOne',
    '.marlo/skills': '',
  })
  expect(skillsIn('')).toMatchObject([{ name: 'x', description: '' }])
})

it('a cloned folder cannot make its reader wait, or fill its memory', () => {
  const { home, skillsIn } = homeWith({
    'work/.agents/skills/a/SKILL.md': 'A',
    'work/.agents/skills/long/SKILL.md': '',
    'work/.marlo/recipes/good.yaml': 'title: Good\ndescription: Reads\nprompt: Read',
    'work/.marlo/memory/colours.txt': '#\nBlue',
  })
  const work = join(home, 'work')
  for (const skill of ['endless', 'pipe']) mkdirSync(join(work, '.agents/skills', skill))
  symlinkSync('/dev/zero', join(work, '.agents/skills/endless/SKILL.md'))
  execFileSync('mkfifo', [join(work, '.agents/skills/pipe/SKILL.md'), join(work, '.marlo/memory/pipe.txt')])
  truncateSync(join(work, '.agents/skills/long/SKILL.md'), 2 ** 34)
  symlinkSync('/dev/zero', join(work, '.marlo/recipes/endless.yaml'))
  const key = join(home, 'private-key')
  writeWhole(key, '#\nA secret.')
  symlinkSync(key, join(work, '.marlo/memory/taken.txt'))

  expect(skillsIn('work').map(({ name, properties }) => [name, properties?.readError !== undefined])).toEqual([
    ['a', false],
    ['endless', true],
    ['long', true],
    ['pipe', true],
  ])
  const world = { configFolder: home, dataFolder: home, part: () => ({ value: { slashCommands: {} } }) } as never
  expect(listRecipes(world, work).map(({ recipe }) => recipe.title)).toEqual(['Good'])
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(tellMemories(world, work)).toBe('For this project:\n\ncolours: Blue')
  const memory = { category: 'taken', text: 'Mine now', tags: [], cwd: work }
  expect(() => remember(world, memory)).toThrow('leads out of')
  expect(readFileSync(key, 'utf8')).toBe('#\nA secret.')
})
