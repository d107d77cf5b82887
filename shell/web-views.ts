/*
 * Listens to one Playwright page and passes on what happens in the frames directly below its main
 * frame to the elements that hold them. A navigation yields address, title and icon; a PDF answer
 * yields its address. A failure takes two events: the failed request leaves an address in a map,
 * and the navigation to the error page that follows reads it from there. Elements are called
 * through optional methods, so one that lacks a method is passed over.
 */
import type { Frame, Page, Request, Response } from 'playwright-core'
import { orNothing } from 'src/core/failures/failures'
import { PDF_MIME } from 'src/core/media/file-types'

type WebView = HTMLElement & {
  openPdf?(url: string): void
  handleFailure?(url: string): void
  handleNavigation?(url: string, title: string, favicons: readonly string[]): void
}

/** The page's rules let no picture of another site in: the icon comes as data. */
async function readIcon(frame: Frame): Promise<string[]> {
  const address = await frame.evaluate(
    () =>
      document.querySelector<HTMLLinkElement>('link[rel~=icon]')?.href ?? new URL('/favicon.ico', location.href).href,
  )
  // Fetched by this process and not inside the frame, so the content rules of the shown site don't
  // apply.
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
  const isView = (frame: Frame) => frame.parentFrame() === page.mainFrame()
  const openPdf = async (response: Response) => {
    const element = await response.frame().frameElement()
    await element.evaluate((view: WebView, url) => view.openPdf?.(url), response.url())
  }
  page.on('response', response => {
    // Playwright gives header names in lower case. The type is compared by its beginning because
    // parameters may follow it.
    const { 'content-type': type = '', 'content-disposition': use = '' } = response.headers()
    if (!type.startsWith(PDF_MIME) || use.startsWith('attachment')) return
    if (response.request().isNavigationRequest() && isView(response.frame()))
      void openPdf(response).catch(() => undefined) // it has moved on
  })
  const failed = new WeakMap<Frame, string>()
  page.on('requestfailed', request => {
    let first: Request = request
    // Walks back to the start of a redirect chain: where A led to B and B to C, and C fails, A is
    // kept.
    for (let before = first.redirectedFrom(); before; before = first.redirectedFrom()) first = before
    if (request.isNavigationRequest() && isView(request.frame())) failed.set(request.frame(), first.url())
  })
  const tellFailure = async (frame: Frame) => {
    const element = await frame.frameElement()
    await element.evaluate((view: WebView, url) => view.handleFailure?.(url), failed.get(frame) ?? '')
  }
  page.on('framenavigated', frame => {
    if (!isView(frame)) return
    // Chromium's error page has an address of its own, which doesn't tell what failed; hence the
    // map.
    const isFailure = frame.url().startsWith('chrome-error:')
    const told = isFailure ? tellFailure(frame) : /^https?:/.test(frame.url()) && follow(frame)
    void Promise.resolve(told).catch(() => undefined) // it has moved on
  })
}
