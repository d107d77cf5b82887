import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createNativeEngine } from '../../../shell/sqlite'
import { createEngine } from './engine'
import type { SQLitePlugin } from './plugin'
import { createWasmDriver } from './wasm-driver'

type TestEngine = { sqlite: SQLitePlugin; end(): Promise<void> }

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
          await engine.end()
          rmSync(directory, { recursive: true })
        },
      }
    },
  },
]
