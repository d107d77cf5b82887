import { readdirSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, parse, relative, resolve } from 'node:path'
import { build } from 'vite'
import { provideTestPage } from '../scripts/build.ts'
import { mendedPage, mendedWorkers } from '../scripts/vite/mended-libraries.ts'

/** Serves an empty page that runs one module of the app, for tests that need a browser but not the interface. */
export async function servePageModule(
  entry: string,
  handle: (request: IncomingMessage, response: ServerResponse) => boolean = () => false,
) {
  const folder = await provideTestPage(parse(entry).name, outDir =>
    build({
      configFile: false,
      publicDir: false,
      logLevel: 'warn',
      resolve: { tsconfigPaths: true },
      plugins: mendedPage(),
      worker: { format: 'es', plugins: mendedWorkers },
      build: {
        outDir: resolve(outDir),
        minify: false,
        reportCompressedSize: false,
        rolldownOptions: { input: entry, output: { entryFileNames: 'entry.js' } },
      },
    }),
  )
  const names = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(file => file.isFile())
  const files = new Map(
    names.map(({ parentPath, name }) => {
      const path = join(parentPath, name)
      return [`/${relative(folder, path)}`, readFileSync(path)]
    }),
  )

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
