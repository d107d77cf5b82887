/*
 * Checks the viewer's lookup tables: how UIDs are sorted into kinds of content, and whether the
 * toolbar menus, the bind table and the settings groups agree. The last test guards what the types
 * can't, since a menu is a plain list that may forget a bind.
 */
import { expect, it } from 'vitest'
import { getSopClassType, getTransferSyntaxType } from './dicom-kinds'
import { VIEWER_BIND_SETTINGS_GROUPS, VIEWER_BINDS, VIEWER_MENU_GROUPS } from './viewer-tables'

it.each([
  ['1.2.840.10008.5.1.4.1.1.9.4.1', 'Audio'], // shares the prefix of the waveforms
  ['1.2.840.10008.5.1.4.1.1.9.1.1', 'ECG'],
  ['1.2.840.10008.5.1.4.1.1.88.67', 'SR'],
  ['1.2.840.10008.5.1.4.1.1.104.1', 'PDF'],
  ['1.2.840.10008.5.1.4.1.1.2', 'Default'],
  ['', 'Default'],
])('SOP class %s', (uid, expected) => {
  expect(getSopClassType(uid)).toBe(expected)
})

it.each([
  ['1.2.840.10008.1.2.4.100', 'Video'],
  ['1.2.840.10008.1.2.4.100.1', 'Video'],
  ['1.2.840.10008.1.2.4.90', 'Image'],
  ['1.2.840.10008.1.2.1', 'Image'],
])('transfer syntax %s', (uid, expected) => {
  expect(getTransferSyntaxType(uid)).toBe(expected)
})

it('every tool and action stands in one menu of the toolbar', () => {
  const offered = VIEWER_MENU_GROUPS.flatMap(({ binds }) => binds)
  // Sorting keeps duplicates, so a bind that is missing from the menus fails here, and so does one
  // that stands in two.
  expect(offered.toSorted()).toEqual(Object.keys(VIEWER_BINDS).toSorted())
  const settings = new Set(Object.values(VIEWER_BIND_SETTINGS_GROUPS).flatMap(({ binds }) => binds))
  expect(offered.filter(bind => !settings.has(bind))).toEqual(['MiscToggleLabel', 'MiscViewHelp'])
})
