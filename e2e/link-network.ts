import type { Page } from 'playwright-core'
import type { Links } from './link-page.ts'

declare const links: Links

type Signal = { type: string; payload: { userId: string; deviceId: string } }

export const LINK_USER = '1'.repeat(16)

/** Plays the signalling server for pages that run `link-page.ts`, the devices of one user. */
export class LinkNetwork {
  readonly online = new Map<string, Page>()

  /** Hands over each signal, at once and in order unless a test wants it otherwise. */
  carry: (signal: Signal, deliver: () => void) => unknown = (_signal, deliver) => deliver()

  async join(page: Page, deviceId: string) {
    await page.exposeFunction('signal', (type: string, { deviceId: to, ...payload }: Signal['payload']) => {
      const signal = { type, payload: { ...payload, userId: LINK_USER, deviceId } }
      this.carry(signal, () => {
        const target = this.online.get(to)
        target?.evaluate(({ type, payload }) => links.hear(type, payload as never), signal).catch(() => undefined)
      })
    })
    await page.evaluate(([userId, deviceId]) => links.begin(userId, deviceId), [LINK_USER, deviceId])
    this.online.set(deviceId, page)
  }
}
