import { AFTER_SETUP, expect, test } from './npm-start.ts'

test('`npm run dev` shows pages of its own server, which ends with the application', async ({ npmStart }) => {
  const { output, kill, code } = npmStart({ script: 'dev' })
  const findAddress = () => /Opening URL: (http:\/\/127\.0\.0\.1:\d+\/)#/.exec(output())?.[1]
  await expect.poll(findAddress, AFTER_SETUP).toBeDefined()
  // Only a page that has the bridge, and is listened to, can say this.
  await expect.poll(output, AFTER_SETUP).toContain('Page reported ready')
  kill('SIGTERM')
  expect(await code).toBe(0)
  await expect(fetch(findAddress()!)).rejects.toThrow()
})
