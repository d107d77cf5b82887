/*
 * Checks on real files that the owner alone can open what the app stores. Each test works in a
 * temporary folder of its own, lets the code under test create or tighten files there, and
 * compares the permission bits afterwards. The umask belongs to the whole process and
 * `providePrivateFolder` changes it, so it is set before each test and restored after it.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startServer } from '../server/start.ts'
import { provideCipherSecret } from './cipher-secret.ts'
import { providePrivateFolder } from './private-files.ts'

const umask = process.umask()
let folder: string
beforeEach(() => {
  // With this mask new folders get 755 and new files 644, so a test can't pass just because the
  // machine's own mask is strict.
  process.umask(0o022)
  folder = mkdtempSync(join(tmpdir(), 'quorl-private-'))
})
afterEach(() => {
  process.umask(umask)
  rmSync(folder, { recursive: true })
})

const modeOf = (path: string) => (statSync(path).mode & 0o7777).toString(8)
/** What others could open. */
const findOpen = (path: string) =>
  ['', ...(readdirSync(path, { recursive: true }) as string[])].filter(name => statSync(join(path, name)).mode & 0o077)

test('a folder from an earlier day is closed to others with what is named in it, and so is what comes later', () => {
  const [data, outside] = [join(folder, 'data'), join(folder, 'outside')]
  for (const path of [join(data, 'files'), join(data, 'foreign'), outside]) mkdirSync(path, { recursive: true })
  writeFileSync(join(data, 'files/scan'), '')
  chmodSync(join(data, 'files/scan'), 0o755)
  symlinkSync(outside, join(data, 'link'))
  providePrivateFolder(data, ['files', 'link', 'missing'])
  writeFileSync(join(data, 'later'), '')
  mkdirSync(join(data, 'later-folder'))
  // `files/scan` had 755 and keeps the owner's right to execute: only the others' bits go. The two
  // later entries get 600 and 700 from the umask alone.
  expect(['', 'files', 'files/scan', 'later', 'later-folder'].map(name => modeOf(join(data, name)))).toEqual([
    ...['700', '700', '700', '600', '700'],
  ])
  // The link is named but not followed, and `foreign` isn't named, so both targets keep their 755.
  expect([modeOf(outside), modeOf(join(data, 'foreign'))]).toEqual(['755', '755'])
})

test('a folder that everybody shares stays so', () => {
  // The leading 1 is the sticky bit, by which a shared folder is recognised.
  chmodSync(folder, 0o1777)
  writeFileSync(join(folder, 'mine'), '')
  providePrivateFolder(folder, ['mine'])
  expect([modeOf(folder), modeOf(join(folder, 'mine'))]).toEqual(['1777', '600'])
})

test('nobody else reads the accounts', async () => {
  const dataDir = join(folder, 'data')
  const start = () => startServer({ port: 0, dataDir, demoPassword: 'Correct-Horse-4711', development: false })
  const first = await start()
  // Without this an empty folder would pass the next check.
  expect(readdirSync(dataDir).length).toBeGreaterThan(1)
  expect(findOpen(dataDir)).toEqual([])
  await first.close()
  for (const name of ['', ...readdirSync(dataDir)]) chmodSync(join(dataDir, name), 0o755)
  // The second start must not profit from a mask that the first one left behind.
  process.umask(0o022)
  const second = await start()
  expect(findOpen(dataDir)).toEqual([])
  await second.close()
})

test('nobody else reads the secret of the builds, whoever wrote it', () => {
  writeFileSync(join(folder, '.env.local'), 'VITE_CIPHER_SECRET=by-hand\n')
  provideCipherSecret(folder)
  expect(modeOf(join(folder, '.env.local'))).toBe('600')
})
