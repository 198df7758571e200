import { expect, test } from 'vitest'
import { ERROR_PREFIX, TOOL_SCHEMA_TOO_LARGE } from '../../../../shared/engine-phrases.ts'
import { parseToolBounds, type ToolBounds } from './tool-bounds.ts'
import { type ExtensionSize, planToolBoundsFix, toolListBytes, toolSetSize } from './tool-sizes.ts'

const NONE = { maxTools: null, maxBytes: null, maxDepth: null }

test.each([
  [
    'reads all limits for tools from an error message',
    ' (max 40 tools, 800 bytes, depth 8)...\n\nTry again (5 bytes)',
    { maxTools: 40, maxBytes: 800, maxDepth: 8 },
  ],
  [
    'reads only the limit from an error message, not the size that exceeds it',
    ' (depth 3), not 900 bytes.',
    { ...NONE, maxDepth: 3 },
  ],
  [
    'reads no limits from text after an error message',
    '.\n\nMore (800 bytes)',
    { ...NONE, raw: `${TOOL_SCHEMA_TOO_LARGE}.` },
  ],
])('%s', (_, tail, bounds) => {
  expect(parseToolBounds(`(max 1 tools) ${ERROR_PREFIX}400: "${TOOL_SCHEMA_TOO_LARGE}${tail}`)).toMatchObject(bounds)
})

test.each([
  [{ name: 'a' }, 30, 0],
  [{ name: 'a', inputSchema: {} }, 28, 1],
  [{ name: 'é', inputSchema: {} }, 33, 1],
  [{ name: '😀', inputSchema: { a: [[1]] } }, 48, 3],
])('measures the tool %j like the engine does, as %i bytes with a depth of %i', (tool, bytes, depth) => {
  expect(toolSetSize([tool])).toEqual({ tools: 1, bytes, depth })
  expect(toolListBytes(toolSetSize([tool, tool]))).toBe(2 * bytes + 3)
})

const extensions: ExtensionSize[] = [
  { name: 'heavy', tools: 1, bytes: 500, depth: 2 },
  { name: 'many', tools: 9, bytes: 300, depth: 2 },
  { name: 'deep', tools: 1, bytes: 50, depth: 9 },
  { name: 'empty', tools: 0, bytes: 0, depth: 0 },
]
const sizes = { extensions, unowned: { tools: 1, bytes: 100, depth: 1 }, total: { tools: 12, bytes: 950, depth: 9 } }

test.each<[string, Partial<ToolBounds>, string | string[]]>([
  ['no extensions if the limits are unknown', {}, 'unstated'],
  ['no extensions if the tools are within the limits', { maxBytes: 963 }, 'within'],
  ['the largest extension if the tools are too large', { maxBytes: 962 }, ['heavy']],
  ['the extension with the most tools if the chat has too many tools', { maxTools: 5 }, ['many']],
  ['the extension whose tools are nested too deeply', { maxDepth: 8, maxBytes: 5000 }, ['deep']],
  ['two extensions if the tools exceed two limits', { maxDepth: 8, maxBytes: 500 }, ['heavy', 'deep']],
  ['no extensions if that would not be enough', { maxBytes: 101 }, 'unreachable'],
])('suggests turning off %s', (_, bounds, expected) => {
  const plan = planToolBoundsFix({ ...NONE, raw: '', ...bounds }, sizes)
  expect(plan.kind === 'fix' ? plan.remove.map(({ name }) => name) : plan.kind).toEqual(expected)
})
