/*
 * Runs forgetSearches on real browser storage and compares the raw text left behind, so the
 * wrapping `value` object is checked too. Each test clears the storage at its end to keep its
 * entries out of the next.
 */
import { expect, it } from 'vitest'
import { forgetSearches } from './stored-searches'

it('who is gone for good leaves no archives and no patients behind, and others keep theirs', () => {
  const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify({ value }))
  store('PacsServers', { anna: [{ id: 'a' }, { id: 'b' }], ben: [{ id: 'c' }] })
  store('ActivePacsId', { anna: 'a', ben: null })
  // Keyed by archive, not by user: "a" goes because PacsServers lists it under anna, "c" stays
  // because it is ben's.
  store('DicomFormFields', { a: { PatientLastName: 'Weber' }, c: { PatientLastName: 'Weiss' } })
  store('Title', 'Nordhafen')
  forgetSearches('anna')
  forgetSearches('nobody')
  expect(Object.fromEntries(Object.entries(localStorage))).toEqual({
    ActivePacsId: '{"value":{"ben":null}}',
    DicomFormFields: '{"value":{"c":{"PatientLastName":"Weiss"}}}',
    PacsServers: '{"value":{"ben":[{"id":"c"}]}}',
    Title: '{"value":"Nordhafen"}',
  })
  localStorage.clear()
})

it('an entry that can’t be read keeps nobody from signing out, and no other entry here', () => {
  localStorage.setItem('PacsServers', '{"value":{"anna":[{"id":"a"}]}}')
  localStorage.setItem('ActivePacsId', '{"value":{"anna":"a"}}')
  // Cut-off JSON counts as empty, so nothing is removed from it and the other two entries are
  // still handled.
  localStorage.setItem('DicomFormFields', '{"value":')
  forgetSearches('anna')
  expect(localStorage.getItem('PacsServers')).toBe('{"value":{}}')
  expect(localStorage.getItem('ActivePacsId')).toBe('{"value":{}}')
  localStorage.clear()
})
