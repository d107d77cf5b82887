/*
 * Checks that the digest of a text depends on what its author wrote and on its files, but not on
 * the ids under which they are stored.
 */
import { expect, it } from 'vitest'
import { getTextDigest } from './bound-ids'

const FILE = { id: 'f', hash: 'a', type: 'text/plain', name: 'file' }
/**
 * Written just as `renameFiles` searches for it; other quotes would not be found.
 */
const place = (id: string) => `<span data-file="${id}"></span>`

it('a text has one digest, whatever ids its files have here', async () => {
  // 'm_f' is cut after its last underscore to 'f', in the text and in the file list, so both calls
  // hash the same string.
  const own = getTextDigest({ eHtml: place('f') }, [FILE])
  expect(await getTextDigest({ eHtml: place('m_f') }, [{ ...FILE, id: 'm_f' }])).toBe(await own)
})

// An author who knows how it is made could have somebody agree to one, and show others the other.
it.each<[string, Parameters<typeof getTextDigest>, Parameters<typeof getTextDigest>]>([
  [
    'what stands in a place that is none',
    [{ eHtml: '<!-- data-file="-->5 mg<!--"-->' }, []],
    [{ eHtml: `<!-- data-file="-->50 mg<b title='_-->5 mg<!--"-->` }, []],
  ],
  [
    'what a file calls itself',
    [{ eHtml: '5 mg<!--' }, [{ ...FILE, type: '-->, or 50 mg' }]],
    [{ eHtml: '5 mg<!--\nf a -->, or 50 mg' }, []],
  ],
  ['where the type ends', [{}, [{ ...FILE, type: 'text/plain5', name: '0 mg' }]], [{}, [{ ...FILE, name: '50 mg' }]]],
  [
    'another file',
    [{ eHtml: '' }, [{ ...FILE, type: 'text/plain\ng b text/plain' }]],
    [{ eHtml: '' }, [FILE, { ...FILE, id: 'g', hash: 'b' }]],
  ],
])('texts that differ in %s have two', async (_, one, other) => {
  expect(await getTextDigest(...one)).not.toBe(await getTextDigest(...other))
})
