import type Database from 'better-sqlite3-multiple-ciphers'

/** The app warns after five failures that the account may be locked: whoever heeds it has one try left. */
const MAX_FAILURES = 6

/** Counted by name, whether or not there is such an account: a lock must not tell which names exist. */
export class LoginFailures {
  constructor(private db: Database.Database) {}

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

  private getKey = (username: string) => username.trim().toLowerCase()
}
