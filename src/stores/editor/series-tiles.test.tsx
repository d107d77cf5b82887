/*
 * Checks that a draft holds series of one patient only, each with its images, and that other files
 * don't count.
 */
import { expect, test } from 'vitest'
import type { FileInput } from './file-input'
import { findSeriesFault, getDraftPatients } from './series-tiles'

const tile = (url: string) => `<span data-url="${url}" data-dicom="true" data-name="CT"></span>`
/**
 * The first two keys differ only in their last part, so they belong to one patient.
 */
const [jane, janeToo, john] = [
  'ROE, "J&amp;J"@02 Jan 1970@F||1||2',
  'ROE, "J&amp;J"@02 Jan 1970@F||1||3',
  'DOE@UNKNOWN@M||1||2',
].map(key => key.replaceAll('"', '&quot;'))
/**
 * The browser decodes the keys in data-url, so the map needs them decoded too: &quot; becomes a
 * plain quotation mark.
 */
const files = (...urls: string[]) =>
  new Map(urls.map(url => [new DOMParser().parseFromString(url, 'text/html').body.textContent, {} as FileInput]))

test.each([
  ['series of one patient', tile(jane) + tile(janeToo), files(jane, janeToo), undefined],
  ['other files', '<span data-url="blob:1"></span>', files(), undefined],
  ['series of two patients', tile(jane) + tile(john), files(jane, john), 'flash.errors.only_one_patient_allowed'],
  ['a tile without its images', tile(jane), files(john), 'flash.errors.images_gone'],
])('%s', (_, html, known, message) => {
  expect(findSeriesFault(`<p>${html}</p>`, known)?.message).toBe(message)
})

test('tells whose images a message has', () => {
  expect(getDraftPatients(tile(jane) + tile(janeToo) + tile(john))).toEqual([
    'ROE, "J&J"@02 Jan 1970@F',
    'DOE@UNKNOWN@M',
  ])
})
