import type { Frame, Page } from 'playwright-core'
import { orNothing } from 'src/core/failures'

type WebView = HTMLElement & {
  handleNavigation?(url: string, title: string, favicons: readonly string[]): void
}

/** The page's rules let no picture of another site in: the icon comes as data. */
async function readIcon(frame: Frame): Promise<string[]> {
  const address = await frame.evaluate(
    () =>
      document.querySelector<HTMLLinkElement>('link[rel~=icon]')?.href ?? new URL('/favicon.ico', location.href).href,
  )
  const answer = await fetch(address)
  const type = answer.headers.get('content-type') ?? ''
  if (!answer.ok || !type.startsWith('image/')) return []
  return [`data:${type};base64,${Buffer.from(await answer.arrayBuffer()).toString('base64')}`]
}

/** Tells the app's browser elements which pages they show. */
export function followWebViews(page: Page) {
  const follow = async (frame: Frame) => {
    await frame.waitForLoadState('domcontentloaded')
    const [title, icons] = [await frame.title(), (await orNothing(() => readIcon(frame))) ?? []]
    const element = await frame.frameElement()
    await element.evaluate((view: WebView, [url, title, icons]) => view.handleNavigation?.(url, title, icons), [
      frame.url(),
      title,
      icons,
    ] as [string, string, string[]])
  }
  page.on('framenavigated', frame => {
    const isShown = frame.parentFrame() === page.mainFrame() && /^https?:/.test(frame.url())
    if (isShown) void follow(frame).catch(() => undefined) // it has moved on
  })
}
