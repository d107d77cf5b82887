/*
 * Checks that capitals, blanks and parameters don't hinder the match, and that a type without a
 * match is `Unknown`.
 */
import { expect, test } from 'vitest'
import { getAttachmentTypeByMimeType } from './attachment-type'

test.each([
  ['image/png', 'Image'],
  ['image/svg+xml', 'Svg'],
  [' Image/SVG+XML; charset=utf-8', 'Svg'],
  ['video/webm;codecs=vp8', 'Video'],
  ['model/stl', 'Unknown'],
])('%j is shown as %s', (type, kind) => {
  expect(getAttachmentTypeByMimeType(type)).toBe(kind)
})
