import { randomUUID } from 'node:crypto'
import type { Services } from './services'

/** The token of a link that opens the app with the parameters kept here. */
export function createInvitation({ db }: Pick<Services, 'db'>, params: object): string {
  const token = randomUUID().replaceAll('-', '')
  db.prepare('INSERT INTO invitations VALUES (?, ?)').run(token, JSON.stringify(params))
  return token
}
