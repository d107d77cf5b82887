import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { serveSources } from './sources'

it.each(['/gallery', '/gallery/?lang=de'])('%s: the flags lie beside the page, as in the app', async address => {
  const http = createServer((request, response) => void sources.then(({ handle }) => handle(request, response)))
  const sources = serveSources(http)
  await new Promise<void>(done => http.listen(0, '127.0.0.1', done))
  try {
    const page = await fetch(`http://127.0.0.1:${(http.address() as AddressInfo).port}${address}`)
    expect(await page.text()).toContain('/gallery/main.tsx')
    const flag = await fetch(new URL('img/flags/DE.svg', page.url))
    expect(flag.headers.get('content-type')).toContain('image/svg')
  } finally {
    await (await sources).close()
    http.close()
  }
})
