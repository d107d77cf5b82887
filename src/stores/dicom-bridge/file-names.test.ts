/*
 * Tables of names and paths for the pure helpers that read receivers from inbox names, build file
 * addresses, make export names harmless and recognise folders and system files. The rows stand
 * mostly for edge cases, so a changed pattern shows up here first.
 */
import { expect, it } from 'vitest'
import { getExportName, isBelow, isSystemFile, readUserIds, toFileUrl } from './file-names'

// Only ".zip" is cut off, in either case, so ".dcm" stays part of the id. A name ending in "_"
// fails before the marker is looked for, even if it holds an id.
it.each([
  ['scan_QLID#1000000000000014.zip', ['1000000000000014']],
  ['QLID#1QLID#2QLID#1.zip', ['1', '2']],
  ['CT_QLID#1.ZIP', ['1']],
  ['CT_Weber_QLID#1.dcm', ['1.dcm']],
  ['scan_QLID#1_', 'DICOM_BRIDGE_002'],
  ['', 'DICOM_BRIDGE_002'],
  ['scan.zip', 'DICOM_BRIDGE_003'],
])('%j is for %j', (name, ids) => {
  expect(readUserIds(name)).toEqual(ids)
})

it.each([
  ['/inbox/50%_scan?#1.dcm', 'file:///inbox/50%25_scan%3F%231.dcm'],
  ['D:\\Exchange\\Röntgen 1.dcm', 'file://D:/Exchange/R%C3%B6ntgen%201.dcm'],
])('%s is read from %s', (path, url) => {
  expect(toFileUrl(path)).toBe(url)
})

it.each([
  ['IM_0001.dcm', 'IM_0001.dcm'],
  ['../../x.dcm', 'x.dcm'],
  ['C:\\Windows\\x.dcm', 'x.dcm'],
  ['a:b?.dcm', 'a_b_.dcm'],
  ['..', '_'],
  ['/', '_'],
  ['NUL.dcm', '_NUL.dcm'],
  ['x.dcm. ', 'x.dcm'],
  ['Weber.zip', 'Weber.zip'],
  ['1.2.840.113', '1.2.840.113'],
  ['IM0001', 'IM0001'],
  ['viewer.exe', 'viewer.exe.dcm'],
  ['desktop.ini', 'desktop.ini.dcm'],
])('%j is exported as %j', (name, exported) => {
  expect(getExportName(name)).toBe(exported)
})

// The slash added after the folder is what keeps '/exchange2' out of '/exchange'.
it.each([
  ['/exchange', '/exchange/InboxAuto/a.dcm', true],
  ['D:\\exchange\\', 'D:\\exchange\\InboxAuto\\a.dcm', true],
  ['/exchange', '/exchange2/InboxAuto/a.dcm', false],
])('in %s lies %s: %s', (folder, path, answer) => {
  expect(isBelow(folder, path)).toBe(answer)
})

it('files that a system has put there are told from those of people', () => {
  const names = ['Thumbs.db', 'desktop.ini', '.DS_Store', '._scan.dcm', 'scan.dcm', 'Thumbs.db.zip', 'IM0001']
  expect(names.filter(name => !isSystemFile(name))).toEqual(['scan.dcm', 'Thumbs.db.zip', 'IM0001'])
})
