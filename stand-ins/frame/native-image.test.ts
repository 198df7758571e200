import { expect, test } from 'vitest'
import { nativeImage } from './native-image.ts'
import { decodePng } from './png.ts'

test('keeps the colours of half-transparent pixels when a bitmap is saved as PNG', () => {
  const bitmap = Buffer.from([10, 20, 200, 255, 0, 0, 128, 128, 0, 0, 0, 0])
  const { data } = decodePng(nativeImage.createFromBitmap(bitmap, { width: 3, height: 1 }).toPNG())
  expect([...data]).toEqual([200, 20, 10, 255, 255, 0, 0, 128, 0, 0, 0, 0])
})
