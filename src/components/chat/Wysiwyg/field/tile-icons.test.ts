/*
 * Compares the stylesheet of tile icons with the two enums it serves; a kind that just one side
 * has fails the test until the icons are written again.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { AttachmentType } from 'src/core/media/file-types'
import { SopClassType } from 'src/core/viewer/dicom-kinds'

test('each kind of file has its icon in the field; npm run generate icons writes them', () => {
  const rules = readFileSync('src/components/chat/Wysiwyg/field/tile-icons.css', 'utf8')
  // Duplicates are kept, so a kind with two rules fails as well.
  const listKinds = (attribute: string) =>
    [...rules.matchAll(/^\[data-([a-z-]+)='(\w+)'\]/gm)].filter(([, name]) => name === attribute).map(rule => rule[2])
  expect(listKinds('attachment').sort()).toEqual(Object.values(AttachmentType).sort())
  expect(listKinds('dicom-kind').sort()).toEqual(Object.values(SopClassType).sort())
})
