import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import type { ShellEvents } from 'src/core/desktop/desktop-channels'
import { messageOf } from 'src/core/failures/failures'
import type { Handlers } from './channels'
import { isSameToken, makeToken } from './file-addresses'

export const BRIDGE_PATH = '/desktop-bridge'
const MAX_BYTES = 1 << 30

type Request = { id: number; channel: string; payload?: Record<string, unknown>; binary?: string }

/** A message is the length of its head, the head as JSON, and the bytes of its one binary member, if it has one. */
function pack(head: object, bytes?: Uint8Array): Buffer {
  const text = Buffer.from(JSON.stringify(head))
  const length = Buffer.alloc(4)
  length.writeUInt32LE(text.length)
  return Buffer.concat(bytes ? [length, text, bytes] : [length, text])
}

function unpack(message: Buffer): Request | undefined {
  try {
    const end = 4 + message.readUInt32LE(0)
    const request: Request = JSON.parse(message.toString('utf8', 4, end))
    if (request.binary) request.payload = { ...request.payload, [request.binary]: message.subarray(end) }
    return request
  } catch {
    return undefined
  }
}

/** The shell's end of the line to the page. Only the page that was given the token gets a connection. */
export function createBridge(origin: string, handlers: Handlers) {
  const token = makeToken()
  const server = new WebSocketServer({ noServer: true, maxPayload: MAX_BYTES, perMessageDeflate: false })
  const running = new Set<Promise<unknown>>()
  let page: WebSocket | undefined

  async function answer({ id, channel, payload }: Request): Promise<Buffer> {
    try {
      if (!Object.hasOwn(handlers, channel)) throw new Error(`Unknown channel ${channel}`)
      const handler = handlers[channel as keyof Handlers] as (payload: unknown) => unknown
      const result = await handler(payload)
      return result instanceof Uint8Array ? pack({ id, isBinary: true }, result) : pack({ id, answer: result })
    } catch (error) {
      return pack({ id, error: messageOf(error) })
    }
  }

  function follow(work: Promise<unknown>) {
    running.add(work)
    void work.finally(() => running.delete(work))
  }

  const isPage = ({ headers }: IncomingMessage, given = '') => headers.origin === origin && isSameToken(given, token)

  return {
    token,

    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      if (!isPage(request, request.headers['sec-websocket-protocol'])) {
        socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
        return
      }
      server.handleUpgrade(request, socket, head, connection => {
        // A reloaded page connects anew; its former self has nothing more to say.
        page?.close()
        page = connection
        connection.on('error', () => connection.terminate())
        connection.on('message', (message: Buffer) => {
          const request = unpack(message)
          if (!request) {
            connection.terminate()
            return
          }
          follow(answer(request).then(reply => connection.send(reply)))
        })
      })
    },

    /** One call that carries bytes. They don't take the socket, because the browser reports all that passes it. */
    async receive(request: IncomingMessage, response: ServerResponse) {
      const size = Number(request.headers['content-length'])
      if (!isPage(request, request.headers.authorization) || !(size <= MAX_BYTES)) {
        response.writeHead(403).end()
        return
      }
      const body = Buffer.allocUnsafe(size)
      let filled = 0
      for await (const piece of request) filled += piece.copy(body, filled)
      const call = unpack(body)
      if (call) follow(answer(call).then(reply => response.end(reply)))
      else response.writeHead(400).end()
    },

    emit<E extends keyof ShellEvents>(event: E, payload: ShellEvents[E]) {
      page?.send(pack({ event, answer: payload }))
    },

    /** What the page has asked for is finished first. */
    async close() {
      page?.close()
      await Promise.allSettled(running)
      server.close()
    },
  }
}
