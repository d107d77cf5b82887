import type { SQLStatement } from '../src/storage/sql-connection.ts'

export const ME = '1000000000000001'
/** Every second message is of this chat, the others are spread over 300 more. */
export const PARTNER = '2000000000000002'

const SENTENCE = 'The finding of the last examination is attached, please have a look at it before the next visit. '

type Options = { me?: string; partner?: string; first?: number }

/**
 * That many messages for a main database, the numbers from `first` on. They are made inside SQLite: rows on their way
 * there would take longer.
 */
export function sampleMessages(count: number, options: Options = {}): SQLStatement[] {
  const { me = ME, partner = PARTNER, first = 1 } = options
  const rows = `WITH RECURSIVE
    number (i) AS (SELECT ${first} UNION ALL SELECT i + 1 FROM number WHERE i < ${first + count - 1}),
    sample AS (SELECT i, 'message-' || i AS id, 1700000000000 + i * 60000 AS time, i / 2 % 2 AS isOwn,
      CASE WHEN i % 2 THEN '${partner}' ELSE printf('3%015d', i * 7919 % 300) END AS contact,
      CASE WHEN i % 10 = 3 THEN 'Call' ELSE 'Editor' END AS type FROM number)`
  const text = `'<p>Report of patient ' || (i % 5000) || '</p><p>${SENTENCE.repeat(5)}</p>'`
  const statements = [
    `INSERT INTO Message ${rows} SELECT id, type, iif(isOwn, NULL, contact), time, time, 0, i % 50 > 0,
      iif(type = 'Editor', ${text}, NULL), iif(type = 'Call', i, NULL),
      NULL, NULL, NULL, NULL, NULL, NULL, 600, NULL, NULL FROM sample`,
    `INSERT INTO MessageReceiver ${rows} SELECT 'to', id, iif(isOwn, contact, '${me}'), NULL, time, NULL, NULL, NULL
      FROM sample`,
    `INSERT INTO File ${rows} SELECT id, 'file-' || i, 'image/png', 'x-ray-' || i || '.png', 1000, '2026-12-31',
      'hash-' || i, 1, NULL FROM sample WHERE type = 'Editor' AND i % 4 < 2`,
  ]
  return statements.map(statement => ({ statement }))
}
