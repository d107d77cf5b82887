/*
 * Times reading one page of messages from a database that is filled anew for each measurement.
 * measurePage starts an engine, stores the sample, optionally prepares the database, warms up and
 * then takes the median of the timed reads. The exported table has one search entry, and a loop
 * adds the chat pages for each engine and size.
 */
import { TEST_ENGINES } from '../../src/storage/engine/test-engines.ts'
import type { PrivateSQL } from '../../src/storage/private-sql.ts'
import { openTestDatabase } from '../../src/storage/test-database.ts'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { ME, PARTNER, sampleMessages } from '../sample-messages.ts'

const RUNS = 51
/** Until SQLite's code is compiled; the more messages it has stored before, the fewer it takes. */
const WARM_UP = 200
const PAGE = 30

/** The median in milliseconds of reading a full page from a database with so many messages. */
async function measurePage(
  engine: 'wasm' | 'native',
  count: number,
  read: (db: PrivateSQL) => Promise<unknown[]>,
  prepare?: (db: PrivateSQL) => Promise<void>,
) {
  // Relies on the order of TEST_ENGINES: wasm first, native second.
  const { sqlite, end } = await TEST_ENGINES[engine === 'wasm' ? 0 : 1].start()
  try {
    const { db } = await openTestDatabase(sqlite, ME)
    await db.executeTransaction('sample', sampleMessages(count))
    // Runs once the messages are stored and before any read; the search measurement rebuilds its
    // full-text index here, outside the times.
    await prepare?.(db)
    for (let run = 0; run < WARM_UP; run++) await read(db)
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) {
      const start = performance.now()
      const { length } = await read(db)
      times.push(performance.now() - start)
      // With fewer matches than a page holds, the read would do less work and the figures could
      // not be compared.
      if (length !== PAGE) throw new Error(`A page of ${length} messages`)
    }
    return { value: median(times), unit: 'ms' }
  } finally {
    await end()
  }
}

const ONLY_FILES = {
  incoming: true,
  outgoing: true,
  read: true,
  completed: true,
  qmails: false,
  allQmails: false,
  attachments: true,
  invitations: false,
  calls: false,
  system: false,
}

const measurements: Measurements = {
  'search-100k-native': () =>
    measurePage(
      'native',
      100_000,
      db => db.Message.read.page(PARTNER, ME, PAGE, 0, 'patient 42'),
      db => db.Message.reindex.fts(),
    ),
}

// Yields six entries, for example chat-page-10k-wasm with 10,000 messages. Only functions are
// stored here; no database is opened until one is called.
for (const engine of ['wasm', 'native'] as const) {
  for (const thousands of [1, 10, 100]) {
    measurements[`chat-page-${thousands}k-${engine}`] = () =>
      measurePage(engine, thousands * 1000, db => db.Message.read.page(PARTNER, ME, PAGE, 0, '', undefined, ONLY_FILES))
  }
}

export default measurements
