import { expect, it, vi } from 'vitest'
import { Environment } from 'src/core/environment'
import { fetchRemotePicture } from './remote-picture'

const OWN = new URL('/avatars/1', new URL(Environment.apiUrl, location.href)).href
const FOREIGN = 'https://evil.example/avatars/1'

it.each([
  ['a picture', OWN, 200, 'image/png', 'secret', 'data:image/png;base64,eA=='],
  ['a picture elsewhere', FOREIGN, 200, 'image/png', null, 'data:image/png;base64,eA=='],
  ['a missing picture', OWN, 404, 'image/png', 'secret', null],
  ['a page in place of a picture', OWN, 200, 'text/html', 'secret', null],
])('%s', async (_, url, status, type, token, expected) => {
  const answer = new Response(new Blob(['x'], { type }), { status, headers: { 'Content-Type': type } })
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(answer)
  expect(await fetchRemotePicture(url, 'id', 'secret')).toBe(expected)
  const headers = new Headers(fetch.mock.lastCall![1]!.headers)
  expect([headers.get('Quorl-Id'), headers.get('Authentication-Token')]).toEqual(['id', token])
})
