/*
 * Drives a running test server through its endpoints and follows a session from captcha and login
 * over locks, mailed codes, renewal and logout to the reset of a password and the stay of a guest.
 * One server serves the whole run, so accounts, mails, failure counts and elapsed time carry over
 * from test to test, and their order matters. Requests go through call and send, while control
 * reads or sets what a client cannot see, such as the answer to a captcha. Helpers that take the
 * newest code rely on no other code being mailed in between.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
// First: it makes the hashes of passwords quick.
import { describeDevice, PASSWORD, startTestServer, type TestServer } from '../test-client'
import { Captchas } from '../captchas'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

/**
 * Gives a code of six digits that surely differs from the right one: '123456' becomes '000000',
 * and '000000' becomes '000001'. A fixed wrong code could now and then be the right one.
 */
const not = (code: string) => (code === '000000' ? '000001' : '000000')

/**
 * Filled by beforeAll, so it is still undefined while the describe blocks are collected: use it
 * inside tests and helpers, not directly in a describe body.
 */
let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
// Handing back the result of stop lets the runner wait for it if it is a promise.
afterAll(() => server.stop())

describe('captcha', () => {
  // Creates a captcha and then asks for its answer without naming an id, so no other captcha may
  // be created between these two calls.
  const open = async () => {
    const { data } = (await server.call('POST anon_rl/create_captcha')).body
    const { answer } = await server.control('GET captcha')
    const confirm = (turn: number) => {
      // Adding 360 before the remainder keeps the answer between 0 and 359 for negative turns:
      // answer 0 with turn -5 gives 355, whereas -5 % 360 would stay -5.
      const body = { id: data.id, captcha_answer: (answer + turn + 360) % 360 }
      return server.call('POST anon_rl/confirm_captcha', { body })
    }
    return { picture: new URL(data.captcha_image_url).pathname, answer: answer as number, confirm }
  }

  it('a picture is turned by what it wants to hear, and good for one token', async () => {
    const { picture, confirm } = await open()
    expect((await server.send('GET', picture)).body).toContain('<svg')
    expect((await confirm(0)).body.data.token).toMatch(/^.{64}$/)
    // A right answer uses the captcha up: the same answer gets 410 the second time, and the
    // picture goes with it.
    expect((await confirm(0)).status).toBe(410)
    expect((await server.send('GET', picture)).status).toBe(404)
  })

  // The first wrong answer gets 400 and leaves one more try. The second gets 410 at once, and
  // after it even the right answer comes too late. Five degrees is the distance between
  // neighbouring positions, so the nearest miss counts as wrong, too.
  it.each([-5, 5, 90])('a picture is gone after two answers that are %d degrees off', async turn => {
    const { confirm } = await open()
    expect([(await confirm(turn)).status, (await confirm(turn)).status, (await confirm(0)).status]).toEqual([
      400, 410, 410,
    ])
  })

  it('the same answers again and again solve hardly any, since every position is as likely', () => {
    const captchas = new Captchas(Date.now)
    const positions = new Set<number | null>()
    // Notes the position right after create, while this captcha is the newest, then tries three
    // fixed answers. some() stops at the first hit.
    const isSolved = () => {
      const id = captchas.create()
      positions.add(captchas.newestAnswer)
      return [0, 30, 330].some(answer => captchas.solve(id, answer) === 'right')
    }
    // Two wrong answers use a captcha up, so 0 and 30 are the ones that can hit. That is 2 of 72
    // positions, or about 139 of 5000, and 250 leaves ample room for chance.
    expect(Array.from({ length: 5000 }, isSolved).filter(Boolean).length).toBeLessThan(250)
    // The positions are 0, 5, 10 and so on up to 355. With 5000 draws it is practically impossible
    // that one of the 72 is missing. The comparator is needed because sort() would otherwise order
    // numbers as text, with 10 before 5.
    expect([...positions].sort((a, b) => a! - b!)).toEqual(Array.from({ length: 72 }, (_, i) => i * 5))
  })

  it('its token ends by itself and on demand; only then is the answer 404', async () => {
    const rate = await server.solveCaptcha()
    // The 422 is about the credentials, so the token itself was accepted. The same token then gets
    // 404 after 61 minutes, although anna's login would otherwise be right.
    expect((await server.logIn('nobody', { rate })).status).toBe(422)
    server.wait(61 * MINUTE)
    expect((await server.logIn('anna', { rate })).status).toBe(404)
    const other = await server.solveCaptcha()
    await server.control('POST expire-rate-limits')
    expect((await server.logIn('anna', { rate: other })).status).toBe(404)
  })
})

describe('login', () => {
  // Has to be the first login of clara in this file: first_login is true once per account, as the
  // last expectation shows. Later tests may use her freely.
  it('opens a session once the captcha is solved', async () => {
    const device = describeDevice()
    const first = await server.logIn('clara', { device })
    expect(first.body.data).toMatchObject({
      id: server.idOf('clara'),
      should_remove_device: false,
      ask_sync_device: false,
      first_login: true,
    })
    expect(first.body.data.token).toHaveLength(487)
    const me = await server.call('GET registered_accounts/me', { token: first.body.data.token })
    expect(me.body.data.attributes.username.value).toBe('clara')
    expect((await server.logIn('clara')).body.data.first_login).toBe(false)
  })

  it('tells neither by words nor by a lock whether a name exists', async () => {
    for (const username of ['ben', 'nobody-at-all']) {
      // Six failures are answered as wrong credentials, and the seventh try meets the lock. Upper
      // case there shows that the count does not depend on how the name is spelled.
      for (let i = 0; i < 6; i++) {
        const { status, body } = await server.logIn(username, { password: 'wrong' })
        expect([status, body.errors.details]).toEqual([422, 'wrong_credentials'])
      }
      expect((await server.logIn(username.toUpperCase())).body.errors.details).toBe('locked')
    }
    // This is ben's code although the unknown name came last: the refused login of a locked
    // account mails a code, but a name without an account has no address to mail to.
    const code = await server.newestCode()
    const unlock = (username: string, code: string) =>
      server.call('POST registered_accounts/login_help', {
        body: { data: { attributes: { action: 'unlock', username, code } }, type: 'login-helps' },
      })
    expect((await unlock('nobody-at-all', code)).body).toEqual({ success: false })
    // One wrong code does not void the right one, which still opens the account in the next line.
    expect((await unlock('ben', not(code))).body).toEqual({ success: false })
    expect((await unlock('ben', code)).body).toEqual({ success: true })
    expect((await server.logIn('ben')).status).toBe(200)
  })

  it('keeps no name that somebody has typed: it may be their password', async () => {
    const typed = 'Swordfish-1984'
    await server.logIn(typed, { password: 'wrong' })
    const stored = server.readDisk().toLowerCase()
    // Finding anna's address proves that the disk was really read and holds readable text; without
    // it, the missing name would prove nothing. Both sides are in lower case, so a name stored in
    // another spelling would be found as well.
    expect(['anna@example.org', typed.toLowerCase()].map(text => stored.includes(text))).toEqual([true, false])
  })

  it('who uses up the unlock codes of another keeps that account locked for minutes only', async () => {
    const unlock = async (code: string) => {
      const attributes = { action: 'unlock', username: 'locked', code }
      const body = { data: { attributes }, type: 'login-helps' }
      return (await server.call('POST registered_accounts/login_help', { body })).body.success
    }
    // A login to a locked account is what mails the unlock code, so the test starts with one and
    // repeats it whenever it needs a fresh code.
    await server.logIn('locked')
    // The newest code is read anew in each round, because wrong tries can bring a new one and the
    // guess has to differ from whichever is valid.
    for (let i = 0; i < 25; i++) expect(await unlock(not(await server.newestCode()))).toBe(false)
    await server.logIn('locked')
    // After so many wrong tries even the newest code is refused. Ten minutes later a fresh one
    // works, unlike the codes for a forgotten password, which stay closed until the next day.
    expect(await unlock(await server.newestCode())).toBe(false)
    server.wait(10 * MINUTE)
    await server.logIn('locked')
    expect(await unlock(await server.newestCode())).toBe(true)
    expect((await server.logIn('locked')).status).toBe(200)
  })

  it('waits for the mailed code where two factors are asked for', async () => {
    const login = await server.logIn('twofactor')
    expect(login.body).toEqual({ data: { code_required: true } })
    const code = await server.newestCode()
    const rate = await server.solveCaptcha()
    const verify = (code: string, password = PASSWORD) =>
      server.call('POST verify_2fa', {
        rate,
        body: { username: 'twofactor', password, code, device: describeDevice() },
      })
    // The wrong password comes with the right code and must not spend it, nor may the wrong code
    // after it. The third call succeeds with that same code, and the fourth finds it used.
    expect((await verify(code, 'wrong')).status).toBe(422)
    expect((await verify(not(code))).status).toBe(422)
    expect((await verify(code)).body.data.id).toBe(server.idOf('twofactor'))
    expect((await verify(code)).status).toBe(422)
  })

  it('past the limit of codes the last one still opens, and then the count begins anew', async () => {
    const logIn = async () => (await server.logIn('twofactor')).body.data
    // Eight logins exceed the number of codes that are mailed, yet the answer stays the same as
    // long as the last code is valid.
    for (let i = 0; i < 8; i++) expect(await logIn()).toEqual({ code_required: true })
    const verify = async (code: string) => {
      const body = { username: 'twofactor', password: PASSWORD, code, device: describeDevice() }
      return (await server.call('POST verify_2fa', { rate: await server.solveCaptcha(), body })).status
    }
    const code = await server.newestCode()
    expect(await verify(code)).toBe(200)
    // Had the count not begun anew with the successful sign-in, this login would mail nothing and
    // the newest code would still be the old one.
    await logIn()
    expect(await server.newestCode()).not.toBe(code)
  })

  it('sends a pending account to its confirmation, which signs it in', async () => {
    // The refused login is what mails the code that the next step reads, so it cannot be left out.
    expect((await server.logIn('pending')).body.errors.details).toBe('pending')
    const confirm = (code: string) =>
      server.call('POST registered_accounts/confirm', { body: { code, username: 'pending', device: describeDevice() } })
    const confirmed = await confirm(await server.newestCode())
    expect(confirmed.body.data.token).toHaveLength(487)
    // Once confirmed, the account is no longer pending, and a further confirmation gets 410
    // whatever the code.
    expect((await confirm('123456')).status).toBe(410)
  })

  it('a full account signs in, but joins only after another device has left', async () => {
    const device = describeDevice()
    const { data } = (await server.logIn('devices', { device })).body
    // The session works although its device has no place in the list yet: its token is good enough
    // to read the list and remove another device.
    expect(data.should_remove_device).toBe(true)
    const { token } = data
    const create = () => server.call('POST devices', { token, body: { locale: 'en', device } })
    expect((await create()).status).toBe(422)
    const devices = (await server.call('GET devices', { token })).body.data
    const remove = (device_id: string) =>
      server.call('DELETE devices', { token, query: { from_device_id: device.device_id, device_id } })
    // A device of type 3 cannot be removed this way, so the list stays full. The device removed
    // next has no type or type 0, and its place is what lets create succeed.
    expect((await remove(devices.find((other: any) => other.device_type === 3).device_id)).status).toBe(422)
    expect((await remove(devices.find((other: any) => !other.device_type).device_id)).status).toBe(200)
    expect((await create()).status).toBe(200)
  })
})

describe('session token', () => {
  it('is refreshed when expired, and the old one opens nothing any more', async () => {
    const token = await server.getToken('anna')
    await server.control('POST expire-session', { account: 'anna' })
    const expired = await server.call('GET registered_accounts/me', { token })
    expect(expired).toMatchObject({ status: 401, body: { errors: { details: 'token_expired' } } })
    // Refreshes with the expired token each time, not with the renewed one. A repeat shortly
    // afterwards still succeeds, so a client that missed the first answer can ask again; six
    // minutes later it gets 401.
    const refresh = () => server.call('POST de/sessions/refresh_token', { body: { token } })
    const renewed = (await refresh()).body.data.token
    expect((await server.call('GET registered_accounts/me', { token: renewed })).status).toBe(200)
    expect((await refresh()).status).toBe(200)
    server.wait(6 * MINUTE)
    expect((await refresh()).status).toBe(401)
    // The refusal no longer says token_expired, since this token cannot be refreshed any more.
    expect((await server.call('GET registered_accounts/me', { token })).body.errors.details).toBeUndefined()
  })

  it('ends when somebody else changes the password, though both have signed in as the same device', async () => {
    const device = describeDevice()
    // Two sessions on one device: a change of password has to tell them apart by token, because
    // the device id is the same for both.
    const [own, foreign] = [await server.getToken('clara', device), await server.getToken('clara', device)]
    const change = async (current_password: string, password: string) =>
      (
        await server.call('PUT registered_accounts/change_password', {
          token: own,
          body: { current_password, password },
        })
      ).status
    // The elements are awaited from left to right, so the second change starts from the password
    // set by the first. It also puts the usual password back for the later tests that sign in as
    // clara.
    expect([await change(PASSWORD, 'Another-horse-1'), await change('Another-horse-1', PASSWORD)]).toEqual([200, 200])
    const read = async (token: string) => (await server.call('GET registered_accounts/me', { token })).status
    expect([await read(own), await read(foreign)]).toEqual([200, 401])
  })

  it('ends with the logout, though it was renewed a moment ago', async () => {
    const device = describeDevice()
    const token = await server.getToken('anna', device)
    const refresh = () => server.call('POST en/sessions/refresh_token', { body: { token } })
    const renewed = (await refresh()).body.data.token
    const other = await server.getToken('anna', device)
    const body = { quorl_id: server.idOf('anna'), device_id: device.device_id }
    expect((await server.call('POST registered_accounts/logout', { token: renewed, body })).status).toBe(200)
    // An old token can normally be refreshed again for some minutes after its renewal. The logout
    // ends that as well, though it was made with the renewed token.
    expect((await refresh()).status).toBe(401)
    // The second login on the same device is a session of its own and outlives the logout of the
    // first.
    expect((await server.call('GET devices', { token: other })).status).toBe(200)
  })

  it('ends with the logout, for good after a long absence, and with the account', async () => {
    const device = describeDevice()
    const token = await server.getToken('anna', device)
    const foreign = { quorl_id: server.idOf('ben'), device_id: device.device_id }
    // Naming another account gets 403 and leaves the session alone, so the same token can still
    // log out properly afterwards.
    expect((await server.call('POST registered_accounts/logout', { token, body: foreign })).status).toBe(403)
    const own = { ...foreign, quorl_id: server.idOf('anna') }
    expect((await server.call('POST registered_accounts/logout', { token, body: own })).status).toBe(200)
    expect((await server.call('GET devices', { token })).status).toBe(401)

    const old = await server.getToken('anna')
    server.wait(61 * DAY)
    // After 61 days without use not even a refresh brings the session back.
    expect((await server.call('POST en/sessions/refresh_token', { body: { token: old } })).status).toBe(401)

    const last = await server.getToken('new.terms')
    await server.control('POST delete-account', { account: 'new.terms' })
    // A deleted account answers 410, which sets it apart from a session that has merely ended with
    // 401.
    expect((await server.call('GET registered_accounts/me', { token: last })).status).toBe(410)
  })
})

describe('forgotten password', () => {
  const help = (attributes: object) =>
    server.call('POST registered_accounts/login_help', { body: { data: { attributes }, type: 'login-helps' } })
  // Each successful reset sets the same new password. Just the last test of this block gets that
  // far, so the earlier ones leave the accounts with their usual password.
  const reset = (email: string, code: string) =>
    help({ action: 'password_reset', email, code, password: 'A-new-password' })

  it('nobody is flooded with what anybody can ask for', async () => {
    const ask = () => help({ action: 'username_forgotten', email: 'anna@example.org' })
    // Counts by subject, since codes and other mails land in the same list.
    const countMails = async () =>
      (await server.control('GET mails')).filter(({ subject }: any) => subject === 'Your Quorl username').length
    const before = await countMails()
    // Eight requests are all answered with success, but five mails go out. The answer does not
    // reveal that the rest were dropped, and a day later the next mail is sent.
    for (let i = 0; i < 8; i++) expect((await ask()).body.success).toBe(true)
    expect((await countMails()) - before).toBe(5)
    server.wait(DAY)
    await ask()
    expect((await countMails()) - before).toBe(6)
  })

  it('the same answer for an address that nobody has', async () => {
    const known = await help({ action: 'password_forgotten', email: 'clara@example.org' })
    const before = (await server.control('GET mails')).length
    // Compares the whole response with that for a known address, not just its body. The number of
    // mails shows what differs behind it: nothing is sent.
    expect(await help({ action: 'password_forgotten', email: 'nobody@example.org' })).toEqual(known)
    expect((await server.control('GET mails')).length).toBe(before)
    expect((await reset('nobody@example.org', '123456')).body).toEqual({ success: false })
  })

  it('after five wrong codes a new one is on its way, and the old one is void', async () => {
    await help({ action: 'password_forgotten', email: 'clara@example.org' })
    const code = await server.newestCode()
    // The fifth wrong try mails a new code without a further request, and from then on the first
    // code fails although it was never used.
    for (let i = 0; i < 5; i++) expect((await reset('clara@example.org', not(code))).body).toEqual({ success: false })
    const newCode = await server.newestCode()
    expect(newCode).not.toBe(code)
    expect((await reset('clara@example.org', code)).body).toEqual({ success: false })
  })

  it('who goes on trying a code that has expired gets a new one, too', async () => {
    await help({ action: 'password_forgotten', email: 'clara@example.org' })
    const code = await server.newestCode()
    server.wait(61 * MINUTE)
    // The code is the right one but 61 minutes old. Each try counts as wrong, so the fifth brings
    // a replacement here as well.
    for (let i = 0; i < 5; i++) expect((await reset('clara@example.org', code)).body).toEqual({ success: false })
    expect(await server.newestCode()).not.toBe(code)
  })

  it('guessing ends after five codes a day, which keeps nobody from signing in', async () => {
    const email = 'anna@example.org'
    const countCodes = async () => (await server.control('GET mails')).filter(({ to }: any) => to === email).length
    const before = await countCodes()
    // Each round asks for a code and gets one wrong. Five mails go out and the other 35 rounds
    // bring none, so asking again does not buy more guesses.
    for (let i = 0; i < 40; i++) {
      await help({ action: 'password_forgotten', email })
      const code = await server.newestCode()
      expect((await reset(email, not(code))).body).toEqual({ success: false })
    }
    expect((await countCodes()) - before).toBe(5)
    // Even the right code is refused now. The login after it works because wrong codes do not
    // count as failed passwords and so do not lock the account.
    expect((await reset(email, await server.newestCode())).body).toEqual({ success: false })
    expect((await server.logIn('anna')).status).toBe(200)
    server.wait(DAY)
    await help({ action: 'password_forgotten', email })
    expect((await countCodes()) - before).toBe(6)
  })

  it('a code works once and not for ever; the new password ends the old sessions', async () => {
    const token = await server.getToken('clara')
    await help({ action: 'password_forgotten', email: 'clara@example.org' })
    // First a code that is too old, then a fresh one used twice: it works the first time only.
    server.wait(61 * MINUTE)
    expect((await reset('clara@example.org', await server.newestCode())).body).toEqual({ success: false })
    await help({ action: 'password_forgotten', email: 'clara@example.org' })
    const code = await server.newestCode()
    expect((await reset('clara@example.org', code)).body).toEqual({ success: true })
    expect((await reset('clara@example.org', code)).body).toEqual({ success: false })
    // The token is from before the reset and ends with it, as does the old password. Clara keeps
    // the new password from here on, so tests that need her usual one belong further up.
    expect((await server.call('GET devices', { token })).status).toBe(401)
    expect((await server.logIn('clara')).status).toBe(422)
    expect((await server.logIn('clara', { password: 'A-new-password' })).status).toBe(200)
  })
})

it('a guest gets the reserved name, a session for a day, and leaves nothing behind', async () => {
  const register = (username: string, uuid?: string) =>
    server.call('POST guest_accounts', { body: { guest: { username }, uuid } })
  const first = (await register('Max')).body.data.attributes
  // The name is taken regardless of case. The same guest may register again by sending the uuid
  // from the first answer, which keeps the uuid and brings a new picture.
  expect((await register('max')).status).toBe(422)
  const { uuid, image } = (await register('Max', first.uuid)).body.data.attributes
  expect(uuid).toBe(first.uuid)
  const { answer } = await server.control('GET captcha')
  const confirm = (answer: number, image_id = image.id) =>
    server.call('POST guest_accounts/confirm', { body: { uuid, device_id: 'd', username: 'Max', answer, image_id } })
  // The answer belongs to the second picture, so it fails with the id of the first. One wrong
  // answer to the right picture is forgiven, and the third call gets through.
  expect((await confirm(answer, first.image.id)).status).toBe(422)
  expect((await confirm((answer + 90) % 360)).status).toBe(422)
  const { id, attributes } = (await confirm(answer)).body.data
  expect(id).toMatch(/^\d{20}$/)
  // The expiration is in seconds, hence the division. A day has 86,400 of them, and 86,000 leaves
  // room for the time the test itself takes.
  expect(attributes.token_expiration).toBeGreaterThan(Date.now() / 1000 + 86_000)
  expect((await server.call(`GET guest_accounts/${id}`)).body.data.attributes.username).toBe('Max')

  const { token } = attributes
  expect((await server.call('GET devices', { token })).status).toBe(403)
  const forbidden = [
    server.call('POST registered_accounts/invite', { token, body: { to: 'somebody@clinic.example' } }),
    server.call('POST invites/create_invite_params', { token, body: { t: 'co', v: '1', a: '1', c: '1' } }),
    server.call('PUT registered_accounts/change_password', { token, body: { current_password: '', password: 'x' } }),
  ]
  // The requests are already under way together, which is fine because none depends on another: a
  // guest is refused each of them.
  for (const { status } of await Promise.all(forbidden)) expect(status).toBe(403)

  const mail = async (count: number) => {
    const [none, emails] = [{ ids: [], emails: [] }, Array.from({ length: count }, (_, i) => `${i}@x.example`)]
    const body = { email_text: 'Hello', to: { ids: [], emails }, cc: none, bcc: none, attachments: [] }
    return (await server.call('POST v2/qmails/bulk_send', { token, body })).status
  }
  // A guest's mail may have 10 recipients but not 11. Thirty mails with 10 each, 300 recipients,
  // go through; after them a single recipient is too many until an hour has passed.
  expect(await mail(11)).toBe(422)
  for (let i = 0; i < 30; i++) expect(await mail(10)).toBe(200)
  expect(await mail(1)).toBe(429)
  server.wait(60 * MINUTE)
  expect(await mail(1)).toBe(200)

  expect((await server.call('GET guest_accounts/logout', { token, query: { quorl_id: id } })).status).toBe(200)
  // Logging out deletes the guest: the id answers 410, and the name can be registered without the
  // old uuid.
  expect((await server.call(`GET guest_accounts/${id}`)).status).toBe(410)
  expect((await register('Max')).status).toBe(200)
})
