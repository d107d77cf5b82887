import { afterEach, expect, test, vi } from 'vitest'
import { BaseStore } from 'src/core/base-store'
import type { FoundImages } from 'src/imaging/files/read-images'
import type { AddedSource } from './image-sources'
import { reportFiles } from './image-reports'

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

test.each<[string, Partial<FoundImages<AddedSource>>, string[]]>([
  ['of each kind', { broken: [broken('CD/A/1')], missing: [listed('B/2')] }, ['image_broken 1 0', 'image_missing 2 0']],
  [
    'once, where the list names what is damaged',
    { broken: [broken('CD/a/1')], missing: [listed('A/1')] },
    ['image_broken 1 0'],
  ],
  ['of several', { missing: [listed('B/2'), listed('B/3')] }, ['images_missing 2 1']],
])('what a disc lacks is told %s', (_, found, messages) => {
  reportFiles({ ...NOTHING, images: [image], ...found })
  const read = ({ message, options }: Parameters<typeof BaseStore.emitError>[0]) =>
    [message.replace('flash.errors.', ''), options?.name, options?.count].join(' ')
  expect(told.mock.calls.map(([error]) => read(error))).toEqual(messages)
})
