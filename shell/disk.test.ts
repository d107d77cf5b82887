/*
 * Tests that the disk's changes are whole or don't happen, under simultaneous writes, a kill in
 * mid-write and a limit on file size. The last two need a process of their own, which runs a
 * script against the same temporary folder while the test looks at the files from outside.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDisk } from './disk'

let folder: string
let file: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'disk-'))
  // The folder "files" isn't there yet, so the first write has to create it.
  file = join(folder, 'files', 'a')
})
afterEach(() => rm(folder, { recursive: true }))

/** Runs a script with `disk` and `file` in a process of its own; `limit` is the size in KiB that no file may exceed. */
function run(script: string, limit = 'unlimited'): ChildProcess {
  const code = `
    import { createDisk } from ${JSON.stringify(new URL('./disk.ts', import.meta.url).href)}
    const disk = createDisk(${JSON.stringify(join(folder, 'drafts'))})
    const file = ${JSON.stringify(file)}
    ${script}`
  const args = [process.execPath, '--import', 'tsx', '--input-type=module', '-e', code]
  // The limit is set in bash, and exec then puts Node in its place, so that a kill hits the writer
  // itself and not a shell around it.
  return spawn('bash', ['-c', `ulimit -f ${limit}; exec "$@"`, 'bash', ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
}

test('of writes issued at once the last one stays, whole', async () => {
  const disk = createDisk(join(folder, 'drafts'))
  // The first write is far larger, so it would probably finish last if the two ran side by side.
  await Promise.all([disk.write(file, 'a'.repeat(20_000_000)), disk.write(file, 'b'.repeat(10))])
  expect(await readFile(file, 'utf8')).toBe('b'.repeat(10))
})

test('a process killed while writing leaves the old or the new file', async () => {
  const size = 10_000_000
  const child = run(`
    await disk.write(file, Buffer.alloc(${size}, 'a'))
    console.log('written')
    for (;;) for (const letter of 'ba') await disk.write(file, Buffer.alloc(${size}, letter))`)
  const ended = new Promise(resolve => child.once('exit', resolve))
  // From here on a complete file exists, which the kill must not damage.
  await new Promise(resolve => child.stdout!.once('data', resolve))
  const isHalfWritten = (name: string) => {
    const stat = statSync(join(folder, name), { throwIfNoEntry: false })
    return stat?.isFile() && stat.size > 0 && stat.size < size
  }
  // Waits until some file has part of its size, so that the kill falls into the middle of a write.
  while (!readdirSync(folder, { recursive: true, encoding: 'utf8' }).some(isHalfWritten)) await sleep(0)
  child.kill('SIGKILL')
  await ended
  const content = await readFile(file)
  // Either letter will do, but all bytes must equal the first.
  expect([content.length, content.equals(Buffer.alloc(size, content[0]))]).toEqual([size, true])
  await createDisk(join(folder, 'drafts')).clearDrafts()
  expect(await readdir(folder)).toEqual(['files'])
})

test('without room a write or an added piece fails and leaves what was there', async () => {
  // Written by the test's own process, which has no limit, to give the join a source that is too
  // large.
  await createDisk(join(folder, 'drafts')).write(join(folder, 'big'), Buffer.alloc(3_000_000))
  const child = run(
    `
    const tries = [
      () => disk.write(file, 'old'),
      () => disk.write(file, Buffer.alloc(3_000_000)),
      () => disk.append(file, Buffer.alloc(3_000_000)),
      () => disk.join([file, ${JSON.stringify(join(folder, 'big'))}], file),
      () => disk.append(file, ' and new'),
    ]
    for (const attempt of tries) console.log(await attempt().then(() => 'done', error => error.code))`,
    '1000',
  )
  // The limit of 1000 KiB is 1,024,000 bytes, so each step with 3,000,000 fails. The small append
  // at the end shows that "old" survived all three.
  expect((await text(child.stdout!)).trim().split('\n')).toEqual(['done', 'EFBIG', 'EFBIG', 'EFBIG', 'done'])
  expect(await readFile(file, 'utf8')).toBe('old and new')
  // Failed writes have removed their drafts.
  expect(await readdir(join(folder, 'drafts'))).toEqual([])
})
