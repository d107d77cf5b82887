import { beforeEach, expect, it } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL, SETTING_STATEMENTS } from 'src/storage/public-sql'
import { getFieldStartPositionOld, HAYSTACK_LAYOUT, HaystackField, parseField } from './haystack-layout'
import { HaystackService } from './haystack-service'

const SHA256_OF_ANNA = '55579b557896d0ce1764c47fed644f9b35f58bad620674af23f356d80ed0c503'
const login = (changes = {}) => ({
  username: 'anna',
  password: 'secret',
  token: 'token-1',
  loginTime: 1e12,
  ...changes,
})

const becomeNewDevice = () =>
  Environment.setDeviceId(
    async () => null,
    async () => {},
  )

let publicDb: PublicSQL
const readLogins = () => publicDb.Setting.read.single('Haystacks') as Promise<Record<string, string>>
const readLogin = async (userId: string) => HaystackService.parseHaystack((await readLogins())[userId])

beforeEach(async () => {
  publicDb = new PublicSQL(createMemorySettings('service'))
  await becomeNewDevice()
})

it('keeps the logins of users who sign in and change at the same moment', async () => {
  await Promise.all([
    HaystackService.update(publicDb, '1', login()),
    HaystackService.update(publicDb, '2', login({ token: 'token-2' })),
    HaystackService.update(publicDb, '1', null, { Token: 'token-3', Password: 'other' }),
    HaystackService.update(publicDb, '3', null, { Token: 'nobody' }),
  ])
  expect(Object.keys(await readLogins())).toEqual(['1', '2'])
  expect(await readLogin('1')).toMatchObject({ Username: SHA256_OF_ANNA, Token: 'token-3', LoginTime: 1e12 })
  const second = await readLogin('2')
  expect(second).toMatchObject({ Username: SHA256_OF_ANNA, Token: 'token-2' })
  expect((await readLogin('1')).Password).not.toBe(second.Password)

  await HaystackService.update(publicDb, '1', null, { Token: null })
  await HaystackService.delete(publicDb, '2')
  expect(await readLogin('1')).toMatchObject({ Username: SHA256_OF_ANNA, Token: null, LoginTime: 1e12 })
  expect(Object.keys(await readLogins())).toEqual(['1'])
})

it.each([1, 3, 486, 487])('reads a token of %i characters back as it was', async length => {
  const token = 'x0Z'.repeat(200).slice(0, length)
  await HaystackService.update(publicDb, '1', login({ token, loginTime: 0 }))
  expect(await readLogin('1')).toMatchObject({ Token: token, LoginTime: 0 })
})

it('refuses a token that it could not give back, and keeps the login that was there', async () => {
  await HaystackService.update(publicDb, '1', login())
  for (const token of ['x'.repeat(488), 'two\nlines']) {
    await expect(HaystackService.update(publicDb, '1', null, { Token: token })).rejects.toThrow('token')
  }
  expect((await readLogin('1')).Token).toBe('token-1')
})

it('tells another device nothing, and nobody who reads the database', async () => {
  await HaystackService.update(publicDb, '1', login())
  const stored = JSON.stringify(await publicDb.Setting.read.all())
  for (const secret of ['token-1', 'anna', 'secret', SHA256_OF_ANNA]) expect(stored).not.toContain(secret)
  const [text] = Object.values(await readLogins())
  await becomeNewDevice()
  await expect(HaystackService.parseHaystack(text)).rejects.toMatchObject({ name: 'OperationError' })
})

it('starts anew when the stored logins are damaged', async () => {
  await publicDb.executeStatement('test', {
    statement: SETTING_STATEMENTS.write,
    values: ['Haystacks', '{"value":'],
  })
  await HaystackService.update(publicDb, '1', login())
  expect((await readLogin('1')).Token).toBe('token-1')
})

it('enciphers the same text differently each time', async () => {
  const texts = await Promise.all(['ü 文', 'ü 文'].map(LocalCryptoService.encrypt))
  expect(texts[0]).not.toBe(texts[1])
  expect(await Promise.all(texts.map(LocalCryptoService.decrypt))).toEqual(['ü 文', 'ü 文'])
})

it('holds every field inside the shortest text, whatever the device id', () => {
  for (const character of '0123456789abcdef') {
    const code = character.charCodeAt(0)
    const value = '1234567890123'
    const shortest = '-'.repeat(HAYSTACK_LAYOUT.minLength)
    const start = getFieldStartPositionOld(HaystackField.LoginTime, code)
    const text = HaystackService.writeDataInHaystack(shortest, value, start)
    expect(text).toHaveLength(HAYSTACK_LAYOUT.minLength)
    expect(parseField(text, HaystackField.LoginTime, code, true)).toBe(value)
  }
})

it('brings logins of the old layout into the current one and leaves the others as they are', async () => {
  const code = Environment.deviceId.charCodeAt(HAYSTACK_LAYOUT.deviceIdCharacter)
  const writeOld = () => {
    const values = {
      Token: '0'.repeat(487),
      Username: 'a'.repeat(64),
      Password: 'b'.repeat(64),
      LoginTime: '0'.repeat(13),
    }
    let text = HaystackService.generateRandomString()
    for (const [field, value] of Object.entries(values)) {
      text = HaystackService.writeDataInHaystack(text, value, getFieldStartPositionOld(field as HaystackField, code))
    }
    return LocalCryptoService.encrypt(text)
  }
  await HaystackService.update(publicDb, '3', login())
  const current = (await readLogins())['3']
  const migrated = await HaystackService.migrate(publicDb, {
    1: await writeOld(),
    2: await writeOld(),
    3: current,
    4: 'damaged',
    5: '',
  })
  expect(migrated).toEqual(await readLogins())
  expect(migrated).toMatchObject({ 3: current, 4: 'damaged' })
  expect(Object.keys(migrated)).toEqual(['1', '2', '3', '4'])
  const [first, second] = [await readLogin('1'), await readLogin('2')]
  expect(first).toMatchObject({ Username: 'a'.repeat(64), Password: 'b'.repeat(64), Token: null })
  expect(first.LoginTime - second.LoginTime).toBe(1)
})
