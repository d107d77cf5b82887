import { defineConfig } from 'vitest/config'
import { testLibraries } from '../libraries.ts'
import { testProcesses } from '../pool.ts'

/** Two files that do the same, one after the other. */
export default defineConfig({
  root: import.meta.dirname,
  test: {
    alias: testLibraries,
    include: ['*.case.ts'],
    globalSetup: ['../libraries.ts'],
    setupFiles: ['../../patient-waits.ts'],
    environment: '../../dom-environment.ts',
    // A busy machine takes its time; what goes on for ever is not waited for.
    pool: testProcesses({ restMs: process.env.LEAVE === 'work' ? 1000 : 60_000, patienceMs: 60_000 }),
    maxWorkers: 1,
  },
})
