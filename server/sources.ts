import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { createServer } from 'vite'

/** Serves the app from its sources; pages follow each change by a socket on the back end's own server. */
export async function serveSources(server: Server) {
  const vite = await createServer({ server: { middlewareMode: true, hmr: { server } } })
  return {
    handle: (request: IncomingMessage, response: ServerResponse) =>
      new Promise<boolean>(resolve => {
        response.once('close', () => resolve(true))
        vite.middlewares(request, response, () => resolve(false))
      }),
    close: () => vite.close(),
  }
}
