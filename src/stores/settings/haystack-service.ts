import { Environment } from 'src/core/environment/environment'
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import { sha256 } from 'src/core/bytes/sha256'
import type { PublicSQL } from 'src/storage/public-sql'
import {
  generateRandomString,
  getFieldStartPosition,
  getFieldStartPositionOld,
  HAYSTACK_LAYOUT,
  HaystackField,
  parseField,
  writeDataInHaystack,
} from './haystack-layout'
import { PublicSettingKey, readPublicSetting } from './public-settings'

/** What a saved login holds; user name and password as digests. */
type SavedLogin = {
  [HaystackField.Username]: string
  [HaystackField.Password]: string
  /** Null once the user has signed out. */
  [HaystackField.Token]: string | null
  /** Milliseconds time; 0: unknown. */
  [HaystackField.LoginTime]: number
}

type NewLogin = { username: string; password: string; token: string | null; loginTime: number }

/** The saved logins of this device: user id to enciphered text. */
export type SavedLogins = Record<string, string>

const { capacities, deviceIdCharacter } = HAYSTACK_LAYOUT
const NO_TOKEN = '0'.repeat(capacities.Token)
/** Ends a token shorter than its place. No token holds it: it travels in a header. */
const TOKEN_END = '\n'
const DIGEST = /^[0-9a-f]{64}$/

const getCharacterCode = () => Environment.deviceId.charCodeAt(deviceIdCharacter)

function fillToken(token: string | null): string {
  if (!token) return NO_TOKEN
  if (token.length > capacities.Token || token.includes(TOKEN_END)) throw new Error('The token cannot be saved')
  return token.length < capacities.Token ? token + TOKEN_END : token
}

function readLogin(text: string, oldLayout: boolean): SavedLogin {
  const read = (field: HaystackField) => parseField(text, field, getCharacterCode(), oldLayout)
  const token = read(HaystackField.Token)
  return {
    Username: read(HaystackField.Username),
    Password: read(HaystackField.Password),
    Token: token === NO_TOKEN ? null : token.split(TOKEN_END)[0],
    LoginTime: Number(read(HaystackField.LoginTime)) || 0,
  }
}

let lastChange: Promise<unknown> = Promise.resolve()

/** All logins share one record: changes run one after another, so that none is lost. */
function change<T>(work: () => Promise<T>): Promise<T> {
  const result = lastChange.then(work)
  lastChange = result.catch(() => undefined)
  return result
}

async function readLogins(publicDb: PublicSQL): Promise<SavedLogins> {
  const logins = await readPublicSetting(publicDb, PublicSettingKey.Haystacks)
  return logins && typeof logins === 'object' ? { ...(logins as SavedLogins) } : {}
}

const writeLogins = (publicDb: PublicSQL, logins: SavedLogins) =>
  publicDb.Setting.createUpdate(PublicSettingKey.Haystacks, logins)

/** The logins that this device remembers, so that its users stay signed in across restarts. */
export class HaystackService {
  static readonly generateRandomString = generateRandomString
  static readonly writeDataInHaystack = writeDataInHaystack
  static readonly getFieldStartPosition = getFieldStartPosition
  static readonly getFieldStartPositionOld = getFieldStartPositionOld

  /** Takes the digests of user name and password. */
  static async createHaystack(
    username: string,
    password: string,
    loginTime: number,
    token: string | null,
  ): Promise<string> {
    const values = {
      [HaystackField.Token]: fillToken(token),
      [HaystackField.Username]: username,
      [HaystackField.Password]: password,
      [HaystackField.LoginTime]: String(loginTime || 0).padStart(capacities.LoginTime, '0'),
    }
    let text = generateRandomString()
    for (const [field, value] of Object.entries(values)) {
      text = writeDataInHaystack(text, value, getFieldStartPosition(field as HaystackField, getCharacterCode()))
    }
    return LocalCryptoService.encrypt(text)
  }

  /** Fails when the text is damaged or was written on another device. */
  static async parseHaystack(text: string, oldLayout = false): Promise<SavedLogin> {
    return readLogin(await LocalCryptoService.decrypt(text), oldLayout)
  }

  /** A full record replaces a user's login; changes touch one that is there. */
  static update(
    publicDb: PublicSQL,
    userId: string,
    login: NewLogin | null,
    changes?: Partial<SavedLogin> | null,
  ): Promise<void> {
    return change(async () => {
      const logins = await readLogins(publicDb)
      if (login) {
        const digests = await Promise.all([sha256(login.username), sha256(login.password)])
        logins[userId] = await HaystackService.createHaystack(...digests, login.loginTime, login.token)
      } else if (changes && logins[userId]) {
        const old = await HaystackService.parseHaystack(logins[userId])
        logins[userId] = await HaystackService.createHaystack(
          changes.Username ? await sha256(changes.Username) : old.Username,
          changes.Password ? await sha256(changes.Password) : old.Password,
          changes.LoginTime ?? old.LoginTime,
          changes.Token === undefined ? old.Token : changes.Token,
        )
      } else return
      await writeLogins(publicDb, logins)
    })
  }

  static delete(publicDb: PublicSQL, userId: string): Promise<void> {
    return change(async () => {
      const logins = await readLogins(publicDb)
      if (!(userId in logins)) return
      delete logins[userId]
      await writeLogins(publicDb, logins)
    })
  }

  /** Brings logins of the old layout into the current one, and leaves alone what is current or can't be read. */
  static migrate(publicDb: PublicSQL, logins: SavedLogins): Promise<SavedLogins> {
    return change(async () => {
      const now = Date.now()
      const entries = Object.entries(logins).filter(([, text]) => text)
      const migrated = Object.fromEntries(
        await Promise.all(
          entries.map(async ([userId, text], index) => [userId, await renewLayout(text, now - index)] as const),
        ),
      )
      await writeLogins(publicDb, migrated)
      return migrated
    })
  }
}

async function renewLayout(text: string, defaultLoginTime: number): Promise<string> {
  let plain: string
  try {
    plain = await LocalCryptoService.decrypt(text)
  } catch {
    return text // whoever restores it decides
  }
  if (DIGEST.test(readLogin(plain, false).Password)) return text
  const { Username, Password, Token, LoginTime } = readLogin(plain, true)
  if (!DIGEST.test(Password)) return text
  return HaystackService.createHaystack(Username, Password, LoginTime || defaultLoginTime, Token)
}
