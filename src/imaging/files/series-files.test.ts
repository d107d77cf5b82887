/*
 * Checks the order that images get from their heads, and how a file is found inside an archive
 * that holds it unpacked. The archives are composed on the spot, and entries are opened by the
 * offset of their header and the size of their content.
 */
import { expect, test, vi } from 'vitest'
import { composePlainArchive } from './plain-archive'
import { orderFiles } from './series-files'
import { openStoredEntry } from './stored-entry'

test('images come by their numbers, those without one last, and a damaged one stays behind the one before it', () => {
  // The damaged "b" takes over the 3 of "a" and stays behind it, as equal numbers keep their
  // order. "c" and "e" have no number and count as infinite.
  const heads = [{ number: 3 }, { isBroken: true }, {}, { number: 0 }, {}, { number: 2 }]
  const files = heads.map((head, i) => ({ ...head, frames: i + 1 }))
  const ordered = orderFiles(['a', 'b', 'c', 'd', 'e', 'f'], files)
  expect(ordered.map(({ content, frames }) => `${content}${frames}`).join(' ')).toBe('d4 f6 a1 b2 c3 e5')
})

test('a file that lies unpacked in an archive is a part of it, whatever the length of its name', async () => {
  // The second name takes at least 600 bytes, but the first reading ends after 30 + 512 + 3. The
  // content must be found by the lengths in the header alone.
  const names = ['1', 'ü'.repeat(600)]
  const archive = composePlainArchive(
    names.map(name => ({ name, content: new Blob([`${name.length} and more`]) })),
    'application/zip',
  )
  const bytes = Buffer.from(await archive.arrayBuffer())
  // The search starts at 4 to pass over the header of the first file, which stands at 0.
  const second = bytes.indexOf('PK\u0003\u0004', 4)
  const first = await openStoredEntry({ archive, offset: 0, size: 10 }, 3)
  expect([await first.content.text(), new TextDecoder().decode(first.start)]).toEqual(['1 and more', '1 a'])
  const { content } = await openStoredEntry({ archive, offset: second, size: 12 }, 3)
  expect(await content.text()).toBe('600 and more')
  // Offset 5 lies within the first header, where no mark stands.
  await expect(openStoredEntry({ archive, offset: 5, size: 12 }, 3)).rejects.toThrow('damaged')
})

test('who looks at the start of a file in an archive has nothing else cut out of it', async () => {
  const archive = composePlainArchive([{ name: '1', content: new Blob(['all of it']) }], 'application/zip')
  // `content` is a getter that cuts when it is read. Taking only `start` out of the result must
  // leave it at the one cut for the header.
  const cut = vi.spyOn(archive, 'slice')
  const { start } = await openStoredEntry({ archive, offset: 0, size: 9 }, 3)
  expect([new TextDecoder().decode(start), cut.mock.calls.length]).toEqual(['all', 1])
})
