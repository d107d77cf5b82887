/*
 * Gives tests one list of SQLite engines to start, so that the same suite can run against each
 * platform's way of storing. Each start resolves to the plugin interface and an end function. The
 * desktop and phone entries make a temporary directory first and remove it last; the browser entry
 * works in memory and has nothing to clear away.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createNativeEngine } from '../../../shell/sqlite'
import { createPhonePlugin, type PhoneSystem } from '../../../shell/sqlite/test-phone-plugin'
import { createEngine } from './engine'
import { createPhoneSQLite } from './phone'
import type { SQLitePlugin } from './plugin'
import { createWasmDriver } from './wasm-driver'

type TestEngine = { sqlite: SQLitePlugin; end(): Promise<void> }

async function startPhone(system: PhoneSystem): Promise<TestEngine> {
  // mkdtempSync adds random characters to the prefix, so engines started side by side never share
  // files.
  const directory = mkdtempSync(join(tmpdir(), 'phone-'))
  const phone = createPhonePlugin({ system, directory })
  return {
    sqlite: createPhoneSQLite(phone.plugin, phone.deleteFile),
    end: async () => {
      phone.end()
      rmSync(directory, { recursive: true })
    },
  }
}

/** For tests that hold on every platform: `describe.each(TEST_ENGINES)('$name', ({ start }) => …)`. */
export const TEST_ENGINES: { name: string; start(): Promise<TestEngine> }[] = [
  {
    name: 'in the browser',
    start: async () => ({ sqlite: createEngine(await createWasmDriver()), end: async () => {} }),
  },
  {
    name: 'on the desktop',
    start: async () => {
      const directory = mkdtempSync(join(tmpdir(), 'databases-'))
      const engine = createNativeEngine({ directory })
      return {
        sqlite: engine,
        end: async () => {
          // Awaited, so that the engine is done with its files before their directory goes.
          await engine.end()
          rmSync(directory, { recursive: true })
        },
      }
    },
  },
  { name: 'on Android', start: () => startPhone('android') },
  { name: 'on an iPhone', start: () => startPhone('ios') },
]
