import type { Page } from 'playwright-core'

/** Leaves the page no way to other devices but the relay at this port. */
export async function allowOnlyRelay(page: Page, port: number) {
  const change = (port: number) => {
    globalThis.RTCPeerConnection = class extends RTCPeerConnection {
      constructor({ iceServers = [], ...configuration }: RTCConfiguration = {}) {
        const servers = iceServers.map(server => ({
          ...server,
          urls: [server.urls].flat().map(url => url.replace(/:\d+(?=\?|$)/, `:${port}`)),
        }))
        super({ ...configuration, iceServers: servers, iceTransportPolicy: 'relay' })
      }
    }
  }
  await page.addInitScript(change, port)
  await page.evaluate(change, port)
}
