/*
 * Pins down how `createOptionSearch` matches and orders options, with and without sorting. The
 * labels are chosen so that one text matches several of them in different ways.
 */
import { expect, test } from 'vitest'
import { createOptionSearch } from './search-options'

const toOptions = (labels: string[], preferred: string[] = []) =>
  labels.map(label => ({ label, value: label, isPreferred: preferred.includes(label) }))

const LANGUAGES = ['Low German', 'German (Deutsch)', 'Germanic', 'German', 'Español', 'Guinea-Bissau']

// For "german" the exact label leads, the two that start with it follow in list order, and "Low
// German" comes last because only its second word matches. The hyphen ends a word too, so "bis"
// finds "Guinea-Bissau".
test.each([
  ['Ger', ['German (Deutsch)', 'Germanic', 'German', 'Low German']],
  ['german', ['German', 'German (Deutsch)', 'Germanic', 'Low German']],
  ['Deutsch', ['German (Deutsch)']],
  ['erman', []],
  ['espan', ['Español']],
  ['bis', ['Guinea-Bissau']],
  [' ', LANGUAGES],
])('%j finds %j', (text, expected) => {
  const search = createOptionSearch(toOptions(LANGUAGES))
  expect(search(text).map(({ label }) => label)).toEqual(expected)
})

// Label and alias share one rank, the better of the two, so "deu" lists "DE" once although both
// match.
test('an option is found by its alias as well, once', () => {
  const search = createOptionSearch([
    { label: 'Deutschland', alias: 'Germany (Deutschland)', value: 'DE' },
    { label: 'Georgien', alias: 'Georgia (საქართველო)', value: 'GE' },
  ])
  expect(['deu', 'germany', 'ge'].map(text => search(text).map(({ value }) => value))).toEqual([
    ['DE'],
    ['DE'],
    ['DE', 'GE'],
  ])
})

test('sorted results stand in the order of their texts, preferred ones first', () => {
  const search = createOptionSearch(toOptions(['Swedish', 'Spanish', 'Swahili', 'Slovak'], ['Swedish', 'Slovak']), true)
  expect(search('s').map(({ label }) => label)).toEqual(['Slovak', 'Swedish', 'Spanish', 'Swahili'])
})
