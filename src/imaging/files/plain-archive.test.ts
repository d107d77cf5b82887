/*
 * Composes archives in memory and reads them back in three ways: by the zip library, by
 * readPlainArchive with readStoredEntry, and by the unzip program. Between composing and reading,
 * some tests change single bytes at fixed places of the ZIP layout, to prove that the quick reader
 * either refuses an archive or still finds the right content. Places near the end are counted back
 * from the last byte, since the end record is 22 bytes long when no comment follows.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ZipService } from 'src/storage/zip-service'
import { composePlainArchive, type PlainEntry } from './plain-archive'
import { readPlainArchive } from './read-plain-archive'
import { readStoredEntry } from './stored-entry'

const ZIP = 'application/zip'
/**
 * The composer writes the checksum as given and never reckons it, so it must be right here for
 * unzip to accept the file.
 */
const entry = (name: string, text: string): PlainEntry => ({ name, content: new Blob([text]), crc: crc32(text) })

let folder: string

beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'archive-'))))
afterEach(() => rmSync(folder, { recursive: true }))

test('holds files and folders with their names, time and contents', async () => {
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
  // The format stores seconds halved, so only an even number comes back unchanged: 10 is kept as
  // 5.
  expect(entries[1].lastModDate).toEqual(new Date(2024, 1, 29, 14, 30, 10))
  expect(await (await ZipService.getBlobData(entries[2]))?.text()).toBe('second')
  await ZipService.close(zipReader)
})

test('its files are found by one look at its end; any other archive is left to the library', async () => {
  const compose = (count: number) =>
    composePlainArchive(
      [{ name: 'A/' }, ...Array.from({ length: count }, (_, i) => entry(`A/${i}.DCM`, `image ${i}`))],
      ZIP,
    )
  // 5000 rows of 46 bytes and a name take more than the 128 KiB read from the end, so the list
  // needs a second reading; the smaller counts fit into the first.
  for (const count of [0, 1, 5000]) {
    const archive = compose(count)
    const files = (await readPlainArchive(archive))!
    expect(files).toHaveLength(count)
    const isRight = (bytes: Uint8Array) => bytes[0] === 'i'.charCodeAt(0)
    const texts = await Promise.all(
      files.slice(-3).map(async file => new TextDecoder().decode(await readStoredEntry(file, isRight))),
    )
    expect(texts.at(-1)).toBe(count ? `image ${count - 1}` : undefined)
  }
  const bytes = new Uint8Array(await compose(2).arrayBuffer())
  const change = (at: number, value: number) => new Blob([bytes.with(at, value)])
  // Where the list begins, and with it the row of the folder "A/": the size of the list stands 10
  // bytes before the end of the archive.
  const row = bytes.length - 22 - new DataView(bytes.buffer).getUint32(bytes.length - 10, true)
  const broken = {
    'cut off': new Blob([bytes.slice(0, -1)]),
    packed: change(row + 10, 8),
    encrypted: change(row + 8, 1),
    'another length': change(row + 24, 99),
    'more files than rows': change(bytes.length - 12, 9),
    'more files than others see': change(bytes.length - 14, 1),
    'another list elsewhere': change(bytes.length - 18, 0xff),
    'a comment': change(bytes.length - 2, 1),
    'a name behind the name': new Blob([bytes.with(row + 28, 1).with(row + 30, 1)]),
    'no archive': new Blob(['text']),
  }
  // A refused archive yields null and an accepted one its label, so a failure names the case that
  // slipped through.
  const found = await Promise.all(
    Object.entries(broken).map(async ([name, archive]) => (await readPlainArchive(archive)) && name),
  )
  expect(found.filter(Boolean)).toEqual([])
})

test('what stands between the files of an archive is shown as none of them', async () => {
  const [name, note, image] = ['0.DCM', 'icon of somebody else', 'image']
  const bytes = new Uint8Array(await composePlainArchive([entry(name, image)], ZIP).arrayBuffer())
  // A local header takes 30 bytes and the name 5, so the content begins at 35.
  const contentAt = 30 + name.length
  const changed = new Uint8Array([...bytes.slice(0, contentAt), ...Buffer.from(note), ...bytes.slice(contentAt)])
  const view = new DataView(changed.buffer)
  // Only the local header tells of the note; the row in the list still says that nothing follows
  // the name.
  view.setUint16(28, note.length, true)
  // The list has moved by the length of the note. Without this, offset and size no longer lead up
  // to the end record, and the archive is refused.
  view.setUint32(changed.length - 6, view.getUint32(changed.length - 6, true) + note.length, true)
  const [file] = (await readPlainArchive(new Blob([changed])))!
  const content = await readStoredEntry(file, start => start[0] === 'i'.charCodeAt(0))
  expect(new TextDecoder().decode(content)).toBe(image)
})

test('a folder that stands inside an image hides none of it', async () => {
  const [name, image, folder] = ['0.DCM', 'image', 'folder/']
  const archive = composePlainArchive([entry(name, image), { name: folder }], ZIP)
  const bytes = new Uint8Array(await archive.arrayBuffer())
  // The folder's header and name take 30 + 7 = 37 bytes behind the image.
  const [contentAt, room] = [30 + name.length, 30 + folder.length]
  // Fills 37 + 5 bytes, just what the image and the folder's entry took, so the list stays in
  // place. The image now ends where the folder did, and the offsets in the list still look as if
  // nothing stood between.
  bytes.set(Buffer.from('icon of somebody else'.padEnd(room) + image), contentAt)
  new DataView(bytes.buffer).setUint16(28, room, true)
  const [file] = (await readPlainArchive(new Blob([bytes])))!
  const content = await readStoredEntry(file, start => start[0] === 'i'.charCodeAt(0))
  expect(new TextDecoder().decode(content)).toBe(image)
})

// 66,000 is more than a 16-bit count can hold, so this run needs the larger end record as well.
test.skipIf(!existsSync('/usr/bin/unzip')).each([3, 66_000])(
  'another program finds all of %i files undamaged (skipped without unzip)',
  async count => {
    const path = join(folder, 'series.zip')
    const archive = composePlainArchive(
      Array.from({ length: count }, (_, i) => entry(`${i}.DCM`, `image ${i}`)),
      ZIP,
    )
    writeFileSync(path, new Uint8Array(await archive.arrayBuffer()))
    // Tests each checksum and prints nothing if all is well; a failing exit code makes the call
    // throw.
    const report = execFileSync('unzip', ['-tqq', path], { encoding: 'utf8' })
    expect(report).toBe('')
    expect(execFileSync('unzip', ['-p', path, `${count - 1}.DCM`], { encoding: 'utf8' })).toBe(`image ${count - 1}`)
  },
)
