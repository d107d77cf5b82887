import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const SESSION_TOKEN_LENGTH = 487
const MIN_PASSWORD_LENGTH = 8

const derive = promisify<string, Buffer, number, Buffer>(scrypt)

export const checkPassword = (password: string): string | null =>
  password.length < MIN_PASSWORD_LENGTH ? `A password needs at least ${MIN_PASSWORD_LENGTH} characters.` : null

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64')}:${(await derive(password, salt, 32)).toString('base64')}`
}

/** Takes its time without a hash too: nobody should learn from the clock which accounts exist. Nothing is no password. */
export async function verifyPassword(password: string, hash: string | null): Promise<boolean> {
  const [salt, expected] = (hash ?? `${'A'.repeat(22)}==:${'A'.repeat(43)}=`).split(':')
  const actual = await derive(password, Buffer.from(salt, 'base64'), 32)
  return timingSafeEqual(actual, Buffer.from(expected, 'base64')) && hash !== null && password !== ''
}

export const createToken = (length = SESSION_TOKEN_LENGTH) => randomBytes(length).toString('base64url').slice(0, length)

export const createCode = () => String(randomInt(1_000_000)).padStart(6, '0')

/** For secrets that are random by themselves, or live for minutes and allow few tries. */
export const hashSecret = (...parts: string[]) => createHash('sha256').update(parts.join('\n')).digest('base64url')

export const isSameSecret = (a: string, b: string) =>
  a.length === b.length && timingSafeEqual(Buffer.from(a), Buffer.from(b))
