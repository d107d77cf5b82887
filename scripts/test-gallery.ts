/*
 * Builds the gallery's test pages, serves them on a free local port and launches Chromium beside
 * them; the caller gets the address, the browser and one function that ends both.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { chromium } from 'playwright-core'
import { serveBuiltApp } from '../server/app.ts'
import { provideTestPages } from './build.ts'
import { CHROMIUM_FLAGS, provideChromium } from './chromium.ts'

/** The built gallery of the interface kit and a browser. It is served like the app, strict page policy included. */
export async function startTestGallery(executablePath = provideChromium()) {
  const folder = await provideTestPages('gallery/vite.config.ts')
  const serve = await serveBuiltApp(folder)
  const server = createServer((request, response) => {
    // Only the bare root is rewritten: "/?a=1" becomes "/gallery/index.html?a=1", while
    // "/assets/x.js" stays as it is.
    request.url = request.url?.replace(/^\/(?=\?|$)/, '/gallery/index.html')
    serve(request, response).then(
      found => found || response.writeHead(404).end(),
      error => response.destroy(error),
    )
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const browser = await chromium.launch({ executablePath, args: CHROMIUM_FLAGS })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    browser,
    async close() {
      // The browser goes first: connections it holds open could keep the server from closing.
      await browser.close()
      server.close()
    },
  }
}
