/*
 * Checks what happens when an account changes while a sign-in or a registration is under way. Each
 * test starts the handler without awaiting it, changes the account synchronously and only then
 * awaits the answer, so the change lands while the handler is suspended. Every test works on a
 * fresh database in its own temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { AccountType } from 'src/core/accounts/account-types'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Signalling } from '../contract'
import { openDatabase } from '../database'
import { hashPassword } from '../secrets'
import { Services } from '../services'
import { describeDevice } from '../test-client'
import type { Call } from './handler'
import { registrationHandlers } from './registration'
import { signInHandlers } from './sign-in'

const password = 'My-long-password'
let folder: string
let services: Services
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorl-meanwhile-'))
  // Only `accountChanged` is there: a handler that called another signalling method would throw.
  const signalling = { accountChanged: () => undefined } as unknown as Signalling
  services = new Services({ db: openDatabase(folder), signalling, now: Date.now, newsVersion: () => 1 })
})
// Closed before the folder goes, since some systems don't delete files that are still open.
afterEach(() => {
  services.db.close()
  rmSync(folder, { recursive: true })
})

/**
 * Only the body is filled in; a handler that read `origin` or `params` would find undefined.
 */
const call = <K extends 'POST login' | 'POST private_users'>(body: object) => ({ body }) as Call<K>
const logIn = () =>
  signInHandlers['POST login'](
    call({ username: 'nora', password, locale: 'en', device: describeDevice() }),
    services,
  ) as Promise<object>
/**
 * With `twoFactor` the sign-in mails a code, whose address the first test reads from the mailbox.
 */
const create = async (status: 'active' | 'pending') =>
  services.accounts.create(AccountType.Private, status, {
    ...{ username: 'nora', email: 'old@clinic.example', password: await hashPassword(password) },
    details: { twoFactor: true },
  })

it('a code for the sign-in goes to the address that counts once the password is compared', async () => {
  const { id } = await create('active')
  const answer = logIn()
  services.accounts.update(id, account => (account.email = 'new@clinic.example'))
  await answer
  expect(services.mailbox.mails.map(({ to }) => to)).toEqual(['new@clinic.example'])
})

it('a password that was changed while it was compared opens nothing', async () => {
  const { id } = await create('active')
  // Hashed before the sign-in starts: an await after it would let the sign-in run on before the
  // password changes.
  const other = await hashPassword('Another-password')
  const answer = logIn()
  services.accounts.update(id, account => (account.password = other))
  await expect(answer).rejects.toMatchObject({ status: 422 })
})

it('an account that is confirmed while its form is sent again stays as it is', async () => {
  const { id, uuid } = await create('pending')
  const form = { username: { value: 'nora' }, email: { value: 'other@clinic.example' }, password: { value: password } }
  const answer = registrationHandlers['POST private_users'](
    call({ private_user: form, uuid, communication_with_consent: false }),
    services,
  ) as Promise<object>
  // Once active, the account no longer counts as the sender's own registration, so its name "nora"
  // is taken and the form is refused.
  services.accounts.update(id, account => (account.status = 'active'))
  await expect(answer).rejects.toMatchObject({ status: 422 })
  expect(services.accounts.find(id)).toMatchObject({ status: 'active', email: 'old@clinic.example' })
})
