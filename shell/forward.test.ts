/*
 * Runs the proxy from `forwardTo` between real HTTP servers on the loopback address. `listen`
 * starts each server and notes it in `servers`, which the hook after each test empties. One test
 * sends a large PUT and a socket message through the front server to a target that echoes them,
 * the other points the proxy at a port where nobody listens any more.
 */
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { forwardTo } from './forward'

const servers: Server[] = []
async function listen(onRequest: RequestListener) {
  const server = createServer(onRequest)
  servers.push(server)
  // Port 0 lets the system pick a free one, so the number is known only once the server listens.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return { server, port: (server.address() as AddressInfo).port }
}
afterEach(() => {
  for (const server of servers.splice(0)) {
    // `close` alone would leave connections in use open.
    server.closeAllConnections()
    server.close()
  }
})

test('requests and sockets reach the server of the app as they were sent', async () => {
  const target = await listen((request, response) => {
    response.writeHead(201, { 'Set-Cookie': ['a=1', 'b=2'], 'X-Seen': `${request.method} ${request.url}` })
    request.pipe(response)
  })
  const sockets = new WebSocketServer({ server: target.server })
  sockets.on('connection', (socket, { url }) =>
    socket.on('message', (text: Buffer) => socket.send(`${url} ${text.toString()}`)),
  )
  const app = forwardTo(new URL(`http://127.0.0.1:${target.port}`))
  const front = await listen(app.request)
  front.server.on('upgrade', app.upgrade)

  // Too large for one chunk, so the body has to be streamed in both directions.
  const body = 'x'.repeat(1_000_000)
  const response = await fetch(`http://127.0.0.1:${front.port}/api/a?b=%20c`, { method: 'PUT', body })
  expect([response.status, response.headers.get('x-seen'), response.headers.getSetCookie()]).toEqual([
    201,
    'PUT /api/a?b=%20c',
    ['a=1', 'b=2'],
  ])
  expect(await response.text()).toBe(body)

  const socket = new WebSocket(`ws://127.0.0.1:${front.port}/socket.io/?x=1`)
  socket.on('open', () => socket.send('hello'))
  expect(String(await new Promise(resolve => socket.on('message', resolve)))).toBe('/socket.io/?x=1 hello')
  socket.terminate()
})

test('a server that is away answers 502', async () => {
  // Listening first yields a port that is sure to refuse connections once the server has closed.
  const gone = await listen(() => undefined)
  gone.server.close()
  const front = await listen(forwardTo(new URL(`http://127.0.0.1:${gone.port}`)).request)
  expect((await fetch(`http://127.0.0.1:${front.port}/`)).status).toBe(502)
})
