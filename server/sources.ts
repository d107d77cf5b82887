import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { createServer } from 'vite'
import { TABRIX_PAGE } from 'src/core/study-search/messages'

/** Serves the app from its sources; pages follow each change by a socket on the back end's own server. */
export async function serveSources(server: Server) {
  const vite = await createServer({
    server: { middlewareMode: true, hmr: { server }, watch: { ignored: ['**/.build/**', '**/.data/**'] } },
  })
  return {
    handle: (request: IncomingMessage, response: ServerResponse) =>
      new Promise<boolean>(resolve => {
        response.once('close', () => resolve(true))
        const search = request.url!.replace(TABRIX_PAGE, '/study-query/index.html')
        if (search !== request.url) return response.writeHead(302, { Location: search }).end()
        // The pages of the gallery, for people who work on the app. They find pictures where the app does: beside them.
        const slash = /^(\/gallery(?:\/files)?)\/(?=\?|$)/
        if (slash.test(request.url!))
          return response.writeHead(302, { Location: request.url!.replace(slash, '$1') }).end()
        request.url = request.url!.replace(/^\/gallery(\/files)?(?=\?|$)/, '$&/')
        vite.middlewares(request, response, () => resolve(false))
      }),
    close: () => vite.close(),
  }
}
