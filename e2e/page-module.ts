import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { build } from 'vite'
import { mendedPage, mendedWorkers } from '../scripts/vite/mended-libraries.ts'

type Output = { output: { fileName: string; code?: string; source?: string | Uint8Array }[] }

/** Serves an empty page that runs one module of the app, for tests that need a browser but not the interface. */
export async function servePageModule(
  entry: string,
  handle: (request: IncomingMessage, response: ServerResponse) => boolean = () => false,
) {
  const { output } = (await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    plugins: mendedPage(),
    worker: { format: 'es', plugins: mendedWorkers },
    build: { write: false, minify: false, rolldownOptions: { input: entry, output: { entryFileNames: 'entry.js' } } },
  })) as unknown as Output
  const files = new Map(output.map(({ fileName, code, source }) => [`/${fileName}`, code ?? source]))

  const server = createServer((request, response) => {
    if (handle(request, response)) return
    const file = files.get(request.url ?? '')
    response.setHeader('Content-Type', file === undefined ? 'text/html' : 'text/javascript')
    response.end(file ?? '<!doctype html><title>Test</title><script type="module" src="/entry.js"></script>')
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
