/*
 * Builds the test pages, holds the output in memory and serves it over HTTP from a free local
 * port. A request goes first to the caller's handler, then to the built files by exact path;
 * whatever is left gets the HTML page that loads the chosen module.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, relative } from 'node:path'
import { provideTestPages } from '../scripts/build.ts'
import type { PageModule } from './pages.config.ts'

/** Serves an empty page that runs one module of the app, for tests that need a browser but not the interface. */
export async function servePageModule(
  page: PageModule,
  handle: (request: IncomingMessage, response: ServerResponse) => boolean = () => false,
) {
  const folder = await provideTestPages('e2e/pages.config.ts')
  const names = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(file => file.isFile())
  // Keys are request paths: the page `e2e/link-page.ts` is found under `/e2e/link-page.ts.js`,
  // just as the script tag below asks for it.
  const files = new Map(
    names.map(({ parentPath, name }) => {
      const path = join(parentPath, name)
      return [`/${relative(folder, path)}`, readFileSync(path)]
    }),
  )

  const server = createServer((request, response) => {
    // Returning true means the handler has taken over the response, so nothing more may be written
    // to it.
    if (handle(request, response)) return
    const file = files.get(request.url ?? '')
    response.setHeader('Content-Type', file === undefined ? 'text/html' : 'text/javascript')
    response.end(file ?? `<!doctype html><title>Test</title><script type="module" src="/${page}.js"></script>`)
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    close() {
      // `close` alone only stops new connections and would wait for those still in use.
      server.closeAllConnections()
      server.close()
    },
  }
}
