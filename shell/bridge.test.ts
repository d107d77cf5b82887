/*
 * Puts a bridge behind a real HTTP server and knocks with five pairs of token and origin, each
 * once as a WebSocket and once as a POST. Only the right token from the right origin gets an
 * answer; the other four are refused with 403 both ways.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { createBridge } from './bridge'
import type { Handlers } from './channels'

const ORIGIN = 'http://localhost:4510'

test('only the page that knows the token, from the app’s origin, is heard', async () => {
  const bridge = createBridge(ORIGIN, { GetDebugState: () => true } as Partial<Handlers> as Handlers)
  const server = createServer((request, response) => void bridge.receive(request, response))
  server.on('upgrade', bridge.upgrade)
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  const connect = (token: string, origin?: string) =>
    new Promise(resolve => {
      // The token travels as the subprotocol, which is the header that the bridge's upgrade reads.
      const socket = new WebSocket(`ws://127.0.0.1:${port}`, token, { origin })
      socket.on('open', () => resolve('open'))
      socket.on('unexpected-response', (_, response) => resolve(response.statusCode))
      socket.on('error', () => undefined)
    })
  const call = JSON.stringify({ id: 1, channel: 'GetDebugState' })
  const post = async (authorization: string, origin?: string) => {
    const headers = { authorization, ...(origin && { origin }) }
    // The call is 34 ASCII characters long, so its little-endian length is 34, 0, 0, 0 and fits
    // the first byte.
    const body = Buffer.concat([Buffer.from([call.length, 0, 0, 0]), Buffer.from(call)])
    const response = await fetch(`http://127.0.0.1:${port}`, { method: 'POST', headers, body })
    // Drops the reply's own four length bytes.
    return response.ok ? (await response.text()).slice(4) : response.status
  }
  const knocks: [string, string?][] = [
    [bridge.token, ORIGIN],
    [bridge.token, 'https://evil.example'],
    [bridge.token],
    ['0'.repeat(64), ORIGIN],
    ['0', ORIGIN],
  ]
  const answers = []
  for (const knock of knocks) answers.push([await connect(...knock), await post(...knock)])
  await bridge.close()
  // Connections that fetch keeps alive would hold the server open.
  server.closeAllConnections()
  server.close()
  expect(answers).toEqual([['open', '{"id":1,"answer":true}'], ...Array(4).fill([403, 403])])
})
