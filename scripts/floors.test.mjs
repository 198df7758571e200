import { expect, test } from 'vitest'
import { floorFaults, importFault, importsOf, UPWARDS } from './floors.mjs'

test('every import of the product goes down, but for exceptions that are still needed', () =>
  expect(floorFaults([...UPWARDS, 'a.ts imports b.ts'])).toEqual([
    'No exception is needed any more: a.ts imports b.ts.',
  ]))

test.each([
  ['src/renderer/app/routes.tsx', 'src/renderer/chat/chat-pane.tsx', undefined],
  ['src/renderer/main.tsx', 'src/renderer/app/app-root.tsx', undefined],
  ['src/renderer/chat/a.test.ts', 'stand-ins/engine/test-engine.ts', undefined],
  ['src/renderer/chat/a.ts', 'src/renderer/app/b.ts', /"app" stands above "chat"/],
  ['src/renderer/app/a.ts', 'src/renderer/main.tsx', /"main.tsx" stands above "app"/],
  ['src/renderer/chat/composer/a.ts', 'src/renderer/chat/kept-by-chat.ts', undefined],
  ['src/renderer/chat/composer/a.ts', 'src/renderer/chat/waiting/b.ts', /"waiting" stands above "composer"/],
  ['src/renderer/chat/composer/a.ts', 'src/renderer/chat/chat-pane.tsx', /"chat-pane.tsx" stands above "composer"/],
  ['src/main/index.ts', 'src/main/start/b.ts', undefined],
  ['src/main/files/a.ts', 'src/main/windows/b.ts', /"windows" stands above "files"/],
  ['src/main/attic/a.ts', 'src/main/log/b.ts', /"src\/main\/attic" has no floor/],
  ['src/renderer/engine/a.test.ts', 'src/renderer/foundation/b.ts', /"foundation" stands above "engine"/],
  ['src/renderer/app/a.ts', 'src/renderer/attic/b.ts', /"src\/renderer\/attic" has no floor/],
  ['src/main/a.ts', 'stand-ins/frame/app.ts', /nothing of the stand-ins/],
  ['bundled-mcps/a.ts', 'stand-ins/frame/app.ts', /nothing of the stand-ins/],
  ['src/main/a.ts', 'src/renderer/stores/b.ts', /does not use/],
  ['src/shared/a.ts', 'src/main/b.ts', /does not use/],
])('%s and %s', (from, to, fault) => expect(importFault(from, to)).toEqual(fault && expect.stringMatching(fault)))

test('no way of importing is overlooked', () => {
  const source = `
    import 'react'
    import '../a.ts'
    import type { B } from '../b.ts'
    export * from '../c.ts'
    export { d } from '../d.ts'
    const e = () => <i onClick={() => import('../e.ts')} />
    type F = import('../f.ts').F`
  expect(importsOf('src/x/y.tsx', source)).toEqual([...'abcdef'].map((name) => `src/${name}.ts`))
})
