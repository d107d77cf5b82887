/*
 * Checks which messages `reportFiles` and `reportLeftOut` give for lists of paths. The spies on
 * `BaseStore` catch the messages, and the tests compare their keys and options.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import type { FoundImages } from 'src/imaging/files/read-images'
import type { AddedSource } from './image-sources'
import { reportFiles, reportLeftOut } from './image-reports'

/**
 * One spy serves the whole file, so its calls are cleared after each test; clearing keeps the
 * replaced return value.
 */
const told = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
vi.spyOn(console, 'error').mockReturnValue()
afterEach(() => told.mockClear())

const NOTHING: FoundImages<AddedSource> = {
  ...{ images: [], documents: [], others: [], lists: [], broken: [], missing: [], storedIn: [] },
  incomplete: new Set(),
}
const image = {} as FoundImages<AddedSource>['images'][number]
const listed = (path: string) => ({ path, series: '1', instance: path })
const broken = (path: string) => ({ path, reason: 'It is cut off' })

// Messages read as key, name of the first file, and how many more there are. In the second case
// "/CD/A/1" ends with "/A/1" once both are in capitals, so the file is not told again as missing.
test.each<[string, Partial<FoundImages<AddedSource>>, string[]]>([
  ['of each kind', { broken: [broken('CD/A/1')], missing: [listed('B/2')] }, ['image_broken 1 0', 'image_missing 2 0']],
  [
    'once, where the list names what is damaged',
    { broken: [broken('CD/a/1')], missing: [listed('A/1')] },
    ['image_broken 1 0'],
  ],
  ['of several', { missing: [listed('B/2'), listed('B/3')] }, ['images_missing 2 1']],
])('what a disc lacks is told %s', (_, found, messages) => {
  // Missing files are told only where at least one image was found.
  reportFiles({ ...NOTHING, images: [image], ...found })
  const read = ({ message, options }: Parameters<typeof BaseStore.emitError>[0]) =>
    [message.replace('flash.errors.', ''), options?.name, options?.count].join(' ')
  expect(told.mock.calls.map(([error]) => read(error))).toEqual(messages)
})

// The shortest path sets how deep a branch goes. In the second case that is two parts, so
// `view.exe` marks "CD/VIEWER" as a program and `help/a.png` drops out with it.
test.each([
  ['ct.zip/a/findings.docx ct.zip/wound.jpg ct.zip/.DS_Store ct.zip/x.css', '', 'findings.docx, wound.jpg'],
  ['CD/autorun.inf CD/README.TXT CD/letter.txt CD/VIEWER/bin/view.exe CD/VIEWER/help/a.png', '', 'letter.txt'],
  ['ct.zip/CD/view.exe ct.zip/CD/letter.txt ct.zip/CD/jre/icons/a.png ct.zip/CD/jre/a.dll', '', 'letter.txt'],
  ['CD/letter.txt', 'CD/Report.pdf', 'Report.pdf, letter.txt'],
])('what people miss of %s is named, and no part of a program', (others, documents, names) => {
  const warn = vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  const list = (paths: string) => (paths ? paths.split(' ').map(path => ({ path })) : [])
  reportLeftOut(list(documents), list(others))
  const message = documents ? 'flash.errors.documents_left_out' : 'flash.errors.files_left_out'
  // The spy may still hold calls of earlier cases, so only the last one counts.
  expect(warn.mock.lastCall?.[0]).toMatchObject({ message, options: { names } })
})
