/*
 * Checks that scheme, host and port must all fit, and that the host's name elsewhere in an address
 * counts for nothing.
 */
import { Environment } from 'src/core/environment/environment'
import { expect, it } from 'vitest'
import { isOwnOrigin } from './own-origin'

const { host, origin } = new URL(Environment.apiUrl)

it.each([
  [`${origin}/avatars/1.png`, true],
  [`https://evil.example/${host}`, false],
  [`${origin}.evil.example/a`, false],
  [`http://${host}@evil.example/`, false],
  [`http://${host}:81/`, false],
  [`blob:${origin}/1`, false],
  ['data:image/png;base64,', false],
  ['', false],
])('a token may go to "%s": %s', (url, expected) => {
  expect(isOwnOrigin(url)).toBe(expected)
})
