import { randomUUID } from 'node:crypto'
import { appendFileSync } from 'node:fs'
import { loadEnv } from 'vite'
import { closeToOthers } from './private-files.ts'

const NAME = 'VITE_CIPHER_SECRET'

/**
 * Apps encipher their saved logins with it. It belongs to an installation and never to the repository, so the first
 * build makes one. With another secret, users of the apps have to sign in again.
 */
export function provideCipherSecret(folder = '.') {
  const file = `${folder}/.env.local`
  if (!loadEnv('production', folder)[NAME]) appendFileSync(file, `${NAME}=${randomUUID()}\n`, { mode: 0o600 })
  closeToOthers(file)
}
