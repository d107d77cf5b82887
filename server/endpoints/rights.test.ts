/*
 * Tests, through calls to a test server, who may change, see, confirm or end an account: its
 * holder, a company, an administrator, an applicant or a stranger. Helpers at the top send the
 * forms for registering, confirming, saving and inviting; the tests chain them, then compare
 * statuses or read the account back. A server and a solved captcha are made before each test and
 * shared as `server` and `rate`, so the helpers work only while a test runs. Codes come from the
 * newest mail, so they have to be fetched before another call sends one.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { describeDevice, PASSWORD, startTestServer, type TestServer } from '../test-client'

/**
 * For accounts that a test registers itself. Those that the test server already has use PASSWORD.
 */
const OWN_PASSWORD = 'My-long-password'

let server: TestServer
/**
 * Goes with each rate-limited call. One test replaces it after it has moved the clock.
 */
let rate: string
beforeEach(async () => {
  server = await startTestServer()
  rate = await server.solveCaptcha()
})
// Returns what stop gives, so that vitest waits for it before the next server starts.
afterEach(() => server.stop())

/**
 * The shape of one profile field in a form.
 */
const text = (value: string) => ({ value })
/**
 * The registration's own description of a device, whose strict schema wants all ten fields, even
 * if empty. Confirming and signing in use describeDevice instead.
 */
const device = {
  ...{ deviceType: randomUUID(), kind: '', brand: '', model: '', platform: 'Web' },
  ...{ os: '', osVersion: '', browser: '', browserVersion: '', osUsername: null },
}
/**
 * `fields` come last and win: createForm('nora', { username: text('other') }) keeps nora's address
 * and changes only the username.
 */
const createForm = (name: string, fields: object = {}) => ({
  username: text(name),
  email: text(`${name}@clinic.example`),
  password: text(OWN_PASSWORD),
  name: text(name),
  ...fields,
})
/**
 * The rest of a registration's body. A test that sends a uuid has to write it after this spread,
 * or the null here replaces it.
 */
const registration = { communication_with_consent: false, uuid: null }

/**
 * Gives the uuid of the registration that now waits for its code. A refusal carries no data and
 * gives undefined, which the tests use as the sign of it.
 */
const registerPerson = async (name: string, fields: object = {}): Promise<string> => {
  const body = { private_user: createForm(name, fields), device, ...registration }
  return (await server.call('POST private_users', { rate, body })).body.data?.uuid
}
/**
 * Gives the whole answer, as a failure here may show in `success` and not in the status.
 */
const help = (attributes: object) =>
  server.call('POST registered_accounts/login_help', { body: { data: { attributes }, type: 'login-helps' } })
/**
 * With a token the company itself registers the member; without one a person asks to join. Unlike
 * registerPerson, this throws when the server refuses. The body has no device, which the strict
 * schema would reject.
 */
const registerStaff = async (name: string, companyId: string, token?: string): Promise<string> => {
  const body = { business_user: createForm(name, { company_id: text(companyId) }), ...registration }
  return (await server.call('POST business_users', { rate, token, body })).body.data.uuid
}
/**
 * Confirming also signs in: the data of the answer holds the id and a token.
 */
const confirm = (email: string, code: string) =>
  server.call('POST registered_accounts/confirm', { body: { code, email, device: describeDevice() } })

/** A company of somebody else's, as anybody can make one. */
async function foundCompany(name: string) {
  const body = { company: createForm(name), device, ...registration }
  await server.call('POST companies', { rate, body })
  // The newest code is the one that the registration above has just sent.
  const { id, token } = (await confirm(`${name}@clinic.example`, await server.newestCode())).body.data
  return { id: id as string, token: token as string }
}
/**
 * Reads the account of the token's holder. Its attributes hold the uuid that saving needs, which
 * is not the id that idOf gives.
 */
const getAccount = async (token: string) => (await server.call('GET registered_accounts/me', { token })).body.data
/**
 * Saves a member, either as that member or as the company, depending on the token. `verified` is
 * there because the schema demands it. Empty fields still matter: sent by the company, such a save
 * accepts an applicant. Consent is sent as false each time.
 */
const saveStaff = (token: string, uuid: string, fields: object) => {
  const body = { business_user: fields, communication_with_consent: false, uuid, verified: true }
  return server.call(`PUT business_users/${uuid}`, { token, rate, body })
}

/** Gives the id that the inviter writes to. */
async function inviteTo(email: string, token: string): Promise<string> {
  const au = { t: 'au', a: 'register', fn: 'Maria', ln: 'Roe', em: email }
  const body = { email, first_name: 'Maria', name: 'Roe', notes: '', invite_schemas: { au } }
  return (await server.call('POST invites/new_quick_invite', { token, body })).body.data.id
}

describe('a registration that waits for its code', () => {
  const email = 'nora@clinic.example'
  // `proof` is the uuid from the registration or the code from the mail; {} sends the address
  // alone.
  const drop = async (proof: { uuid?: string; code?: string }) =>
    (await server.call('DELETE registered_accounts/destroy_unconfirmed', { query: { email, ...proof } })).status

  it('is taken back by who began it, or who gets the mail, and by nobody else', async () => {
    const uuid = await registerPerson('nora')
    const code = await server.newestCode()
    // Keeps the wrong code wrong even if the real one happens to be 000000.
    const wrong = code === '000000' ? '000001' : '000000'
    for (const proof of [{}, { uuid: randomUUID() }, { code: wrong }]) expect(await drop(proof)).toBe(403)
    // A different password doesn't replace the registration; the first uuid still works in the
    // next line.
    expect(await registerPerson('nora', { password: text('Another-password') })).toBeUndefined()
    // The calls run in order. The first one removes the registration, and the second gets the same
    // 403 as a wrong proof.
    expect([await drop({ uuid }), await drop({ uuid })]).toEqual([200, 403])

    await registerPerson('nora')
    // The mailbox alone is enough: this time no uuid is sent.
    expect(await drop({ code: await server.newestCode() })).toBe(200)
  })

  it.each([
    ['with its address', { username: text('other') }],
    ['with its name', { email: text('other@clinic.example') }],
    ['with both', {}],
  ])('is begun anew %s by whoever knows the password, and by nobody else', async (_, fields) => {
    const phone = { mobile_phone: text('4915112345678') }
    const uuid = await registerPerson('nora', phone)
    const code = await server.newestCode()
    const foreign = { ...fields, ...phone, password: text('Another-password') }
    // The refused attempt sends no mail either, so the newest code is still that of the first
    // registration.
    expect([await registerPerson('nora', foreign), await server.newestCode()]).toEqual([undefined, code])

    const again = await registerPerson('nora', { ...fields, ...phone })
    // Beginning anew gives a new uuid, so a form with the old one can be told apart.
    expect([again, uuid]).toEqual([expect.any(String), expect.not.stringContaining(again)])
    // Whoever still has the old form changes nothing of the new one.
    const body = { private_user: createForm('nora', foreign), device, ...registration, uuid }
    expect((await server.call('POST private_users', { rate, body })).status).toBe(422)
    // Mails are listed newest first. The address is read from the mail because it differs between
    // the cases.
    const [{ to, code: next }] = await server.control('GET mails')
    expect((await confirm(to, next)).status).toBe(200)
    const username = 'username' in fields ? 'other' : 'nora'
    expect((await server.logIn(username, { password: OWN_PASSWORD, rate })).status).toBe(200)
    // Once the account is confirmed, even the right password begins nothing anew.
    expect(await registerPerson('nora', { ...fields, ...phone })).toBeUndefined()
  })

  it('is no place to guess its password', async () => {
    await registerPerson('nora')
    for (let round = 0; round < 6; round++) await registerPerson('nora', { password: text(`Guessed-${round}`) })
    // The right password comes after six wrong ones and is refused as well.
    expect(await registerPerson('nora')).toBeUndefined()
  })

  it('begun anew brings no new tries at the code of an address', async () => {
    const countMails = async () => (await server.control('GET mails')).filter(({ to }: any) => to === email).length
    // Dropping the registration each time must not reset the count, which belongs to the address:
    // eight rounds bring five mails.
    for (let round = 0; round < 8; round++) {
      const uuid = await registerPerson('nora')
      // A refused round gives no uuid and leaves nothing to drop.
      if (uuid) await drop({ uuid })
    }
    expect(await countMails()).toBe(5)
    // 25 hours, or 90,000,000 ms, after which the address may be used again. The captcha is solved
    // anew because the clock has moved.
    server.wait(25 * 60 * 60_000)
    rate = await server.solveCaptcha()
    expect(await registerPerson('nora')).toBeTruthy()
  })

  it('keeps nothing of the form that was sent before', async () => {
    const admins = [{ value: server.idOf('anna') }]
    // The eight bytes of a PDF's start are enough to count as a document.
    const document = `data:application/pdf;base64,${Buffer.from('%PDF-1.4').toString('base64')}`
    const attachments = { value: [1, 2].map(number => ({ base64: document, name: `${number}.pdf` })) }
    const send = async (uuid: string | null) => {
      const company = createForm('praxis', { admins, attachments, city: text('Kiel') })
      const body = { company, device, ...registration, uuid }
      return (await server.call('POST companies', { rate, body })).body.data?.uuid
    }
    const uuid = await send(null)
    // Sent again with its uuid, the form stays the same registration.
    expect(await send(uuid)).toBe(uuid)

    // The same uuid now comes with a person instead of a company, so everything that only the
    // company's form had must be gone.
    const body = { private_user: createForm('praxis', { inviter_id: text('nobody') }), device, ...registration, uuid }
    expect((await server.call('POST private_users', { rate, body })).status).toBe(200)
    const { id, token } = (await confirm('praxis@clinic.example', await server.newestCode())).body.data
    const { attributes } = await getAccount(token)
    expect([attributes.city.value, attributes.attachments.value, attributes.admins.value]).toEqual([null, [], []])
    // 'nobody' is no account, so no inviter is kept.
    expect(attributes.inviter_id.value).toBeNull()
    // The first form named anna as administrator. If that had survived, she could delete the
    // account of the person.
    const attack = { token: await server.getToken('anna'), body: { deletion: { smooth: true } } }
    expect((await server.call(`PUT registered_accounts/${id}/nullify`, attack)).status).toBe(403)
  })

  it('is not confirmed by the company that made it', async () => {
    const company = await foundCompany('fake')
    const uuid = await registerStaff('victim', company.id, company.token)
    // The company made this registration with its own token, yet it can neither accept nor decline
    // it while the code hasn't been entered.
    expect((await saveStaff(company.token, uuid, { name: text('Mine') })).status).toBe(422)
    const decline = { token: company.token, body: { uuid } }
    expect((await server.call(`PUT business_users/${uuid}/decline`, decline)).status).toBe(422)
    // The password is right, so the answer tells the state of the account: it still waits.
    const logIn = await server.logIn('victim', { password: OWN_PASSWORD, rate })
    expect(logIn.body.errors.details).toBe('pending')
  })
})

describe('a company', () => {
  // `password` is that of the caller, not of the member whose address changes.
  const changeEmail = (token: string, id: string, password: string) => {
    const body = { email: 'new@clinic.example', password }
    return server.call(`PUT registered_accounts/${id}/change_email`, { token, rate, body })
  }
  // What `deletion` holds is added to `smooth`, for example a password or the department that
  // takes over.
  const nullify = (token: string, id: string, deletion: object = {}) =>
    server.call(`PUT registered_accounts/${id}/nullify`, { token, body: { deletion: { smooth: true, ...deletion } } })

  it("changes a member's address only with the own password, and no other administrator does", async () => {
    const token = await server.getToken('clinic')
    const member = server.idOf('radiology')
    // The schema lets an empty password through, so both refusals come from the check of the
    // password itself.
    for (const password of ['', 'wrong']) expect((await changeEmail(token, member, password)).status).toBe(422)
    expect((await changeEmail(token, member, PASSWORD)).status).toBe(200)
    // Her password is right. The 403 is about who she is: an administrator, not the company's own
    // account.
    expect((await changeEmail(await server.getToken('dora.winter'), member, PASSWORD)).status).toBe(403)
  })

  it("gives a member the address of somebody else, who isn't found there and can still take it", async () => {
    const [clinic, anna] = [await server.getToken('clinic'), await server.getToken('anna')]
    const email = 'maria.roe@patients.example'
    const invite = () => inviteTo(email, anna)
    const member = server.idOf('radiology')
    // Inviting an address without an account reserves an id for it.
    const reserved = await invite()
    const path = `PUT registered_accounts/${member}/change_email`
    expect((await server.call(path, { token: clinic, rate, body: { email, password: PASSWORD } })).status).toBe(200)
    // The member now has this address, but an invite still leads to the reserved id, so what is
    // meant for maria.roe doesn't reach the member.
    expect(await invite()).toBe(reserved)

    const form = { username: text('maria.roe'), email: text(email), password: text(OWN_PASSWORD), name: text('Roe') }
    const body = { private_user: form, device, ...registration }
    expect((await server.call('POST private_users', { rate, body })).status).toBe(200)
    const code = { code: await server.newestCode(), email, device: describeDevice() }
    // Whoever registers with the address gets the id that others have already written to.
    expect((await server.call('POST registered_accounts/confirm', { body: code })).body.data.id).toBe(reserved)
  })

  it('a member is found by a new address once they have entered a code from there', async () => {
    const [clinic, anna] = [await server.getToken('clinic'), await server.getToken('anna')]
    const email = 'x-ray@clinic.example'
    const member = server.idOf('radiology')
    const path = `PUT registered_accounts/${member}/change_email`
    await server.call(path, { token: clinic, rate, body: { email, password: PASSWORD } })
    // The code goes to the new address, so entering it proves that the member reads that mailbox.
    await help({ action: 'password_forgotten', email })
    const code = await server.newestCode()
    expect((await help({ action: 'password_reset', email, code, password: PASSWORD })).body.success).toBe(true)
    // In the test before, the invite led to a reserved id; after the code it leads to the member.
    expect(await inviteTo(email, anna)).toBe(member)
  })

  it('a member gets a new password at a new address, also while somebody has begun to register with it', async () => {
    const email = 'shared@clinic.example'
    const path = `PUT registered_accounts/${server.idOf('radiology')}/change_email`
    await server.call(path, { token: await server.getToken('clinic'), rate, body: { email, password: PASSWORD } })
    // Two things now hang on one address: the member's account and a registration that waits.
    await registerPerson('beginner', { email: text(email) })
    const registrationCode = await server.newestCode()
    await help({ action: 'password_forgotten', email })
    const code = await server.newestCode()
    expect(code).not.toBe(registrationCode)
    expect((await help({ action: 'password_reset', email, code, password: PASSWORD })).body.success).toBe(true)
    // The reset must leave the other registration waiting, so its own code can still be asked for.
    await help({ action: 'reset_confirmation_code', email })
    expect((await server.control('GET mails'))[0]).toMatchObject({ to: email, subject: 'Confirm your Quorl account' })
  })

  it('gives no two members one address: a new password would be the other one’s', async () => {
    const token = await server.getToken('clinic')
    const give = async (name: string) => (await changeEmail(token, server.idOf(name), PASSWORD)).status
    // The order counts: radiology takes the address first, and dora.winter is then refused.
    expect([await give('radiology'), await give('dora.winter')]).toEqual([200, 422])
  })

  it('hands nobody over to another company', async () => {
    const company = await foundCompany('other')
    const token = await server.getToken('dora.winter')
    const { attributes } = await getAccount(token)
    // The department is emptied along with the move, so the refusal concerns the company alone. In
    // a later test dora.winter makes the same move herself and may.
    const moved = await saveStaff(await server.getToken('clinic'), attributes.uuid, {
      company_id: text(company.id),
      department_id: text(''),
    })
    expect(moved.status).toBe(403)
    expect((await getAccount(token)).attributes.company_id.value).toBe(server.idOf('clinic'))
  })

  it('lends its name to nobody whom it has not accepted', async () => {
    const company = await foundCompany('other')
    // Fraud first becomes a regular member of a company that was founded for it, which allows
    // signing in.
    const uuid = await registerStaff('fraud', company.id)
    await confirm('fraud@clinic.example', await server.newestCode())
    await saveStaff(company.token, uuid, {})
    const { token, id } = (await server.logIn('fraud', { password: OWN_PASSWORD, rate })).body.data
    const clinic = server.idOf('clinic')
    // Naming another company is accepted, but only as a wish to join it.
    expect((await saveStaff(token, uuid, { company_id: text(clinic) })).status).toBe(200)

    // Gives the company's name in the search row, then its id and name in the profile. The first
    // is undefined if the search finds no such person, and null if the row names no company.
    const look = async (username: string, words: string) => {
      const reader = await server.getToken(username)
      const query = { query: words, place: 'dashboard_user', limit: '30', offset: '0' }
      const found = (await server.call('GET search', { token: reader, query })).body.data as any[]
      const profile = await server.call('GET registered_accounts/profile', { token: reader, query: { quorl_id: id } })
      const { company_id, company_name } = profile.body.data.attributes
      return [found.find(row => row.quorl_id === id)?.company_name, company_id.value, company_name.value]
    }
    expect(await look('anna', 'fraud')).toEqual([null, null, null])
    // Searching for the company's name doesn't bring up the applicant.
    expect(await look('anna', 'lindenhof')).toEqual([undefined, null, null])
    // The company itself has to see who asks to join.
    expect(await look('clinic', 'lindenhof')).toEqual(['Lindenhof Clinic', clinic, 'Lindenhof Clinic'])
  })

  it('leaves the people of a department to another department only', async () => {
    const token = await server.getToken('clinic')
    // dora.winter is a person, so her id is well-formed but names no department.
    const deletion = { action_on_delete: 'reassign', department_quorl_id: server.idOf('dora.winter') }
    expect((await nullify(token, server.idOf('radiology'), deletion)).status).toBe(422)
    const dora = await getAccount(await server.getToken('dora.winter'))
    // The refused deletion has changed nothing: she is still in the department.
    expect(dora.attributes.department_id.value).toBe(server.idOf('radiology'))
  })

  it('is out of reach for whoever no longer administers it', async () => {
    const [clinic, dora] = [await server.getToken('clinic'), await server.getToken('dora.winter')]
    const { id, attributes } = await getAccount(clinic)
    const save = (token: string, fields: object) => {
      const body = { company: fields, communication_with_consent: false, uuid: attributes.uuid }
      return server.call(`PUT companies/${attributes.uuid}`, { token, rate, body })
    }
    // She may save at first, so the refusals below are due to her removal.
    expect((await save(dora, { city: text('Kiel') })).status).toBe(200)
    // `_destroy` takes the named administrator off the list.
    const former = { value: server.idOf('dora.winter'), _destroy: true }
    expect((await save(clinic, { admins: [former] })).status).toBe(200)

    const query = { id, limit: '30', offset: '0', query: '' }
    const emil = (await server.call('GET companies/company_users', { token: clinic, query })).body.data
    // Saving goes by uuid, so the profile is read to get it for the unverified person that the
    // list shows.
    const staff = (await server.call('GET registered_accounts/profile', {
      token: clinic,
      query: { quorl_id: emil.find((row: any) => row.status === 'unverified').quorl_id },
    })) as any
    // Making herself administrator again, accepting an applicant, deleting the company or its
    // department, and reading its people or their number. The right password is sent with the
    // company's deletion, so it can't be the reason for the refusal.
    const answers = [
      await save(dora, { admins: [{ value: former.value }] }),
      await saveStaff(dora, staff.body.data.attributes.uuid, {}),
      await nullify(dora, id, { password: PASSWORD }),
      await nullify(dora, server.idOf('radiology')),
      await server.call('GET companies/company_users', { token: dora, query }),
      await server.call('GET companies/assigned_accounts_count', { token: dora, query: { id } }),
    ]
    // Compares all statuses at once, so a failure shows which of the calls got through.
    expect(answers.map(({ status }) => status)).toEqual(answers.map(() => 403))
  })

  it('is deleted by an administrator only with the password', async () => {
    const token = await server.getToken('dora.winter')
    const clinic = server.idOf('clinic')
    // 422 and not 403: she is entitled to it, only the password is lacking.
    for (const deletion of [{}, { password: '' }]) expect((await nullify(token, clinic, deletion)).status).toBe(422)
    expect((await nullify(token, clinic, { password: PASSWORD })).status).toBe(200)
  })

  it('that ends leaves their accounts to its people, accepted or not, and writes to everybody', async () => {
    const token = await server.getToken('clinic')
    // This person hasn't entered the code when the company ends.
    await registerStaff('late', server.idOf('clinic'))
    // Newest first: the mail to 'late', then all that were there earlier.
    const [registered, ...before] = await server.control('GET mails')
    expect((await nullify(token, server.idOf('clinic'), { password: PASSWORD })).status).toBe(200)
    // New mails stand in front, so the known ones are cut off at the end. With two in `before` and
    // three new ones there are six mails, and slice(0, -3) keeps the three new ones.
    const mails = ((await server.control('GET mails')) as { to: string; subject: string }[]).slice(
      0,
      -1 - before.length,
    )
    // Sorted, so that the order of sending doesn't matter. The department is deleted with the
    // company, while people only lose their company.
    expect(mails.map(({ to, subject }) => `${to}: ${subject}`).sort()).toEqual([
      'dora@example.org: Lindenhof Clinic has left Quorl',
      'emil@example.org: Lindenhof Clinic has left Quorl',
      'radiology@example.org: Your Quorl account was deleted',
    ])
    const logIn = async (username: string) => (await server.logIn(username, { rate })).status
    // emil.brandt had not been accepted yet and can sign in all the same. The department is gone.
    expect([await logIn('dora.winter'), await logIn('emil.brandt'), await logIn('radiology')]).toEqual([200, 200, 422])
    // The code was sent before the company ended and has to stay good.
    expect((await confirm('late@clinic.example', registered.code)).body.data.token).toEqual(expect.any(String))
  })

  it('has no power over the account of somebody who only asks to join', async () => {
    const company = await foundCompany('other')
    const token = await server.getToken('dora.winter')
    const { id, attributes } = await getAccount(token)
    const move = { company_id: text(company.id), department_id: text('') }
    expect((await saveStaff(token, attributes.uuid, move)).status).toBe(200)
    // The company's password is right, so the 403 is about whose account it is.
    expect((await changeEmail(company.token, id, OWN_PASSWORD)).status).toBe(403)
    expect((await nullify(company.token, id)).status).toBe(403)

    // The company may accept her, but the username it sends along isn't taken over, as the sign-in
    // with her old one shows.
    expect((await saveStaff(company.token, attributes.uuid, { username: text('mine') })).status).toBe(200)
    expect((await server.logIn('dora.winter', { rate })).status).toBe(200)
  })

  it('opens a department to whom it has put there, not to whoever names it', async () => {
    const clinic = await server.getToken('clinic')
    // Registers somebody, confirms the address, lets the clinic accept them with the given fields,
    // and signs them in.
    const join = async (name: string, fields: object) => {
      const uuid = await registerStaff(name, server.idOf('clinic'))
      await confirm(`${name}@clinic.example`, await server.newestCode())
      expect((await saveStaff(clinic, uuid, fields)).status).toBe(200)
      const { token, id } = (await server.logIn(name, { password: OWN_PASSWORD, rate })).body.data
      return { uuid, token, id }
    }
    const radiology = { department_id: text(server.idOf('radiology')) }
    // Only the members of the same department may see this city.
    const member = await join('member', { ...radiology, privacy: text('department_members'), city: text('Kiel') })
    const spy = await join('spy', {})
    const read = async (token: string, id: string) =>
      (await server.call('GET registered_accounts/profile', { token, query: { quorl_id: id } })).body.data.attributes
    // Looks both ways: the city of the member as the spy sees it, and the department of the spy as
    // the member sees it.
    const look = async () => [
      (await read(spy.token, member.id)).city.value,
      (await read(member.token, spy.id)).department_id.value,
    ]
    const closed = [null, null]
    expect(await look()).toEqual(closed)
    // The spy may name the department and sees it in their own profile, but that opens nothing.
    expect((await saveStaff(spy.token, spy.uuid, radiology)).status).toBe(200)
    expect((await read(spy.token, spy.id)).department_id.value).toBe(server.idOf('radiology'))
    expect(await look()).toEqual(closed)
    // Saved by somebody whose form still has the old one.
    await saveStaff(clinic, spy.uuid, { city: text('Kiel') })
    expect(await look()).toEqual(closed)
    // The same fields, now sent by the clinic, put the spy into the department, and both views
    // open.
    await saveStaff(clinic, spy.uuid, radiology)
    expect(await look()).toEqual(['Kiel', server.idOf('radiology')])
  })

  it('and its department are not named beside people who hide', async () => {
    const [dora, anna] = [await server.getToken('dora.winter'), await server.getToken('anna')]
    const { id, attributes } = await getAccount(dora)
    const read = async () => {
      const profile = await server.call('GET registered_accounts/profile', { token: anna, query: { quorl_id: id } })
      const { company_id, company_name, department_id } = profile.body.data.attributes
      // The search word is her id, which finds exactly her row even when she hides.
      const query = { limit: '30', offset: '0', place: 'dashboard_user', query: id }
      const [row] = (await server.call('GET search', { token: anna, query })).body.data
      return [company_id.value, company_name.value, department_id.value, row.company_name]
    }
    const company = 'Lindenhof Clinic'
    expect(await read()).toEqual([server.idOf('clinic'), company, server.idOf('radiology'), company])
    expect((await saveStaff(dora, attributes.uuid, { privacy: text('hidden') })).status).toBe(200)
    // The row is still found, or reading its company_name would throw. Only the company and the
    // department are left out.
    expect(await read()).toEqual([null, null, null, null])
  })

  it('leaves to its people who may write to them', async () => {
    const dora = await server.getToken('dora.winter')
    const { attributes } = await getAccount(dora)
    const body = { account: { communication_with_consent: true } }
    expect((await server.call('PUT registered_accounts/update_field', { token: dora, body })).status).toBe(200)
    // saveStaff sends consent as false. Coming from the company, this must not overwrite what she
    // chose.
    expect((await saveStaff(await server.getToken('clinic'), attributes.uuid, {})).status).toBe(200)
    expect((await getAccount(dora)).attributes.communication_with_consent.value).toBe(true)
    // The same body from herself does count.
    expect((await saveStaff(dora, attributes.uuid, {})).status).toBe(200)
    expect((await getAccount(dora)).attributes.communication_with_consent.value).toBe(false)
  })

  it('shows what is for its people to nobody who only asks to join', async () => {
    const radiology = await server.getToken('radiology')
    const { id, attributes } = await getAccount(radiology)
    // The department now shows its details only to members of its company.
    const body = { department: { privacy: text('company_members') }, communication_with_consent: false, verified: true }
    const hidden = { token: radiology, rate, body: { ...body, uuid: attributes.uuid } }
    expect((await server.call(`PUT departments/${attributes.uuid}`, hidden)).status).toBe(200)

    const company = await foundCompany('other')
    const uuid = await registerStaff('spy', company.id)
    await confirm('spy@clinic.example', await server.newestCode())
    // The spy is accepted by another company, so being somebody's member is not enough to see
    // them.
    expect((await saveStaff(company.token, uuid, {})).status).toBe(200)
    const spy = (await server.logIn('spy', { password: OWN_PASSWORD, rate })).body.data.token
    expect((await saveStaff(spy, uuid, { company_id: text(server.idOf('clinic')) })).status).toBe(200)

    const readCity = async (token: string) =>
      (await server.call('GET registered_accounts/profile', { token, query: { quorl_id: id } })).body.data.attributes
        .city.value
    // Both readers name the same company. Only the one it has accepted sees the city.
    expect([await readCity(await server.getToken('dora.winter')), await readCity(spy)]).toEqual(['Hamburg', null])
  })
})

describe('an address that was changed', () => {
  const email = 'new@clinic.example'

  // Each case has one function that draws a code at the old address and one that tries it after
  // the change.
  it.each([
    [
      'a new password',
      () => help({ action: 'password_forgotten', email: 'radiology@example.org' }),
      (code: string) => help({ action: 'password_reset', email, code, password: OWN_PASSWORD }),
    ],
    [
      'a sign-in',
      (token: string) =>
        server
          .call('PUT registered_accounts/update_2fa', { token, body: { type: 'email' } })
          .then(() => server.logIn('radiology', { rate })),
      (code: string) => {
        // The password is still right, so only the code can make this sign-in fail.
        const body = { username: 'radiology', password: PASSWORD, code, device: describeDevice() }
        return server.call('POST verify_2fa', { rate, body })
      },
    ],
    [
      'one factor less',
      (token: string) => server.call('PUT registered_accounts/update_2fa', { token, body: { type: null } }),
      (code: string, token: string) =>
        server.call('PUT registered_accounts/confirm_disable_2fa', { token, body: { code } }),
    ],
  ])('leaves no code for %s in the old mailbox', async (_, ask, use) => {
    const token = await server.getToken('radiology')
    await ask(token)
    // Read before the change, and the recipient shows that the code did go to the old address.
    const [{ to, code }] = await server.control('GET mails')
    expect([to, code]).toEqual(['radiology@example.org', expect.any(String)])
    const change = { token: await server.getToken('clinic'), rate, body: { email, password: PASSWORD } }
    expect((await server.call(`PUT registered_accounts/${server.idOf('radiology')}/change_email`, change)).status).toBe(
      200,
    )
    const { status, body } = await use(code, token)
    // Two of the calls refuse by status, while the login help may report the failure in `success`.
    expect(status === 422 || body.success === false).toBe(true)
  })
})

describe('what an account holds', () => {
  // Fills the start into a buffer of zeros: 'MZ..' gives these four characters and four zero
  // bytes. The data URL says PDF in each case, so only the content can give a program away.
  const createDocument = (start: string, size = 8) =>
    `data:application/pdf;base64,${Buffer.alloc(size).fill(start, 0, start.length).toString('base64')}`
  const PDF = createDocument('%PDF-1.4')
  // Reads the account first, since saving needs its uuid, and returns the token so that a test can
  // read the account again.
  const save = async (fields: object) => {
    const token = await server.getToken('clinic')
    const { uuid } = (await getAccount(token)).attributes
    const body = { company: fields, communication_with_consent: false, uuid }
    return { token, ...(await server.call(`PUT companies/${uuid}`, { token, rate, body })) }
  }
  const documents = (...contents: string[]) => ({
    attachments: { value: contents.map(base64 => ({ base64, name: 'a.pdf' })) },
  })

  // The fields are made by functions because this table is built before any server runs, when idOf
  // couldn't be called. Sixteen ones have the form of an id but name no account.
  it.each([
    ['a fourth document', () => documents(PDF, PDF, PDF, PDF)],
    ['a program', () => documents(createDocument('MZ..'))],
    ['more than 10 MB', () => documents(createDocument('%PDF', 11 * 1024 * 1024))],
    ['a company as administrator', () => ({ admins: [{ value: server.idOf('radiology') }] })],
    ['nobody as administrator', () => ({ admins: [{ value: '1'.repeat(16) }] })],
    [
      'a picture as large as a book',
      () => ({ avatar: text(`data:image/png;base64,iVBORw0KGgo${'A'.repeat(2 ** 20)}`) }),
    ],
    ['a name without an end', () => ({ name: text('x'.repeat(3000)) })],
  ])('is never %s', async (_, createFields) => {
    const { status, token } = await save(createFields())
    expect(status).toBe(422)
    const { attributes } = await getAccount(token)
    // Nothing of a refused form is kept: no document, and the one administrator who was there at
    // the start.
    expect([attributes.attachments.value, attributes.admins.value.length]).toEqual([[], 1])
  })

  it('is never more than six administrators, named one after the other', async () => {
    const people = ['anna', 'ben', 'clara', 'twofactor', 'devices'].map(server.idOf)
    // Five people join the one administrator already there, which makes six.
    expect((await save({ admins: people.map(value => ({ value })) })).status).toBe(200)
    const next = { value: server.idOf('new.terms') }
    expect((await save({ admins: [next] })).status).toBe(422)
    // The list names changes, not the whole: one leaves and one joins in the same call, so it
    // stays at six. Without the removal, the line before is refused.
    expect((await save({ admins: [{ value: server.idOf('ben'), _destroy: true }, next] })).status).toBe(200)
  })

  it('is the address of the company for who takes it over, also when that moves', async () => {
    const [clinic, dora] = [await server.getToken('clinic'), await server.getToken('dora.winter')]
    const { id, attributes } = await getAccount(dora)
    // Her own city and street are sent as well, but the company's address takes their place.
    const use = { used_company_address: { value: true }, city: text('Kiel'), street: text('Am Kanal 7') }
    expect((await saveStaff(dora, attributes.uuid, use)).status).toBe(200)
    // The company moves after she has taken over its address, and now keeps its street private.
    await save({ city: text('Bremen'), street: { ...text('Markt 1'), private: 'true' } })
    const query = { quorl_id: id }
    const read = async (token: string) => {
      const { city, street } = (await server.call('GET registered_accounts/profile', { token, query })).body.data
        .attributes
      return [city.value, street.value]
    }
    // The city follows the company to Bremen. The street is hidden because the company marked it
    // private, even when the company itself reads her profile.
    expect([await read(clinic), await read(await server.getToken('anna'))]).toEqual([
      ['Bremen', null],
      ['Bremen', null],
    ])
  })
})
