/*
 * Composes archives and reads them back, once with the app's own ZIP service and once with the
 * system's `unzip`, so that a mistake shared by writer and reader would still show. Files for
 * `unzip` go into a temporary folder that lasts for one test.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ZipService } from 'src/storage/zip-service'
import { composePlainArchive, type PlainEntry } from './plain-archive'

const ZIP = 'application/zip'
const entry = (name: string, text: string): PlainEntry => ({ name, content: new Blob([text]), crc: crc32(text) })

let folder: string

beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'archive-'))))
afterEach(() => rmSync(folder, { recursive: true }))

test('holds files and folders with their names, time and contents', async () => {
  // An entry without content whose name ends in a slash is a folder. The names go beyond ASCII to
  // test how they are encoded.
  const archive = composePlainArchive(
    [{ name: 'Şahin, Gül/' }, entry('Şahin, Gül/0.DCM', 'first'), entry('Şahin, Gül/山田.DCM', 'second')],
    ZIP,
    new Date(2024, 1, 29, 14, 30, 10),
  )
  const { entries, zipReader } = await ZipService.readFromBlob(archive)
  expect(entries.map(({ filename, directory }) => [filename, directory])).toEqual([
    ['Şahin, Gül/', true],
    ['Şahin, Gül/0.DCM', false],
    ['Şahin, Gül/山田.DCM', false],
  ])
  // The basic time field of a ZIP counts seconds in twos, so an even second comes back exactly.
  expect(entries[1].lastModDate).toEqual(new Date(2024, 1, 29, 14, 30, 10))
  expect(await (await ZipService.getBlobData(entries[2]))?.text()).toBe('second')
  await ZipService.close(zipReader)
})

// 66,000 is more than the 65,535 entries that the classic end record can count, so this size needs
// ZIP64.
test.skipIf(!existsSync('/usr/bin/unzip')).each([3, 66_000])(
  'another program finds all of %i files undamaged (skipped without unzip)',
  async count => {
    const path = join(folder, 'series.zip')
    const archive = composePlainArchive(
      Array.from({ length: count }, (_, i) => entry(`${i}.DCM`, `image ${i}`)),
      ZIP,
    )
    writeFileSync(path, new Uint8Array(await archive.arrayBuffer()))
    // Tests each checksum and prints nothing when all is well; a failing exit code makes
    // `execFileSync` throw.
    const report = execFileSync('unzip', ['-tqq', path], { encoding: 'utf8' })
    expect(report).toBe('')
    expect(execFileSync('unzip', ['-p', path, `${count - 1}.DCM`], { encoding: 'utf8' })).toBe(`image ${count - 1}`)
  },
)
