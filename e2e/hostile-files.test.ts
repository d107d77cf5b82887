import { expect, test } from 'vitest'
import { listPages } from '../scripts/peak-memory.ts'
import { setUpApp } from './harness.ts'
import { findHeldUp } from './hostile-files.ts'
import { outcomeOf } from './waiting.ts'

/** In a browser of its own: a larger page that another file has left would hide what this one takes. */
const app = setUpApp('--no-first-run')

test('no file that somebody sends holds up the page, where it is shown, opened or passed on', {
  timeout: 360_000,
}, async () => {
  app.expectError(/^A file can.t be shown|was not read/)
  const page = await app.enter('anna')
  const device = {
    page,
    processes: await listPages(page.context()),
    attach: (paths: string[]) => page.locator('input[type=file]').setInputFiles(paths),
  }
  expect(await outcomeOf(findHeldUp(device, ['ben', 'clara'].map(app.idOf)))).toEqual([])
})
