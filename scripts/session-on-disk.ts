/*
 * Opens a browser that keeps its profile in a folder, and signs a demo account in on a new page of
 * it.
 */
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { CHROMIUM_FLAGS, provideChromium } from './chromium.ts'
import { sendLogin, solveCaptcha } from './sign-in.ts'
import { DEMO_PASSWORD, type TestApp } from './test-app.ts'

/** A browser of its own with a profile on the disk: a private one would keep all files in memory. */
export async function openDevice(profile: string, executablePath = provideChromium()): Promise<BrowserContext> {
  return chromium.launchPersistentContext(profile, {
    executablePath,
    args: CHROMIUM_FLAGS,
    locale: 'en-US',
  })
}

/**
 * The user is the start of a demo account's name. The first match is taken, and there has to be
 * one.
 */
export async function openSession(device: BrowserContext, { server }: TestApp, user: string): Promise<Page> {
  const { username } = server.demoAccounts.find(account => account.username.startsWith(user))!
  const page = await device.newPage()
  page.on('dialog', dialog => void dialog.accept().catch(() => undefined))
  await page.goto(server.url)
  // Storage belongs to an origin, so the page has to be open before this is set.
  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  await sendLogin(page, username, DEMO_PASSWORD)
  await solveCaptcha(page, server.url)
  await page.waitForFunction(() => globalThis.root?.sessionsStore.cActiveSession?.oRegisteredToSocket)
  return page
}
