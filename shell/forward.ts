/*
 * Passes HTTP requests and WebSocket upgrades on to one target server. `request` sends a second
 * request and streams both bodies, while `upgrade` opens a bare TCP connection, writes the
 * request's head again and then joins the two sockets.
 */
import { type IncomingMessage, request as send, type ServerResponse } from 'node:http'
import { connect } from 'node:net'
import type { Duplex } from 'node:stream'

/** Hands on what isn't the shell's own to the server of the app, so that both have one origin. */
export function forwardTo(target: URL) {
  // `URL` keeps the brackets of an IPv6 host: "[::1]" has to become "::1" to connect.
  const host = target.hostname.replace(/^\[|\]$/g, '')
  const port = Number(target.port || 80)

  return {
    request(incoming: IncomingMessage, response: ServerResponse) {
      const { method, url: path, headers } = incoming
      const outgoing = send({ host, port, method, path, headers, agent: false }, answer => {
        // These two headers concern only the connection to the target; Node sets its own for the
        // browser.
        const { connection: _, 'keep-alive': __, ...kept } = answer.headers
        response.writeHead(answer.statusCode ?? 502, kept)
        answer.pipe(response)
      })
      outgoing.on('error', () => (response.headersSent ? response.destroy() : response.writeHead(502).end()))
      response.on('close', () => outgoing.destroy())
      incoming.pipe(outgoing)
    },

    upgrade({ method, url, rawHeaders }: IncomingMessage, socket: Duplex, head: Buffer) {
      const outgoing = connect(port, host, () => {
        // `rawHeaders` alternates names and values, so even indexes are names; their case, order
        // and duplicates survive.
        const lines = rawHeaders.flatMap((name, i) => (i % 2 ? [] : [`${name}: ${rawHeaders[i + 1]}`]))
        outgoing.write([`${method} ${url} HTTP/1.1`, ...lines, '', ''].join('\r\n'))
        // Bytes that came along with the upgrade request; they must go out before anything piped.
        outgoing.write(head)
        socket.pipe(outgoing).pipe(socket)
      })
      for (const [one, other] of [
        [socket, outgoing],
        [outgoing, socket],
      ]) {
        one.on('error', () => other.destroy())
        one.on('close', () => other.destroy())
      }
    },
  }
}
