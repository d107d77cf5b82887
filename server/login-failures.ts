import type Database from 'better-sqlite3-multiple-ciphers'
import { hashSecret } from './secrets'

/** The app warns after five failures that the account may be locked: whoever heeds it has one try left. */
const MAX_FAILURES = 6

/** Counted by name, whether or not there is such an account: a lock must not tell which names exist. */
export class LoginFailures {
  constructor(private db: Database.Database) {
    this.hideNames()
  }

  /** Earlier versions kept the names themselves. Who was locked stays locked. */
  private hideNames() {
    const find = this.db.prepare<[number], { username: string; count: number }>(
      'SELECT username, count FROM failures WHERE length(username) <> ?',
    )
    const remove = this.db.prepare('DELETE FROM failures WHERE username = ?')
    this.db.transaction(() => {
      for (const { username, count } of find.all(hashSecret('').length)) {
        remove.run(username)
        this.add(username, count)
      }
    })()
  }

  isLocked(username: string): boolean {
    const find = this.db.prepare<[string], { count: number }>('SELECT count FROM failures WHERE username = ?')
    return (find.get(this.getKey(username))?.count ?? 0) >= MAX_FAILURES
  }

  add(username: string, count = 1) {
    this.db
      .prepare('INSERT INTO failures VALUES (?, ?) ON CONFLICT DO UPDATE SET count = count + excluded.count')
      .run(this.getKey(username), count)
  }

  lock(username: string) {
    this.add(username, MAX_FAILURES)
  }

  clear(username: string) {
    this.db.prepare('DELETE FROM failures WHERE username = ?').run(this.getKey(username))
  }

  /** Some enter their password where the name belongs. */
  private getKey = (username: string) => hashSecret(username.trim().toLowerCase())
}
