/*
 * Checks how an image is cut out of a multipart answer, by passing text through as bytes.
 */
import { expect, test } from 'vitest'
import { unwrapAnswer } from './remote-image'

const unwrap = (body: string, type: string) =>
  new TextDecoder().decode(unwrapAnswer(new TextEncoder().encode(body).buffer, type))

// Other types pass untouched, even with a boundary inside. Blank lines within the image must not
// cut it short.
test.each([
  ['application/dicom', 'DICM\r\n\r\n--b--', 'DICM\r\n\r\n--b--'],
  [
    'multipart/related; type="application/dicom"; boundary=b',
    '--b\r\nA: 1\r\n\r\nDI\r\n\r\nCM\r\n--b--\r\n',
    'DI\r\n\r\nCM',
  ],
  ['Multipart/Related;boundary="b b";type=x', '\r\n--b b\r\nA: 1\r\n\r\nDICM\r\n--b b--', 'DICM'],
])('an answer of the type %s', (type, body, image) => {
  expect(unwrap(body, type)).toBe(image)
})

// Nothing at all, no blank line after headers, and no closing boundary.
test.each(['', '--b--', '--b\r\nA: 1\r\n\r\nDICM'])('an answer without an image: %j', body => {
  expect(() => unwrap(body, 'multipart/related; boundary=b')).toThrow('no image')
})
