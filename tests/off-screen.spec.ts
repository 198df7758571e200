import { request } from 'node:http'
import { showOffScreen } from '../scripts/off-screen/viewer.mjs'
import { expect, test } from './vesk'

test.use({
  launchOptions: { executablePath: process.env.VESK_CHROMIUM ?? '/usr/bin/chromium', args: ['--no-sandbox'] },
})

test('without a display the windows can be used in a browser, and by no other site', async ({ vesk, page: viewer }) => {
  await vesk.start()
  const page = await vesk.page()
  const address = await showOffScreen(vesk.port)

  await viewer.setViewportSize({ width: 900, height: 700 })
  await viewer.goto(address)
  await expect(viewer.locator('img')).toBeVisible()
  await expect.poll(() => page.evaluate(() => window.innerWidth)).toBe(900)
  const { x, y } = (await page.getByRole('button', { name: 'Sessions', exact: true }).boundingBox())!
  await viewer.mouse.click(x + 10, y + 10)
  await expect(page.getByRole('heading', { name: 'Session history' })).toBeVisible()
  await viewer.keyboard.press('Control+F')
  await viewer.keyboard.type('Größe')
  await expect(page.getByRole('textbox').filter({ visible: true }).last()).toHaveValue('Größe')

  const statusFor = (headers: Record<string, string>) =>
    new Promise((done) => request(address, { headers }, ({ statusCode }) => done(statusCode)).end())
  expect(await statusFor({ host: 'example.org' })).toBe(403)
  expect(await statusFor({ origin: 'http://example.org' })).toBe(403)
})
