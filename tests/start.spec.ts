import { expect, test } from './vesk'

test('a first start opens a window whose page reaches the engine', async ({ vesk }) => {
  await vesk.start()
  const page = await vesk.page()
  expect(page.url()).toMatch(/#\/\?/)
  await expect(page).toHaveTitle('Vesk')
  await expect(page.getByTestId('engine-status')).toContainText('connected')
  expect(await vesk.quit()).toBe(0)
})
