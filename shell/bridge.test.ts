import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { createBridge } from './bridge'
import type { Handlers } from './channels'

const ORIGIN = 'http://localhost:4510'

test('only the page that knows the token, from the app’s origin, gets a connection', async () => {
  const bridge = createBridge(ORIGIN, {} as Handlers)
  const server = createServer().on('upgrade', bridge.upgrade)
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const connect = (token: string, origin?: string) =>
    new Promise(resolve => {
      const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`, token, { origin })
      socket.on('open', () => resolve('open'))
      socket.on('unexpected-response', (_, response) => resolve(response.statusCode))
      socket.on('error', () => undefined)
    })
  const answers = [
    await connect(bridge.token, ORIGIN),
    await connect(bridge.token, 'https://evil.example'),
    await connect(bridge.token),
    await connect('0'.repeat(64), ORIGIN),
    await connect('0', ORIGIN),
  ]
  await bridge.close()
  server.closeAllConnections()
  server.close()
  expect(answers).toEqual(['open', 403, 403, 403, 403])
})
