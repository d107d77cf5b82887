/*
 * Runs the case files in a Vitest of its own and counts the different process numbers in its
 * output.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'

const run = promisify(execFile)

test.each([
  { leave: 'traces', processes: 1 },
  { leave: 'work', processes: 2 },
  { leave: 'a package', processes: 2 },
])(
  'files that leave $leave behind run in $processes of two processes, and feel nothing of one another',
  async ({ leave, processes }) => {
    // Rejects when that run exits with an error, so a failed case fails this test too.
    const { stdout } = await run(
      process.execPath,
      ['node_modules/vitest/vitest.mjs', 'run', '--config', `${import.meta.dirname}/cases/vitest.config.ts`],
      { env: { ...process.env, LEAVE: leave, TZ: 'UTC' } },
    )
    expect(new Set(stdout.match(/process \d+/g)).size).toBe(processes)
  },
)
