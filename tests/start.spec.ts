import { expect, test } from './vesk'

test('a first start opens a window whose page reaches the engine', async ({ vesk }) => {
  await vesk.start({ env: { MARLO_DEFAULT_PROVIDER: 'practice', MARLO_DEFAULT_MODEL: 'practice' } })
  const page = await vesk.page()
  expect(page.url()).toMatch(/#\/\?/)
  await expect(page).toHaveTitle('Vesk')
  // It knows that there are no sessions, which only the engine can tell.
  await expect(page.getByTestId('project-landing')).toBeVisible()
  expect(await vesk.quit()).toBe(0)
})
