/*
 * Drives the server over real HTTP and checks what callers get back: development tools, refusals,
 * size limits, restarts and versioned files. Most tests share one server, whose state carries
 * over: an account deleted or a version raised stays so for the tests after it. Tests that need
 * other options start a server of their own and stop it at the end.
 */
import { request } from 'node:http'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { RequestHandler } from './rest'
import { startTestServer, type TestServer } from './test-client'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

/** The fetch of browsers and Node doesn't let a page choose these headers; an attacker's name server does. */
const getStatus = (url: string, headers: Record<string, string>) =>
  new Promise<number | undefined>((resolve, reject) => {
    request(url, { headers }, response => {
      response.resume()
      resolve(response.statusCode)
    })
      .on('error', reject)
      .end()
  })

describe('mailbox and controls', () => {
  it.each(['/_mail', '/_control/mails'])('%s answers this computer only', async path => {
    const port = new URL(server.url).port
    expect(await getStatus(server.url + path, {})).toBe(200)
    expect(await getStatus(server.url + path, { Host: `localhost:${port}` })).toBe(200)
    // The port is right and only the name is foreign, so the host name itself must decide.
    expect(await getStatus(server.url + path, { Host: `evil.example:${port}` })).toBe(404)
    expect(await getStatus(server.url + path, { Host: '127.0.0.1.evil.example' })).toBe(404)
    expect(await getStatus(server.url + path, { Origin: 'https://evil.example' })).toBe(404)
    expect(await getStatus(server.url + path, { 'X-Forwarded-For': '203.0.113.7' })).toBe(404)
  })

  it('are not there outside development', async () => {
    const plain = await startTestServer({ development: false })
    expect((await plain.send('GET', '/_mail')).status).toBe(404)
    expect((await plain.send('GET', '/_control/captcha')).status).toBe(404)
    // The body names an account, so the 404 shows that the controls are gone, not that the order
    // was incomplete.
    expect((await plain.send('POST', '/_control/delete-account', { body: '{"account":"anna"}' })).status).toBe(404)
    await plain.stop()
  })

  it('show mails as text', async () => {
    const token = await server.getToken('anna')
    const none = { ids: [], emails: [] }
    const body = {
      email_text: '<p>Fine &lt;b&gt;</p><table><tr><td>10</td><td>5</td></tr></table><script>alert(1)</script>',
      to: { ids: [], emails: ['a@x.example'] },
      cc: none,
      bcc: { ids: [], emails: ['secret@x.example'] },
      attachments: [{ id: '1', name: '<i>.pdf', file: 'data:text/plain;base64,SGI=', inline: false, attachment: true }],
    }
    expect((await server.call('POST v2/qmails/bulk_send', { token, body })).status).toBe(200)
    const page = (await server.send('GET', '/_mail')).body
    expect(page).not.toMatch(/<script|<b>|<i>/)
    const mails = await server.control('GET mails')
    // The two addresses get separate mails. The hidden recipient's stands first, so index 1 below
    // is the copy for the open one, which must not name the hidden one.
    expect(mails.map(({ to }: any) => to).slice(0, 2)).toEqual(['secret@x.example', 'a@x.example'])
    expect(mails[1].text).not.toContain('secret')
    // Cells of a table row are parted by a tab, so 10 and 5 do not run together as 105.
    expect(mails[1].text).toContain('10\t5')
    expect((await server.send('GET', `/_mail/${mails[1].attachments[0].id}`)).body).toBe('Hb')
  })

  it('are read in a moment, whatever the text is made of', async () => {
    const none = { ids: [], emails: [] }
    const to = { ids: [], emails: ['a@x.example'] }
    // Half a million opening brackets that never close: a pattern that searches on from each of
    // them would need time growing with the square of their number, and the test would time out.
    const body = { email_text: `<br>${'<'.repeat(500_000)}`, to, cc: none, bcc: none, attachments: [] }
    expect((await server.call('POST v2/qmails/bulk_send', { token: await server.getToken('anna'), body })).status).toBe(
      200,
    )
    expect((await server.control('GET mails'))[0].text).toMatch(/<{9}$/)
  })

  it('play ordered answers, then the real ones again', async () => {
    const path = '/api/economy_sectors'
    // Orders for one path queue up: this one serves two requests, the next, without times, a
    // single one.
    await server.control('POST answer', { path, status: 503, body: { errors: [] }, times: 2 })
    await server.control('POST answer', { path, cut: true })
    const get = () =>
      server.call('GET economy_sectors').then(
        ({ status }) => status,
        () => 'cut',
      )
    expect([await get(), await get(), await get(), await get()]).toEqual([503, 503, 'cut', 200])
  })

  it('log requests without what they carried', async () => {
    await server.logIn('anna', { password: 'my-secret-password' })
    const log = await server.control('GET requests')
    // The wrong password makes this a 422. The newest request stands first in the log.
    expect(log[0]).toMatchObject({ method: 'POST', path: '/api/login', status: 422 })
    expect(JSON.stringify(log)).not.toContain('my-secret-password')
  })
})

describe('malformed requests', () => {
  const json = { 'Content-Type': 'application/json' }
  const getState = () => server.control('GET accounts')

  // The name of a megabyte makes a body of 1,000,025 bytes, just below the 1,048,576 allowed, so
  // the answer is 422 from the checks and not 413.
  it.each([
    ['no JSON', 'POST', '/api/guest_accounts?locale=en', '{"guest":', 422],
    ['a list for a record', 'POST', '/api/guest_accounts?locale=en', '[]', 422],
    ['no locale', 'DELETE', '/api/registered_accounts/destroy_unconfirmed?email=pending%40example.org', undefined, 422],
    [
      'a name of a megabyte',
      'POST',
      '/api/guest_accounts?locale=en',
      `{"guest":{"username":"${'x'.repeat(1e6)}"}}`,
      422,
    ],
    ['an unknown call', 'GET', '/api/accounts?locale=en', undefined, 404],
    ['a broken escape', 'GET', '/api/guest_accounts/%E0%A4%A?locale=en', undefined, 404],
  ])('%s', async (_, method, path, body, status) => {
    const before = await getState()
    const answer = await server.send(method, path, { headers: json, body })
    expect(answer.status).toBe(status)
    // Errors come as one object or as a list; wrapping and flattening reads the first message of
    // both.
    expect([answer.body.errors].flat()[0].message).toBeTruthy()
    expect(await getState()).toEqual(before)
  })

  it('a private call without, or with a made-up token', async () => {
    // The made-up token has the length of real ones, so its length alone gives no reason to refuse
    // it.
    for (const token of [undefined, 'x'.repeat(487)])
      expect((await server.call('GET devices', { token })).status).toBe(401)
  })

  it('a large body without files, or from nobody known, is not read; who needs a new captcha or sign-in hears that', async () => {
    const known = { rate: await server.solveCaptcha(), token: await server.getToken('anna') }
    const ask = async (call: string, sent: object) =>
      (await server.call(call, { ...sent, body: { text: 'x'.repeat(2 ** 21) } })).status
    // Sign-in and feedback take no files, so even a known caller gets 413. The next two may carry
    // files: there the lapsed captcha and the made-up token are reported instead. The last body, 2
    // MiB from a known caller, is read in full and then refused with 422.
    expect([
      await ask('POST login', known),
      await ask('POST feedbacks', known),
      await ask('POST companies', { rate: 'lapsed' }),
      await ask('POST v2/qmails/bulk_send', { token: 'made up' }),
      await ask('POST companies', known),
    ]).toEqual([413, 413, 404, 401, 422])
  })

  it('a message of 25 MB arrives', async () => {
    const token = await server.getToken('anna')
    // These 26,214,400 characters, with the JSON around them, stay below the 33,554,432 bytes
    // allowed.
    const file = 'x'.repeat(25 * 2 ** 20)
    const none = { ids: [], emails: [] }
    const attachments = [{ id: '1', name: 'scan.zip', file, inline: false, attachment: true }]
    const body = { email_text: '', to: none, cc: none, bcc: none, attachments }
    expect((await server.call('POST v2/qmails/bulk_send', { token, body })).status).toBe(200)
  })
})

it('what the app serves never answers for a call', async () => {
  // Answers whatever reaches it and returns true, as end gives back the response. Both /api and
  // /api/ must be answered without it.
  const page: RequestHandler = (_, response) => !!response.end('page')
  const whole = await startTestServer({ handlers: [page] })
  const get = async (path: string) => (await whole.send('GET', path)).body
  expect([await get('/'), (await get('/api')).errors, (await get('/api/')).errors]).toEqual([
    'page',
    expect.anything(),
    expect.anything(),
  ])
  await whole.stop()
})

it('accounts, sessions, picture and the demo password outlive a restart', async () => {
  const token = await server.getToken('anna')
  const read = async () => (await server.call('GET registered_accounts/me', { token })).body.data
  // Addresses in the record contain the server's port, which may differ after the restart.
  const withoutPort = (record: object) => JSON.stringify(record).replace(/127\.0\.0\.1:\d+/g, '')
  const before = await read()
  // Ben must stay deleted: the demo accounts are filled in once and not again at the next start.
  await server.control('POST delete-account', { account: 'ben' })
  await server.restart()
  expect(withoutPort(await read())).toBe(withoutPort(before))
  expect((await server.logIn('clara')).status).toBe(200)
  expect((await server.logIn('ben')).status).toBe(422)
  // Name and address stand side by side in an account's row.
  const stored = server.readDisk()
  // Finding clara proves that the search works, so that not finding ben means something.
  expect(['clara', 'ben'].map(name => stored.includes(`${name}${name}@example.org`))).toEqual([true, false])
})

it('settings and news are served under their raised versions', async () => {
  const path = '/settings/general_settings.json?v='
  const getSettings = async () => (await server.send('GET', `${path}1`)).body
  const shipped = await getSettings()
  // Only the number now in force may be cached. A request for version + 1 before it is raised must
  // not be, or a browser would keep the old settings under the new number.
  const isCached = async (version: number | string) =>
    (await fetch(`${server.url}${path}${version}`)).headers.get('cache-control') !== 'no-store'
  const { version } = shipped
  expect(await Promise.all([version, version + 1, crypto.randomUUID()].map(isCached))).toEqual([true, false, false])
  await server.control('POST versions', { news: 7, gsVersion: shipped.version + 1 })
  expect(await getSettings()).toEqual({ ...shipped, version: shipped.version + 1 })
  expect((await server.send('GET', '/news.json')).body).toEqual({ news: 7 })
  expect((await server.send('GET', '/int/7.html')).status).toBe(200)
  // The URL parser does not resolve escaped slashes, so the dots reach the server as part of the
  // name.
  expect((await server.send('GET', '/settings/..%2F..%2Fpackage.json')).status).toBe(404)
})
