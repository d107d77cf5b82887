import type { LookupAddress } from 'node:dns'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createForeignSites } from './foreign-sites'

/** This machine, once as if it were a public one. */
const [PUBLIC, PRIVATE] = ['127.0.0.2', '127.0.0.1']
const NAMES: Record<string, string[]> = {
  'open.example.org': [PUBLIC],
  'both.example.org': [PRIVATE, PUBLIC],
  'ward.example.org': [PRIVATE],
}

vi.mock('node:dns', () => ({
  lookup: (name: string, _: unknown, answer: (error: null, found: LookupAddress[]) => void) =>
    answer(
      null,
      NAMES[name].map(address => ({ address, family: 4 })),
    ),
}))
vi.mock('src/core/addresses/public-address', async original => {
  const { isPublicAddress } = await original<typeof import('src/core/addresses/public-address')>()
  return { isPublicAddress: (url: string) => url.includes(PUBLIC) || isPublicAddress(url) }
})

let server: Server
const asked: string[] = []
beforeAll(async () => {
  server = createServer(({ url, socket }, response) => {
    asked.push(socket.localAddress!)
    if (url === '/page') response.end('Nodules')
    else response.writeHead(302, { Location: `http://${url!.slice(1)}` }).end()
  })
  await new Promise<void>(resolve => server.listen(0, '0.0.0.0', resolve))
})
afterAll(() => server.close())

it.each([
  ['open.example.org', '/page', 'Nodules', [PUBLIC]],
  ['both.example.org', '/page', 'Nodules', [PUBLIC]],
  ['ward.example.org', '/page', null, []],
  ['open.example.org', '/open.example.org:PORT/page', 'Nodules', [PUBLIC, PUBLIC]],
  ['open.example.org', '/ward.example.org:PORT/page', null, [PUBLIC]],
  ['open.example.org', `/${PRIVATE}:PORT/page`, null, [PUBLIC]],
])('of %s%s a card says %s, and nothing private is asked', async (name, path, text, hosts) => {
  asked.length = 0
  const port = String((server.address() as AddressInfo).port)
  const file = await createForeignSites().ReadForeignSite({
    url: `http://${name}:${port}${path.replace('PORT', port)}`,
    limit: 100,
  })
  expect(file && Buffer.from(file.content, 'base64').toString()).toBe(text)
  expect(asked).toEqual(hosts)
})
