/*
 * Checks the tables of countries, regions and spoken languages for complete names, unique codes
 * and sort order. The region lookup has to be tried before loadRegions runs, because the map it
 * fills is shared by the whole module and keeps its entries.
 */
import { expect, it } from 'vitest'
import { COUNTRIES, getCountryName, getRegionName, loadRegions } from './places'
import { REGION_OPTIONS, REGIONS } from './regions'
import { SPOKEN_LANGUAGE_OPTIONS } from './spoken-languages'

it('countries are complete and have their names', () => {
  expect(COUNTRIES).toHaveLength(244)
  expect(new Set(COUNTRIES.map(({ code }) => code)).size).toBe(244)
  expect(COUNTRIES.filter(({ native_name }) => !native_name)).toEqual([])
  expect(['DE', 'AD', 'XX', '', 'constructor'].map(getCountryName)).toEqual([
    'Germany (Deutschland)',
    'Andorra',
    undefined,
    undefined,
    undefined,
  ])
})

it('regions have names once they are loaded', async () => {
  // Empty although the region exists, since nothing is loaded yet.
  expect(getRegionName('AT', '9')).toBe('')
  await loadRegions()
  expect(getRegionName('AT', '9')).toBe('Vienna (Wien)')
  expect(getRegionName('AF', 'BAL')).toBe('Balkh')
  // Code 9 is known under AT, so this shows that the country counts too.
  expect(getRegionName('AF', '9')).toBe('')
  expect(getRegionName('constructor', 'name')).toBe('')
})

it('every region has a code of its own and a name; choices are sorted by label', () => {
  for (const [country, regions = []] of Object.entries(REGIONS)) {
    // The country stands on both sides so that a failure names the one with a duplicate code.
    expect([country, new Set(regions.map(({ code }) => code)).size]).toEqual([country, regions.length])
    expect(regions.filter(({ code, native_name }) => !/^[\dA-Z]{1,3}$/.test(code) || !native_name)).toEqual([])
  }
  expect(REGION_OPTIONS.AT?.slice(0, 2).map(({ label }) => label)).toEqual([
    'Burgenland (Burgenland)',
    'Carinthia (Kärnten)',
  ])
  // AQ has an empty list, not a missing one, which would give undefined.
  expect([REGIONS.DE?.length, REGIONS.FR?.length, REGIONS.CZ?.length, REGIONS.AQ?.length]).toEqual([16, 131, 105, 0])
})

it('the interface languages stand first among the spoken ones', () => {
  expect(SPOKEN_LANGUAGE_OPTIONS).toHaveLength(59)
  // Ten interface languages by label, then SQ, as Albanian opens the rest.
  expect(SPOKEN_LANGUAGE_OPTIONS.slice(0, 11).map(({ value }) => value)).toEqual(
    'AR EN FR DE IT JA PT RU ES TR SQ'.split(' '),
  )
})
