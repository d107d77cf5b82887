import type { Page } from 'playwright-core'
import { borrow } from './page-state.ts'

/** Leaves the page no way to other devices but the relay at this port, until the test ends. */
export function allowOnlyRelay(page: Page, port: number) {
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
  return borrow(page, `(${String(change)})(${port})`)
}
