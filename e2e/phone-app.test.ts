/*
 * Runs the app against the bridge of `createPhone`, once for each system. The first start signs in
 * and leaves a saved login; the second must find that user without signing in and fill in the
 * addressee from the link tapped in between.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { createPhone } from './phone-bridge.ts'

const app = setUpApp()

const USER_AGENTS = {
  android: 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile',
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148',
}

test.each(['android', 'ios'] as const)(
  'the app of a phone starts, knows its user at the next start, and follows the link that started it (%s)',
  async system => {
    const phone = await createPhone(system)
    // The page starts blank because the bridge must be in place before the app's first script
    // runs.
    const page = await app.open('about:blank', { userAgent: USER_AGENTS[system] })
    await phone.attach(page)
    await phone.serveTo(page)
    await page.goto('/')
    await page.getByLabel('Username').waitFor()
    await app.signIn(page, 'ben')
    await inside.waitUntilOnline(page)
    await expect.poll(() => inside.readSavedLogins(page)).toEqual([app.idOf('ben')])

    const link = await app.createLink({ t: 'co', v: '0', a: '0', c: '1', i: app.idOf('anna') })
    // The phone only holds the link here; the app fetches it when the next `goto` starts it anew.
    phone.tapLink(`quorl-prod:/${link}`)
    await page.goto('/')
    await inside.waitUntilOnline(page)
    await expect.poll(() => inside.readUsers(page)).toEqual([app.idOf('ben')])
    await expect.poll(async () => (await inside.readAddressees(page)).to).toBe('Lindner')
    phone.close()
  },
)
