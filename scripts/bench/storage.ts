/*
 * Times one bulk insert through two SQLite engines, one in WebAssembly and one native. Both
 * measurements hand their engine to the same function, so they share the schema, the statements
 * and the final count. The statements are built when the module loads and the database is opened
 * before the clock starts, so neither is in the result.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createNativeEngine } from '../../shell/sqlite/index.ts'
import { createEngine } from '../../src/storage/engine/engine.ts'
import type { SQLitePlugin } from '../../src/storage/engine/plugin.ts'
import { createWasmDriver } from '../../src/storage/engine/wasm-driver.ts'
import { PRIVATE_DB_SCHEMA } from '../../src/storage/main-schema.ts'
import type { SQLStatement } from '../../src/storage/sql-connection.ts'
import type { Measurements } from '../bench.ts'
import { provideNativeModule } from '../native-module.ts'

/**
 * 125 times 16 characters, with 7 more for the tags: 2,007.
 */
const html = `<p>${'Dear colleague, '.repeat(125)}</p>`

const messages: SQLStatement[] = Array.from({ length: 10_000 }, (_, i) => {
  const filled = [`message-${i}`, 'Editor', `${i % 50}`, 1_767_225_600_000 + i, 1_767_225_600_000 + i, 0, i % 2, html]
  // The insert names no columns, so each of the table's 18 needs a value: 8 are filled and 10 are
  // null.
  const values = [...filled, ...Array(18 - filled.length).fill(null)]
  return { statement: `INSERT INTO Message VALUES (${values.map(() => '?').join(', ')})`, values }
})

/** Milliseconds until 10,000 messages of 2 KB are stored in one transaction, once SQLite runs. */
async function storeMessages(sqlite: SQLitePlugin) {
  const database = 'bench'
  await sqlite.open({ database, upgrade: PRIVATE_DB_SCHEMA.withSearch })
  const start = performance.now()
  await sqlite.executeSet({ database, set: messages, transaction: true })
  const value = performance.now() - start
  const { values } = await sqlite.query({ database, statement: 'SELECT count(*) AS count FROM Message' })
  if (values[0].count !== messages.length) throw new Error(`Only ${values[0].count} messages were stored`)
  return { value, unit: 'ms' }
}

const measurements: Measurements = {
  'store-10k-wasm': async () => storeMessages(createEngine(await createWasmDriver())),
  'store-10k-native': async () => {
    await provideNativeModule()
    const directory = await mkdtemp(join(tmpdir(), 'bench-'))
    const engine = createNativeEngine({ directory })
    try {
      // Without `await`, the cleanup below would begin while messages are still being stored.
      return await storeMessages(engine)
    } finally {
      await engine.end()
      await rm(directory, { recursive: true })
    }
  },
}

export default measurements
