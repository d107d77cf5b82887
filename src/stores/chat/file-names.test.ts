/*
 * Runs names of sent files through the rules that make them fit for a disk, tell programs from
 * documents and keep equal names apart. The tables compare whole strings, so a loosened rule shows
 * in the exact result.
 */
import { expect, it } from 'vitest'
import { isProgramName, makeNamesUnique, toFileName } from './file-names'

// Of 300 letters and '.pdf', 196 letters stay: 200 less the 4 characters of the extension.
it.each([
  ['report.pdf', 'report.pdf'],
  ['Röntgen 1. März.jpg', 'Röntgen 1. März.jpg'],
  ['../../etc/passwd', '_.._etc_passwd'],
  ['..\\..\\autorun.inf', '_.._autorun.inf'],
  ['C:\\Users\\a.txt', 'C__Users_a.txt'],
  ['a\u0000b\n.txt', 'a_b_.txt'],
  ['invoice\u202efdp.exe', 'invoice_fdp.exe'],
  ['con.txt', '_con.txt'],
  ['COM1', '_COM1'],
  ['.bashrc', 'bashrc'],
  ['name. . ', 'name'],
  ['...', '_'],
  ['', '_'],
  [`${'a'.repeat(300)}.pdf`, `${'a'.repeat(196)}.pdf`],
  [`a${' '.repeat(1e6)}b`, 'a'],
])('%j is saved as %j', (name, expected) => {
  expect(toFileName(name)).toBe(expected)
})

it('a file that the system installs, runs or connects by is known as a program by its name, a document is none', () => {
  const programs = 'application appinstaller appx appxbundle mobileconfig msixbundle rdp scf settingcontent-ms terminal'
  const documents = 'pdf docx xlsx pptx txt rtf odt dcm zip jpg png svg mp4 html xml json csv'
  const find = (endings: string) => endings.split(' ').filter(ending => isProgramName(`Befund.${ending}`))
  expect([find(programs).join(' '), find(documents)]).toEqual([programs, []])
})

// 'A.PDF' becomes 'A (2).PDF', which also takes 'a (2).pdf' from the third name; so the fourth has
// to go on to 3.
it('files of one name get numbers, also where the numbered name is taken', () => {
  expect(makeNamesUnique(['a.pdf', 'A.PDF', 'a (2).pdf', 'a.pdf', 'a'])).toEqual([
    'a.pdf',
    'A (2).PDF',
    'a (2) (2).pdf',
    'a (3).pdf',
    'a',
  ])
})
