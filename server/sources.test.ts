/*
 * Serves the app from its sources on a free local port and checks by real requests that pages and
 * the files beside them are found where the built app has them.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { TABRIX_PAGE } from 'src/core/study-search/messages'
import { expect, it } from 'vitest'
import { serveSources } from './sources'

async function serve(work: (url: string) => Promise<void>) {
  // The server must exist before serveSources can take it, so the handler reaches for sources only
  // when a request comes.
  const http = createServer((request, response) => void sources.then(({ handle }) => handle(request, response)))
  const sources = serveSources(http)
  await new Promise<void>(done => http.listen(0, '127.0.0.1', done))
  try {
    await work(`http://127.0.0.1:${(http.address() as AddressInfo).port}`)
  } finally {
    // Runs after a failed check too, so that no watcher keeps the test process busy.
    await (await sources).close()
    http.close()
  }
}

it.each(['/gallery', '/gallery/?lang=de'])('%s: the flags lie beside the page, as in the app', address =>
  serve(async url => {
    const page = await fetch(url + address)
    expect(await page.text()).toContain('/gallery/main.tsx')
    // Resolved against the address after redirects: from /gallery this gives /img/flags/DE.svg,
    // from /gallery/ it would be /gallery/img/flags/DE.svg.
    const flag = await fetch(new URL('img/flags/DE.svg', page.url))
    expect(flag.headers.get('content-type')).toContain('image/svg')
  }),
)

it('the study search is where the built app has it', () =>
  serve(async url => {
    const page = await fetch(url + TABRIX_PAGE)
    const [, script] = /src="([^"]+main\.tsx)/.exec(await page.text())!
    expect(await (await fetch(new URL(script, page.url))).text()).toContain('QidoRootStore')
  }))
