import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { createServer } from 'vite'

/** Serves the app from its sources; pages follow each change by a socket on the back end's own server. */
export async function serveSources(server: Server) {
  const vite = await createServer({
    server: { middlewareMode: true, hmr: { server }, watch: { ignored: ['**/.build/**', '**/.data/**'] } },
  })
  return {
    handle: (request: IncomingMessage, response: ServerResponse) =>
      new Promise<boolean>(resolve => {
        // The pages of the gallery, for people who work on the app.
        request.url = request.url?.replace(/^\/gallery(\/files)?(?=\?|$)/, '$&/')
        response.once('close', () => resolve(true))
        vite.middlewares(request, response, () => resolve(false))
      }),
    close: () => vite.close(),
  }
}
