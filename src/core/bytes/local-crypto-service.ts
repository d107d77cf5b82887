/*
 * Turns text into base64 that carries all that is needed to decipher it, except the password. Both
 * directions derive an AES key from the salt and a password made of a build secret and the device
 * id, so a change of either makes stored texts unreadable.
 */
import { Environment } from '../environment/environment'
import { fromBase64, toBase64 } from './base64'
import { sha256 } from './sha256'

const SALT_LENGTH = 16
const IV_LENGTH = 12
/**
 * Not stored with the text: another count gives another key, and earlier texts no longer open.
 */
const ITERATIONS = 100_000

/** Enciphers what this device stores about its users, so that another device can't read it. */
export class LocalCryptoService {
  static async encrypt(text: string): Promise<string> {
    // New salt and IV for each call: the same text never gives a recognisable result, and AES-GCM
    // must not meet the same key and IV twice.
    const salt = crypto.getRandomValues(new Uint8Array(SALT_LENGTH))
    const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH))
    const key = await LocalCryptoService.deriveKey(await LocalCryptoService.getPassword(), salt)
    const cipher = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text))
    const bytes = new Uint8Array(SALT_LENGTH + IV_LENGTH + cipher.byteLength)
    // Salt in bytes 0–15, IV in 16–27, then the cipher with its 16-byte tag: a text of 5 bytes
    // takes 49. `decrypt` cuts at the same places.
    bytes.set(salt)
    bytes.set(iv, SALT_LENGTH)
    bytes.set(new Uint8Array(cipher), SALT_LENGTH + IV_LENGTH)
    return toBase64(bytes)
  }

  /** Fails when the text is damaged or belongs to another device. */
  static async decrypt(text: string): Promise<string> {
    // Drops the head of a data address; without a comma, `lastIndexOf` gives -1 and the whole text
    // is kept.
    const bytes = fromBase64(text.slice(text.lastIndexOf(',') + 1))
    const iv = bytes.subarray(SALT_LENGTH, SALT_LENGTH + IV_LENGTH)
    const key = await LocalCryptoService.deriveKey(
      await LocalCryptoService.getPassword(),
      bytes.subarray(0, SALT_LENGTH),
    )
    const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes.subarray(SALT_LENGTH + IV_LENGTH))
    return new TextDecoder().decode(plain)
  }

  static async deriveKey(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
    const material = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, [
      'deriveKey',
    ])
    const derivation = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: ITERATIONS }
    return crypto.subtle.deriveKey(derivation, material, { name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ])
  }

  /** Made for each call and never kept. */
  static getPassword(): Promise<string> {
    const secret: string | undefined = import.meta.env.VITE_CIPHER_SECRET
    if (!secret || !Environment.deviceId) throw new Error('There is no cipher secret or no device id')
    return sha256(secret + Environment.deviceId)
  }
}
