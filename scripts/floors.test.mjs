import { expect, test } from 'vitest'
import { floorFaults, importFault, importsOf } from './floors.mjs'

test('every import of the product goes down', () => expect(floorFaults()).toEqual([]))

test.each([
  ['src/renderer/app/routes.tsx', 'src/renderer/chat/chat-pane.tsx', undefined],
  ['src/renderer/main.tsx', 'src/renderer/app/app-root.tsx', undefined],
  ['src/renderer/chat/a.test.ts', 'stand-ins/engine/test-engine.ts', undefined],
  ['src/renderer/chat/a.ts', 'src/renderer/app/b.ts', /"app" stands above "chat"/],
  ['src/renderer/engine/a.test.ts', 'src/renderer/foundation/b.ts', /"foundation" stands above "engine"/],
  ['src/renderer/app/a.ts', 'src/renderer/attic/b.ts', /"attic" has no floor/],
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
