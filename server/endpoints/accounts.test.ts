/*
 * Tests the account endpoints over HTTP against one server that is started once and shared by all
 * tests here. They run in order and build on each other: accounts that one test changes, declines
 * or deletes stay so for the next, and server.wait moves the clock for good. Codes are taken from
 * the newest mail, so each has to be read before another request sends one. Most helpers return
 * the whole answer, so that a test can look at a refusal as well as at a success.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { describeDevice, PASSWORD, startTestServer, type TestServer } from '../test-client'

const PNG = `data:image/png;base64,${Buffer.from('89504e470d0a1a0a00', 'hex').toString('base64')}`
/**
 * Eight bytes long, which is the size that the document test states for it.
 */
const PDF = `data:application/pdf;base64,${Buffer.from('%PDF-1.4').toString('base64')}`

/**
 * A form field as the app sends it, with the privacy flag as the string "true" or "false". Records
 * that come back carry a real boolean.
 */
const text = (value: string, isPrivate = false) => ({ value, private: String(isPrivate) })
const registrationDevice = {
  deviceType: randomUUID(),
  kind: 'Desktop',
  brand: '',
  model: '',
  platform: 'Web',
  os: 'linux',
  osVersion: '',
  browser: 'chrome',
  browserVersion: '140',
  osUsername: null,
}
const createForm = (username: string, fields: object = {}) => ({
  username: text(username),
  email: text(`${username}@clinic.example`, true),
  password: text('My-long-password'),
  name: text('Neu'),
  ...fields,
})

/**
 * Proof of a solved captcha that many calls send along. Tests that move the clock by a day solve a
 * new one before they register again.
 */
let server: TestServer
let rate: string
beforeAll(async () => {
  server = await startTestServer()
  rate = await server.solveCaptcha()
})
afterAll(() => server.stop())

/**
 * Null starts a new registration; the uuid of an earlier answer continues that one with a changed
 * form.
 */
const register = (form: object, uuid: string | null = null) =>
  server.call('POST private_users', {
    rate,
    body: { private_user: form, communication_with_consent: false, uuid, device: registrationDevice },
  })
const confirm = (email: string, code: string) =>
  server.call('POST registered_accounts/confirm', { body: { code, email, device: describeDevice() } })
/**
 * Without a token the profile is read as by a stranger. The status is lost here, so tests that
 * expect a refusal call the endpoint themselves.
 */
const getProfile = async (id: string, token?: string) =>
  (await server.call('GET registered_accounts/profile', { token, query: { quorl_id: id } })).body.data

describe('registration', () => {
  it('a mailed code makes the account, which is then signed in', async () => {
    const { uuid } = (await register(createForm('nora'))).body.data
    // The second form keeps the uuid and replaces the first, which is why the finished account is
    // called Neuer.
    expect((await register(createForm('nora', { name: text('Neuer') }), uuid)).body.data.uuid).toBe(uuid)
    const check = (query: object) =>
      server.call('GET validations/check_username_uniqueness', { rate, query: query as any })
    // A registration that waits for its code doesn't occupy its username yet. ANNA is refused
    // although the account is written anna, so case makes no difference.
    expect((await check({ username: 'NORA', uuid: '' })).body.data.unique).toBe(true)
    expect((await check({ username: 'ANNA', uuid: '' })).body.data.unique).toBe(false)

    const { data } = (await confirm('nora@clinic.example', await server.newestCode())).body
    expect(data.id).toMatch(/^\d{16}$/)
    const me = (await server.call('GET registered_accounts/me', { token: data.token })).body.data
    expect(me).toMatchObject({ type: 'private_user', attributes: { uuid, name: { value: 'Neuer', private: false } } })
    // Searched in the whole answer as text, so that the password can't hide in some nested field.
    expect(JSON.stringify(me)).not.toContain('My-long-password')
  })

  // Each row spoils one field of an otherwise valid form, and that field must be the only one in
  // the errors. As all are refused, the same username can serve for every row.
  it.each([
    ['email', { email: text('anna@example.org') }, 'forms.errors.email_taken'],
    ['email', { email: text('no address') }, 'forms.errors.invalid_email'],
    ['username', { username: text('Anna') }, 'forms.errors.username_taken'],
    ['password', { password: text('short') }, /characters/],
  ])('names what is wrong with %s', async (field, change, error) => {
    const { status, body } = await register({ ...createForm('otto'), ...change })
    expect([status, Object.keys(body.errors)]).toEqual([422, [field]])
    expect(body.errors[field][0].error).toMatch(error)
  })

  // The code is read before the clock moves on by 25 hours, one more than the day it may take.
  // Afterwards the same username and address can be registered again.
  it('is gone after a day', async () => {
    await register(createForm('late'))
    const code = await server.newestCode()
    server.wait(25 * 60 * 60_000)
    expect((await confirm('late@clinic.example', code)).status).toBe(410)
    rate = await server.solveCaptcha()
    expect((await register(createForm('late'))).status).toBe(200)
  })

  it('whoever was invited keeps the id that the inviter wrote to', async () => {
    const token = await server.getToken('anna')
    const [first_name, name, email] = ['Ines', 'Vited', 'ines@clinic.example']
    const au = { t: 'au', a: 'register', fn: first_name, ln: name, em: email }
    const body = { email, first_name, name, notes: '<b>Hi</b>', invite_schemas: { au } }
    // Both calls below send the same invitation. The second has to return the id of the first
    // instead of reserving another.
    const invite = async () => (await server.call('POST invites/new_quick_invite', { token, body })).body.data.id
    const id = await invite()
    expect(await invite()).toBe(id)
    // Read without a session: the invited person's name is shown, the address isn't.
    const seen = (await server.call('GET registered_accounts/profile', { query: { quorl_id: id } })).body.data
      .attributes
    expect([seen.name.value, seen.email.value]).toEqual([name, null])

    // The newest mail comes first. Its link carries the invitation in one parameter, which the
    // server resolves to the data sent plus the inviter's id.
    const { link } = (await server.control('GET mails'))[0]
    const params = new URL(link).searchParams.get('params')
    const resolved = await server.call('POST invites/get_invite_params', { body: { params } })
    expect(resolved.body.data.params).toEqual({ ...au, i: server.idOf('anna') })

    // An unfinished registration under the invited address must not change the id that further
    // invitations get. It is then left to expire.
    await register(createForm('ines'))
    expect(await invite()).toBe(id)
    server.wait(25 * 60 * 60_000)
    rate = await server.solveCaptcha()
    const { uuid } = (await register(createForm('ines'))).body.data
    const avatar = text(PNG)
    // The registration began with the invited address but is finished with another one. The
    // reserved id goes with the confirmed address, so this account must get a different id.
    await register(createForm('ines', { email: text('someone.else@clinic.example') }), uuid)
    const other = await confirm('someone.else@clinic.example', await server.newestCode())
    expect(other.body.data.id).not.toBe(id)

    // Now the invited address itself is confirmed, under a new username because ines is in use
    // since the step before. This account gets the reserved id and knows its inviter.
    await register(createForm('ines2', { email: text(email), avatar }))
    const { data } = (await confirm(email, await server.newestCode())).body
    expect(data.id).toBe(id)
    const { attributes } = (await server.call('GET registered_accounts/me', { token: data.token })).body.data
    // The picture was sent as a data URL and comes back as an address of the server.
    expect([attributes.inviter_id.value, attributes.avatar.value]).toEqual([
      server.idOf('anna'),
      expect.stringContaining('/avatars/'),
    ])
  })
})

// The tests in this group share the clinic's open requests. There are two once Berta has asked,
// one after she is accepted, and Emil's is declined in the test that follows.
describe('a company and its people', () => {
  const update = (path: string, token: string, body: object) => server.call(`PUT ${path}`, { token, rate, body })

  it('decides who belongs to it', async () => {
    const clinic = server.idOf('clinic')
    const body = {
      business_user: createForm('berta', { name: text('Berta'), company_id: text(clinic) }),
      communication_with_consent: true,
      uuid: null,
    }
    const { uuid } = (await server.call('POST business_users', { rate, body })).body.data
    // A right code proves only the address. There is no session in the answer, and logging in
    // fails too, until the company has accepted her.
    expect((await confirm('berta@clinic.example', await server.newestCode())).body.data).toBeUndefined()
    const logIn = () => server.logIn('berta', { password: 'My-long-password', rate })
    expect((await logIn()).status).toBe(422)

    const [admin, stranger] = [await server.getToken('dora.winter'), await server.getToken('anna')]
    // The search text narrows the list to Berta, so total is 1, while participation_requests still
    // counts both open requests.
    const query = { id: clinic, limit: '30', offset: '0', query: 'ber' }
    const list = async (token: string) => server.call('GET companies/company_users', { token, query })
    expect((await list(stranger)).status).toBe(403)
    const listed = (await list(admin)).body
    expect(listed).toMatchObject({ total: 1, participation_requests: 2, data: [{ status: 'unverified' }] })

    // The administrator sends the record back just as it was loaded, with verified added.
    // Accepting must leave all attributes as they were.
    const record = await getProfile(listed.data[0].quorl_id, admin)
    const accept = { business_user: record.attributes, communication_with_consent: true, uuid, verified: true }
    // Tried by the stranger first: once Berta is accepted, a wrongly permitted call would no
    // longer stand out.
    expect((await update(`business_users/${uuid}`, stranger, accept)).status).toBe(403)
    expect((await update(`business_users/${uuid}`, admin, accept)).status).toBe(200)
    expect((await getProfile(record.id, admin)).attributes).toEqual(record.attributes)
    expect((await list(admin)).body).toMatchObject({ participation_requests: 1, data: [{ status: 'verified' }] })

    const token = (await logIn()).body.data.token
    const { data } = (await server.call('GET registered_accounts/me', { token })).body
    expect(data.attributes.company_name.value).toBe('Lindenhof Clinic')
    // Anna is a person and no company, so a member can't name her as the new employer.
    const move = {
      business_user: { company_id: text(server.idOf('anna')) },
      communication_with_consent: true,
      uuid,
      verified: true,
    }
    expect((await update(`business_users/${uuid}`, token, move)).status).toBe(422)
  })

  it('a declined request ends the account; a member stays', async () => {
    const token = await server.getToken('clinic')
    const decline = async (username: string) => {
      // The path takes the uuid, which the company can read in the profiles of its people.
      const { uuid } = (await getProfile(server.idOf(username), token)).attributes
      return (await server.call(`PUT business_users/${uuid}/decline`, { token, body: { uuid } })).status
    }
    // Dora is a member already, so there is no request of hers to decline. The same call ends
    // Emil's account.
    expect(await decline('dora.winter')).toBe(422)
    expect(await decline('emil.brandt')).toBe(200)
    const gone = await server.call('GET registered_accounts/profile', {
      query: { quorl_id: server.idOf('emil.brandt') },
    })
    expect(gone.status).toBe(410)
    // Both ids are asked for, but only the deleted one may come back.
    const body = { quorl_ids: [server.idOf('emil.brandt'), server.idOf('dora.winter')] }
    expect((await server.call('POST registered_accounts/check_deleted_accounts', { body })).body.data).toEqual([
      server.idOf('emil.brandt'),
    ])
  })

  it('a deleted department hands its people over', async () => {
    const token = await server.getToken('clinic')
    const { uuid } = (await getProfile(server.idOf('radiology'), token)).attributes
    const count = await server.call(`GET departments/${uuid}/assigned_users_count`, { token })
    // The one person in this department is Dora, who is looked at again at the end.
    expect(count.body.data).toEqual({ business_users_count: 1, super_admins: 0 })
    const nullify = (id: string, deletion: object) =>
      server.call(`PUT registered_accounts/${id}/nullify`, { token, body: { deletion: { smooth: true, ...deletion } } })
    const radiology = server.idOf('radiology')
    // The refused attempts come first, since the last call really deletes the department. Anna
    // isn't the clinic's to delete, and a department can't hand its people to itself.
    expect((await nullify(server.idOf('anna'), {})).status).toBe(403)
    expect((await nullify(radiology, { action_on_delete: 'reassign', department_quorl_id: radiology })).status).toBe(
      422,
    )
    expect((await nullify(radiology, { action_on_delete: 'company_reassign' })).status).toBe(200)
    const { attributes } = await getProfile(server.idOf('dora.winter'), token)
    // Dora loses the department but stays with the clinic.
    expect([attributes.company_id.value, attributes.department_id.value]).toEqual([server.idOf('clinic'), null])
  })
})

describe('privacy', () => {
  // Saves as the token's owner, whose uuid it looks up first. The answer is returned unchecked,
  // because some tests expect it to be a refusal.
  const save = async (token: string, fields: object) => {
    const { uuid } = (await server.call('GET registered_accounts/me', { token })).body.data.attributes
    const body = { private_user: fields, communication_with_consent: false, uuid }
    return { uuid, answer: await server.call(`PUT private_users/${uuid}`, { token, rate, body }) }
  }
  // Returns just the first names, in the order of the results. Filters are added to the query and
  // may replace its defaults.
  const search = async (query: string, token?: string, filters: Record<string, string> = {}) => {
    const page = { limit: '30', offset: '0', place: 'dashboard_user', query, ...filters }
    return (await server.call('GET search', { token, query: page })).body.data.map((row: any) => row.first_name)
  }

  it('a private field is read and found only by its owner', async () => {
    const [anna, ben] = [await server.getToken('anna'), await server.getToken('ben')]
    await save(anna, { mobile_phone: text('4915112345678', true), keywords: text('heart , lungs,') })
    const read = async (token?: string) => (await getProfile(server.idOf('anna'), token)).attributes
    expect((await read(anna)).mobile_phone).toEqual({ value: '4915112345678', private: true })
    // Others learn that a number exists and is private, but not the number. The keywords come back
    // without the stray spaces and the empty last entry.
    const foreign = await read(ben)
    expect(foreign).toMatchObject({ mobile_phone: { value: null, private: true }, keywords: { value: 'heart,lungs' } })
    expect(foreign.email.value).toBeNull()
    // These must be missing altogether; null would still tell that the field exists.
    for (const name of ['uuid', 'username', 'attachments', 'term_id', 'two_factor_auth', 'informed_news_version'])
      expect(foreign).not.toHaveProperty(name)
    // Finding Anna by her number would give it away as surely as showing it.
    expect(await search('4915112345678', ben)).toEqual([])
    // A number can belong to one account only, even while it is private.
    expect((await save(ben, { mobile_phone: text('4915112345678') })).answer.body.errors).toHaveProperty('mobile_phone')
    // Both words must match, each as part of a different field: "lung" in the keywords and "lind"
    // in the name Lindner.
    expect(await search('lung lind', ben)).toEqual(['Anna'])
    expect(await search('', ben, { country: 'Germany', region: 'Berlin' })).toEqual(['Anna'])
    // Every plain JavaScript object inherits a property called constructor. The filter must treat
    // it as an unknown type and not trip over it.
    expect(await search('', ben, { account_type: 'constructor' })).toEqual([])
  })

  it('whoever hides is found only by the whole id, and shows only the name', async () => {
    const [clara, ben] = [await server.getToken('clara'), await server.getToken('ben')]
    await save(clara, { privacy: text('hidden') })
    // A username finds nobody, whereas Clara's complete id finds her although she hides.
    expect(await search('dora.winter', ben)).toEqual([])
    expect(await search(server.idOf('clara'), ben)).toEqual(['Clara'])
    const { attributes } = await getProfile(server.idOf('clara'), ben)
    expect([attributes.name.value, attributes.city.value]).toEqual(['Moreau', null])
  })

  it('nobody changes a foreign account', async () => {
    const [anna, ben] = [await server.getToken('anna'), await server.getToken('ben')]
    // Ben works with Anna's real uuid, so the refusal rests on who he is and not on an unknown
    // uuid.
    const { uuid } = await save(anna, {})
    const body = { private_user: { name: text('Hacked') }, communication_with_consent: false, uuid }
    expect((await server.call(`PUT private_users/${uuid}`, { token: ben, rate, body })).status).toBe(403)
    const change = { email: 'ben@evil.example', password: '' }
    const id = server.idOf('anna')
    // Anna is no member of a company that Ben would be, so he is turned away with 403 before any
    // password is compared.
    const answer = await server.call(`PUT registered_accounts/${id}/change_email`, { token: ben, rate, body: change })
    expect(answer.status).toBe(403)
    expect((await getProfile(id, anna)).attributes).toMatchObject({
      name: { value: 'Lindner' },
      email: { value: 'anna@example.org' },
    })
  })

  it('pictures need a session, documents their owner', async () => {
    const [anna, ben] = [await server.getToken('anna'), await server.getToken('ben')]
    const get = async (url: string, token?: string) =>
      (await fetch(url, { headers: token ? { 'Authentication-Token': token } : {} })).status
    // The picture that Anna has from the start. Without a session or with an unknown token it is
    // refused, while any signed-in person may load it.
    const old = (await getProfile(server.idOf('anna'), ben)).attributes.avatar.value
    expect([await get(old), await get(old, 'x'), await get(old, ben)]).toEqual([401, 401, 200])

    const documents = { value: [{ base64: PDF, name: 'licence.pdf', size: 8 }], private: 'true' }
    await save(anna, { avatar: text(PNG), attachments: documents })
    const read = async () => (await getProfile(server.idOf('anna'), anna)).attributes
    const { avatar, attachments } = await read()
    // A new picture makes the old address useless at once, and the new one works for others too.
    expect([await get(old, ben), await get(avatar.value, ben)]).toEqual([404, 200])
    const [document] = attachments.value
    expect(document.original_filename).toBe('licence.pdf')
    // A private document stays closed to Ben although he knows its address.
    expect([await get(document.file, ben), await get(document.file, anna)]).toEqual([403, 200])

    // Saved again as loaded: nothing doubles, nothing is lost.
    await save(anna, { avatar, attachments: { value: [{ id: document.id, base64: PDF, name: 'licence.pdf' }] } })
    expect(await read()).toMatchObject({ avatar, attachments: { value: [document] } })
    // An avatar without a value removes the picture, and _destroy removes the document with that
    // id.
    await save(anna, { avatar: { private: 'false' }, attachments: { value: [{ _destroy: true, id: document.id }] } })
    expect(await read()).toMatchObject({ avatar: { value: null }, attachments: { value: [] } })
  })

  it('a picture that is none is refused, with all that came along', async () => {
    const token = await server.getToken('ben')
    const before = await getProfile(server.idOf('ben'), token)
    // SVG is an image type but can carry scripts, so the server must not take it as a picture.
    const script = `data:image/svg+xml;base64,${Buffer.from('<svg onload="alert(1)"/>').toString('base64')}`
    // The new name is valid by itself. It must not be saved either, which the comparison with the
    // earlier profile shows.
    const { answer } = await save(token, { name: text('Changed'), avatar: text(script) })
    expect(answer.body.errors).toHaveProperty('avatar')
    expect(await getProfile(server.idOf('ben'), token)).toEqual(before)
  })
})

describe('guarded changes', () => {
  const changeEmail = (token: string, email: string, password: string) =>
    server.call('PUT registered_accounts/change_own_email', { token, rate, body: { email, password } })

  it('a new address counts once its code is entered', async () => {
    const token = await server.getToken('ben')
    const email = 'ben@new.example'
    const invitation = {
      email,
      first_name: '',
      name: '',
      notes: '',
      invite_schemas: { au: { t: 'au', a: 'register', fn: 'Ben', ln: 'Adler', em: email } },
    }
    const anna = await server.getToken('anna')
    const invite = async () =>
      (await server.call('POST invites/new_quick_invite', { token: anna, body: invitation })).body.data.id
    // Reserves an id for the very address that Ben is about to take, to see at the end what
    // becomes of it.
    const invited = await invite()
    // Sent with the right password, so that the taken address is the only reason for the refusal.
    expect((await changeEmail(token, 'anna@example.org', PASSWORD)).body.errors).toHaveProperty('email')
    expect((await changeEmail(token, email, PASSWORD)).status).toBe(200)
    const code = await server.newestCode()
    const confirmChange = (email: string, code: string) =>
      server.call('PUT registered_accounts/confirm_email_change', { token, rate, body: { email, code } })
    const read = async () => (await getProfile(server.idOf('ben'), token)).attributes
    // Until the code is entered the old address remains in force and the new one is merely shown
    // as waiting.
    expect(await read()).toMatchObject({ email: { value: 'ben@example.org' }, unconfirmed_email: { value: email } })
    // The right code with another address fails without being used up, as the next call shows. A
    // second confirmation fails because nothing is waiting any more.
    expect((await confirmChange('other@new.example', code)).status).toBe(422)
    expect((await confirmChange(email, code)).status).toBe(200)
    expect(await read()).toMatchObject({ email: { value: email }, unconfirmed_email: { value: null } })
    expect((await confirmChange(email, code)).status).toBe(422)

    const body = { quorl_ids: [invited] }
    const { data } = (await server.call('POST registered_accounts/check_deleted_accounts', { body })).body
    // The reserved id now counts as deleted, and a new invitation to that address leads to Ben's
    // own account.
    expect([data, await invite()]).toEqual([[invited], server.idOf('ben')])
  })

  it('wrong passwords lock them for five minutes, without ending the session', async () => {
    const token = await server.getToken('clara')
    const change = (current_password: string) =>
      server.call('PUT registered_accounts/change_password', { token, body: { current_password, password: PASSWORD } })
    // Sent one after the other. The first two are plain mistakes, the third sets the lock, and the
    // fourth is refused although its password is right.
    const answers = [await change('a'), await change('b'), await change('c'), await change(PASSWORD)]
    expect(answers.map(({ status, body }) => [status, body.errors.details])).toEqual([
      [422, undefined],
      [422, undefined],
      [422, 'locked'],
      [422, 'locked'],
    ])
    // Reading the own profile still works, so the session has survived, and the owner can see
    // since when the lock holds.
    const { attributes } = await getProfile(server.idOf('clara'), token)
    expect(Date.parse(attributes.locked_for_pass_email_change_at.value)).not.toBeNaN()
    // Exactly five minutes are enough, because the lock ends once that time has been reached. The
    // password is changed to itself, so that later tests can still sign in as Clara.
    server.wait(5 * 60_000)
    expect((await change(PASSWORD)).status).toBe(200)
  })

  it('two-factor authentication goes only with a code', async () => {
    const token = await server.getToken('ben')
    const set = (type: 'email' | null) => server.call('PUT registered_accounts/update_2fa', { token, body: { type } })
    const isOn = async () => (await getProfile(server.idOf('ben'), token)).attributes.two_factor_auth.value
    await set('email')
    // Asking to turn it off only mails a code, which is why it is still on in the next line.
    await set(null)
    expect(await isOn()).toBe(true)
    const body = { code: await server.newestCode() }
    expect((await server.call('PUT registered_accounts/confirm_disable_2fa', { token, body })).status).toBe(200)
    expect(await isOn()).toBe(false)
  })

  it('deleting the own account takes its password', async () => {
    const token = await server.getToken('twofactor').catch(() => null)
    // This account needs a second step, so its log-in gives no token. Undefined instead of null
    // shows that the call itself didn't fail.
    expect(token).toBeUndefined()
    const own = await server.getToken('clara')
    const nullify = (password: string) =>
      server.call(`PUT registered_accounts/${server.idOf('clara')}/nullify`, {
        token: own,
        body: { deletion: { smooth: true, password } },
      })
    // A single mistake stays below the limit and doesn't lock the account, so the right password
    // works straight after it.
    expect((await nullify('wrong')).status).toBe(422)
    expect((await nullify(PASSWORD)).status).toBe(200)
    // The old token is answered with 410, and a new log-in sounds as if the account had never
    // existed. No test may need Clara after this.
    expect((await server.call('GET registered_accounts/me', { token: own })).status).toBe(410)
    expect((await server.logIn('clara')).body.errors.details).toBe('wrong_credentials')
  })
})
