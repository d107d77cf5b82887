/*
 * Fills a database with demo accounts, accounts that receive reports, and sample invitations. seed
 * is the way in: it settles the one password hash, creates the missing groups inside a transaction
 * and returns what is needed to present the accounts. How far it got is kept in the database's
 * user_version, so a later start does not repeat a group. People are created in the order of their
 * lists, because a person looks up its company and department by user name.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { Gender } from 'src/core/records/record-enums'
import { validateUserId } from 'src/core/accounts/user-id'
import type { Account, Details } from './accounts'
import { addPortrait, type Portrait } from './portrait'
import { createToken, hashPassword } from './secrets'
import type { Services } from './services'
import { readShippedSettings } from './versions'

type DemoAccount = { id: string; username: string; name: string; hint: string }

/**
 * What is left out gets its value in createPerson: a private, active account without a company.
 */
type Person = Pick<DemoAccount, 'username' | 'hint'> & {
  fields: Details['fields']
  portrait?: Portrait
  type?: AccountType
  status?: Account['status']
  /** User names of the company and department it belongs to. */
  company?: string
  department?: string
  /**
   * Spread last over the defaults of createPerson, so a value here wins: termId 'outdated'
   * replaces the id of the shipped terms.
   */
  details?: Partial<Details>
}

const PEOPLE: Person[] = [
  {
    username: 'anna',
    hint: 'private user',
    fields: { first_name: 'Anna', name: 'Lindner', gender: Gender.Female, city: 'Berlin', country: 'DE', region: 'BE' },
    portrait: { back: '#cfdfd5', skin: '#f0c8a4', hair: '#6b3f24', coat: '#ffffff', style: 'long' },
  },
  {
    username: 'ben',
    hint: 'private user',
    fields: { first_name: 'Ben', name: 'Adler', gender: Gender.Male, city: 'Wien', country: 'AT', region: '9' },
    portrait: { back: '#d3dbe6', skin: '#c98f66', hair: '#221d1b', coat: '#3f6b8a', style: 'short' },
  },
  {
    username: 'clara',
    hint: 'private user',
    fields: { first_name: 'Clara', name: 'Moreau', gender: Gender.Female, city: 'Lyon', country: 'FR' },
    portrait: { back: '#ecd9cf', skin: '#f6d6bd', hair: '#b9783c', coat: '#8a5a72', style: 'bun' },
  },
]

const clinicAddress = { city: 'Hamburg', country: 'DE', region: 'HH', street: 'Lindenallee 12', postal_code: '20259' }

/** One account for each kind, and for each thing that can stand in the way of a sign-in. */
const SPECIAL_PEOPLE: Person[] = [
  {
    username: 'clinic',
    hint: 'company with an open request',
    type: AccountType.Company,
    fields: { name: 'Lindenhof Clinic', economy_sector_1: '1', ...clinicAddress },
  },
  {
    username: 'radiology',
    hint: 'department of the company',
    type: AccountType.Department,
    company: 'clinic',
    fields: { name: 'Radiology', ...clinicAddress },
    details: { isMember: true },
  },
  {
    username: 'dora.winter',
    hint: 'business user who administers the company',
    type: AccountType.BusinessUser,
    company: 'clinic',
    department: 'radiology',
    fields: { first_name: 'Dora', name: 'Winter', position: 'Radiologist', ...clinicAddress },
    details: { isMember: true },
  },
  {
    username: 'emil.brandt',
    hint: 'business user whom the company has not accepted yet',
    type: AccountType.BusinessUser,
    status: 'requested',
    company: 'clinic',
    fields: { first_name: 'Emil', name: 'Brandt', position: 'Surgeon', ...clinicAddress },
  },
  {
    username: 'twofactor',
    hint: 'asks for a mailed code',
    fields: { first_name: 'Theo', name: 'Faktor', city: 'Bern', country: 'CH' },
    details: { twoFactor: true },
  },
  { username: 'locked', hint: 'locked', fields: { first_name: 'Lotte', name: 'Riegel', city: 'Graz', country: 'AT' } },
  {
    username: 'pending',
    hint: 'not confirmed yet',
    status: 'pending',
    fields: { first_name: 'Paul', name: 'Warte', city: 'Köln', country: 'DE' },
  },
  {
    username: 'devices',
    hint: 'must remove a device first',
    fields: { first_name: 'Dina', name: 'Voss', city: 'Bremen', country: 'DE' },
    details: { maxDevices: 3 },
  },
  {
    username: 'new.terms',
    hint: 'has not agreed to the newest terms',
    fields: { first_name: 'Tom', name: 'Alt', city: 'Basel', country: 'CH' },
    details: { termId: 'outdated' },
  },
]

/** Links to open as /?params=<name>; `i` is filled in where it says "anna". */
const INVITATIONS: Record<string, object> = {
  'talk-to-anna': { t: 'co', v: '1', a: '1', c: '1', i: 'anna' },
  'talk-to-anna-by-name': { t: 'co', v: '1', a: '1', c: '1', re: '1', i: 'anna' },
  'write-to-anna': { t: 'co', v: '0', a: '0', c: '1', i: 'anna' },
  'nothing-allowed': { t: 'co', v: '0', a: '0', c: '0', i: 'anna' },
  'no-inviter': { t: 'co', v: '1', a: '1', c: '1' },
  'unknown-inviter': { t: 'co', v: '1', a: '1', c: '1', i: '../../login' },
  'wrong-flag': { t: 'co', v: 'yes', a: '1', c: '1', i: 'anna' },
  'wrong-date': { t: 'co', v: '1', a: '1', c: '1', i: 'anna', cd: 'soon' },
  'sign-up': { t: 'au', a: 'register', i: 'anna', fn: 'Nora', ln: 'Neu', em: 'nora.neu@example.org' },
  'sign-up-known-address': { t: 'au', a: 'register', fn: 'Ben', ln: 'Adler', em: 'ben@example.org' },
  'unknown-mode': { t: 'au', a: 'login' },
  'unknown-type': { t: 'xx' },
  'no-fields': {},
  'a-list': [],
}

const SERVICE_ACCOUNTS = {
  report_improvement_quorl_id: 'Suggestions',
  report_problem_quorl_id: 'Problems',
  report_abuse_quorl_id: 'Abuse reports',
}

/** Whoever the settings name as addressee of reports must exist. Nobody can sign in as one of them. */
function createServiceAccounts({ accounts }: Services) {
  const settings = readShippedSettings('general_settings.json')?.data.attributes.general_settings ?? {}
  for (const [key, name] of Object.entries(SERVICE_ACCOUNTS)) {
    const id = String(settings[key] ?? '')
    // An id that is taken is passed over, so running this at each start creates nothing twice.
    if (!validateUserId(id) || accounts.find(id)) continue
    // The id is handed over from the settings instead of being left to create, or the settings
    // would name somebody else.
    accounts.create(AccountType.Private, 'active', {
      id,
      details: { fields: { first_name: 'Quorl', name, privacy: 'hidden' } },
    })
  }
}

/**
 * The password arrives here already hashed, and it is the same hash for the whole group.
 */
function createPerson(services: Services, person: Person, password: string) {
  const { accounts } = services
  const { username, fields, portrait, type = AccountType.Private, status = 'active', details } = person
  const documents = readShippedSettings('terms_and_policies.json')?.data.en
  // The company must exist by now, so clinic has to stand ahead of radiology and the business
  // users in the list.
  const company = person.company ? accounts.findByUsername(person.company) : null
  // Only the part before the first dot goes into the mail address: that of dora.winter begins with
  // dora alone.
  const account = accounts.create(type, status, {
    username,
    email: `${username.split('.')[0]}@example.org`,
    password,
    companyId: company?.id ?? null,
    departmentId: person.department ? accounts.findByUsername(person.department)!.id : null,
    // A demo registration never runs out.
    ...(status === 'pending' && { createdAt: Number.MAX_SAFE_INTEGER }),
    details: {
      fields: { privacy: 'accessible', ...fields },
      privateFields: ['email'],
      newsVersion: services.newsVersion(),
      termId: String(documents?.term.id ?? ''),
      policyId: String(documents?.policy.id ?? ''),
      ...details,
    },
  })
  if (portrait) addPortrait(services, account.id, portrait)
}

function finishSpecialPeople({ accounts, db, devices, failures }: Services) {
  const idOf = (username: string) => accounts.findByUsername(username)!.id
  // The company is created before its administrator, so her id can only be entered now.
  accounts.update(idOf('clinic'), ({ details }) => details.admins.push(idOf('dora.winter')))
  failures.lock('locked')
  // Three devices meet the maxDevices of 3 set for this account, so its limit is reached. The os
  // numbers differ, which keeps the device ids apart: demo-1, demo-4 and demo-5.
  for (const [name, kind, os] of [
    ['Office computer', 1, 1],
    ['Old phone', 3, 4],
    ['Tablet', 2, 5],
  ] as const)
    devices.register(idOf('devices'), { device_id: `demo-${os}`, name, kind, os, browserName: null })
  const insert = db.prepare('INSERT INTO invitations VALUES (?, ?)')
  // The text "i":"anna" gets her real id, which is known only now. Other values stay as they are:
  // ../../login is stored unchanged, and a-list is stored as [].
  for (const [token, params] of Object.entries(INVITATIONS))
    insert.run(token, JSON.stringify(params).replace('"i":"anna"', `"i":"${idOf('anna')}"`))
}

/** How far a database has been filled: what somebody deleted later must not come back. */
enum Filled {
  /**
   * SQLite gives a new database the user_version 0, which is this value. The numbers are stored
   * and compared by size, so a further stage belongs at the end.
   */
  Nothing,
  People,
  SpecialPeople,
}

/**
 * Adds the demo accounts, once. They share one password: `demoPassword` whenever it is given, else one made here, which
 * is returned this one time, since only its hash is kept.
 */
export async function seed(services: Services, withSpecial: boolean, demoPassword?: string) {
  const { accounts, db } = services
  // Runs whatever the stored stage is, so an id that the settings name only later gets its account
  // too.
  createServiceAccounts(services)
  const people = withSpecial ? [...PEOPLE, ...SPECIAL_PEOPLE] : PEOPLE
  // A function, because it is asked again after accounts were created. People without an account
  // drop out.
  const findKnown = () => people.flatMap(person => accounts.findByUsername(person.username) ?? [])
  const filled: Filled = db.pragma('user_version', { simple: true }) as Filled

  const knownHash = findKnown()[0]?.password
  // A password is made up only when none is given and no demo account exists whose hash could be
  // kept.
  const firstPassword = demoPassword || knownHash ? undefined : createToken(12)
  // A given password is hashed. Without one, the hash of an existing account is taken over, so
  // that accounts added now share its password. On a new database the made-up password is hashed.
  const hash = demoPassword || !knownHash ? await hashPassword(demoPassword || firstPassword!) : knownHash
  // A given password also replaces that of the demo accounts already there.
  if (demoPassword) for (const { id } of findKnown()) accounts.update(id, account => (account.password = hash))

  // If one account fails, the stage is not raised either, and the next start tries again. The
  // function runs synchronously, so the hash had to be awaited before it.
  db.transaction(() => {
    if (filled < Filled.People) for (const person of PEOPLE) createPerson(services, person, hash)
    // A database at stage 1 that is now started with the special accounts gets just those.
    if (filled < Filled.SpecialPeople && withSpecial) {
      for (const person of SPECIAL_PEOPLE) createPerson(services, person, hash)
      finishSpecialPeople(services)
    }
    // The stage is not lowered: a database at 2 started without the special accounts stays at
    // max(2, 1) = 2, so a later start with them does not create them twice.
    db.pragma(`user_version = ${Math.max(filled, withSpecial ? Filled.SpecialPeople : Filled.People)}`)
  })()

  const hints = new Map(people.map(({ username, hint }) => [username, hint]))
  // Read back from the accounts, so deleted ones are missing and changed names show; the hint
  // comes from the lists.
  const demoAccounts = findKnown().map(({ id, username, details: { fields } }): DemoAccount => {
    // A company has no first name, and the trim removes the blank left in front of 'Lindenhof
    // Clinic'.
    const name = `${fields.first_name ?? ''} ${fields.name ?? ''}`.trim()
    return { id, username: username!, name, hint: hints.get(username!)! }
  })
  return { demoAccounts, firstPassword }
}
