/*
 * Stores in SQLite what users decided about one another and answers questions about it. Each row
 * has a direction: it holds what userId decided about otherId, so a mutual block takes two rows.
 * The tables are created first because preparing a statement needs them to exist. Changes of
 * several rows run as transactions and take effect together or not at all.
 */
import type Database from 'better-sqlite3-multiple-ciphers'

/** What a user decided about another one: blocked, accepted; or "asked": the other one waits for an answer. */
type Relation = 'blocked' | 'accepted' | 'asked'

export function createRelations(data: Database.Database) {
  data.exec(`
    CREATE TABLE IF NOT EXISTS signalling_relations (
      userId TEXT NOT NULL, relation TEXT NOT NULL, otherId TEXT NOT NULL, PRIMARY KEY (userId, relation, otherId)
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS signalling_blocks_versions (userId TEXT PRIMARY KEY, version INTEGER NOT NULL) WITHOUT ROWID;
  `)
  const find = data.prepare<[string, Relation, string]>(
    'SELECT 1 FROM signalling_relations WHERE userId = ? AND relation = ? AND otherId = ?',
  )
  const findAll = data
    .prepare<[string, Relation], string>('SELECT otherId FROM signalling_relations WHERE userId = ? AND relation = ?')
    .pluck()
  // Adding a relation that exists changes nothing and raises no error.
  const add = data.prepare<[string, Relation, string]>('INSERT OR IGNORE INTO signalling_relations VALUES (?, ?, ?)')
  const remove = data.prepare<[string, Relation, string]>(
    'DELETE FROM signalling_relations WHERE userId = ? AND relation = ? AND otherId = ?',
  )
  const version = data
    .prepare<[string], number>('SELECT version FROM signalling_blocks_versions WHERE userId = ?')
    .pluck()
  const raiseVersion = data.prepare<[string]>(
    'INSERT INTO signalling_blocks_versions VALUES (?, 1) ON CONFLICT DO UPDATE SET version = version + 1',
  )

  const has = (userId: string, relation: Relation, otherId: string) => find.get(userId, relation, otherId) !== undefined
  const set = (userId: string, relation: Relation, otherId: string, status: boolean) =>
    (status ? add : remove).run(userId, relation, otherId)

  return {
    has,
    list: (userId: string, relation: Relation) => findAll.all(userId, relation),
    // A user without a row has version 0; the first call of `block` makes it 1, the next 2.
    blocksVersion: (userId: string) => version.get(userId) ?? 0,
    eitherBlocks: (one: string, other: string) => has(one, 'blocked', other) || has(other, 'blocked', one),
    ask: (userId: string, fromUserId: string) => set(userId, 'asked', fromUserId, true),
    accept: data.transaction((userId: string, otherId: string) => {
      set(userId, 'accepted', otherId, true)
      // With the open request gone, a later one could be stored and announced again.
      set(userId, 'asked', otherId, false)
    }),
    forget: data.transaction((userId: string) => {
      // Rows in which this user is otherId are decisions of others and stay.
      data.prepare('DELETE FROM signalling_relations WHERE userId = ?').run(userId)
      data.prepare('DELETE FROM signalling_blocks_versions WHERE userId = ?').run(userId)
    }),
    block: data.transaction((userId: string, otherId: string, status: boolean) => {
      set(userId, 'blocked', otherId, status)
      // Blocking drops the open request, and unblocking doesn't bring it back. An "accepted" row
      // is left alone, so earlier consent counts again after unblocking.
      if (status) set(userId, 'asked', otherId, false)
      // Counts calls, not differences: blocking somebody twice raises it twice.
      raiseVersion.run(userId)
    }),
  }
}
