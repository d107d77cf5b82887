/*
 * Checks what a browser shows around the start of the app: the greeting, the colours, the ban on
 * foreign scripts, and the explanations when the app cannot start or loses its server. Several
 * tests hold the page at an early stage by aborting requests. Such a test opens about:blank first
 * where the very first load is to be affected, since a route has to be in place before the page is
 * requested. One test does without a page and calls the server directly.
 */
import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

test('a German browser is greeted in German, then the app takes over', async () => {
  // Without the app's own script the splash stays.
  const greeted = await app.open('about:blank', { locale: 'de-DE' })
  await greeted.route('**/assets/*.js', route => route.abort())
  app.expectError(/ERR_FAILED/)
  await greeted.goto('/')
  await expect.poll(() => greeted.textContent('#dashboard .title')).toBe('Danke für Ihren Besuch bei Quorl!')
  await expect.poll(() => greeted.textContent('#dashboard .text')).toContain('verschlüsselt')

  const page = await app.open('/', { locale: 'de-DE' })
  await page.getByLabel('Benutzername').waitFor()
  // Once the app is up, both the splash and its styles have to be gone.
  await expect.poll(() => page.locator('#dashboard, #dashboard-styles').count()).toBe(0)
})

test('the start screen wears what the app will wear, whatever the system prefers', async () => {
  app.expectError(/ERR_FAILED/)
  const page = await app.open('/', { colorScheme: 'dark' })
  const readGround = (element: string) =>
    page.locator(element).evaluate(found => getComputedStyle(found).backgroundColor)
  await page.getByLabel('Username').waitFor()
  // Taken from the running app on a system that prefers dark. The start screen must later give the
  // same computed colour.
  const worn = await still(page, () => readGround('body'))
  // Without the app's own script the start screen stays.
  await page.route('**/assets/*.js', route => route.abort())
  await page.reload()
  await expect.poll(() => readGround('html')).toBe(worn)
})

test('the page runs no script that the app did not ship', async () => {
  const page = await app.open('/')
  app.expectError(/Content Security Policy/)
  await page.evaluate(() => {
    const script = document.createElement('script')
    // A browser runs an inline script as soon as it is added to the page, so the property stays
    // absent only if the policy stops it.
    script.textContent = 'window.intruder = true'
    document.body.append(script)
  })
  expect(await still(page, () => page.evaluate(() => 'intruder' in window))).toBe(false)
})

test('a mailed code and the answer to the picture can be read', async () => {
  // Without a body the expression stays undefined, and the request is sent with none.
  const fetchJson = (path: string, body?: object) =>
    fetch(`${app.url}/api/${path}?locale=en`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    }).then(response => response.json())
  const { data: picture } = await fetchJson('anon_rl/create_captcha')
  // The answer can be read only after the picture has been created, and it goes back together with
  // that picture's id.
  const answer = { id: picture.id, captcha_answer: await app.readCaptcha() }
  expect((await outcomeOf(fetchJson('anon_rl/confirm_captcha', answer))).data.token).toBeTruthy()

  const data = { attributes: { action: 'username_forgotten', email: 'anna@example.org' } }
  await fetchJson('registered_accounts/login_help', { type: 'login-helps', data })
  await expect.poll(() => app.readMails('anna@example.org')).toHaveLength(1)
})

test('a page without the server says so, and is connected again within seconds', async () => {
  app.expectError(/ERR_CONNECTION|WebSocket/)
  const page = await app.open()
  const offline = page.getByRole('status').getByText('Offline')
  await page.getByLabel('Username').waitFor()
  // The notice has to be gone first, or the wait during the restart could be satisfied by one left
  // from the start.
  await offline.waitFor({ state: 'hidden' })
  await app.restartServer(() => offline.waitFor())
  await expect.poll(() => offline.count()).toBe(0)
})

test('an app that cannot start says so in the browser’s language', async () => {
  app.expectError(/ERR_FAILED|Start failed/)
  const page = await app.open('about:blank', { locale: 'de-DE' })
  // Without these requests the start fails, which is what brings up the explanation.
  await page.route('**/localSettings/**', route => route.abort())
  await page.goto('/')
  // The start may take a while to give up, so the poll gets up to 20 seconds.
  await expect
    .poll(() => page.textContent('#dashboard .text'), { timeout: 20_000 })
    .toContain('Quorl konnte nicht starten.')
})

test('an unsupported browser starts the app anyway, or says why it does not', async () => {
  const page = await app.open('about:blank', { userAgent: 'Mozilla/5.0 Chrome/90.0.4430.212 Safari/537.36' })
  await page.route('**/localSettings/**', route => route.abort())
  const start = page.getByRole('button', { name: 'Start QUORL anyway' })
  app.expectError(/ERR_FAILED|Start failed/)
  await page.goto('/')
  await start.click()
  await page.getByText('QUORL could not start in this browser.').waitFor()

  // With the requests let through again, the same button must now lead to the sign-in form.
  await page.unrouteAll()
  await page.reload()
  await start.click()
  await page.getByLabel('Username').waitFor()
  await expect.poll(() => start.count()).toBe(0)
})

test('a browser that may store nothing says so, not that another tab runs', async () => {
  const page = await app.open('about:blank', { locale: 'de-DE' })
  // Runs before the page's own scripts, so it has to be registered before the page is opened.
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied for this document.', 'SecurityError')
    }
    // Merely reading window.localStorage throws, so the app can't get as far as calling a method
    // on it.
    Object.defineProperty(window, 'localStorage', { get: refuse })
  })
  await page.goto('/')
  await page.getByRole('heading', { name: 'Der Speicher ist gesperrt' }).waitFor()
  // The explanation stands instead of the sign-in form, not beside it.
  expect(await still(page, () => page.getByLabel('Benutzername').count())).toBe(0)
})
