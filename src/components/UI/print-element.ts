import { fitPage, loosenAddresses } from 'src/core/html/fit-page'
import { keepNumbersWhole } from 'src/core/html/whole-numbers'
import type { Palette } from 'src/core/theme/palettes'
import { applyTheme } from './theme'

/** Within the margins, on the narrowest paper that is in use. */
const PAPER_WIDTH_MM = 190
const PIXELS_PER_MM = 96 / 25.4

const PAPER_STYLE = '@page { margin: 10mm; }'
const PAGE_STYLE = `
  * { print-color-adjust: exact; -webkit-print-color-adjust: exact; }
  html, body { height: auto; overflow: visible; background: none; }
  body > * { max-height: none !important; overflow: visible !important; mask: none !important; }
`

const settle = (element: Node) =>
  new Promise(resolve => {
    element.addEventListener('load', resolve, { once: true })
    element.addEventListener('error', resolve, { once: true })
  })

function openFrame(): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.style.cssText = `position:fixed;width:${PAPER_WIDTH_MM}mm;height:0;border:0;visibility:hidden`
  document.body.append(frame)
  return frame
}

/** What is wider than the paper is made smaller: nobody can scroll there. */
async function print(frame: HTMLIFrameElement) {
  const [page, view] = [frame.contentDocument!, frame.contentWindow!]
  page.head.append(Object.assign(page.createElement('style'), { textContent: PAPER_STYLE }))
  page.title = document.title
  await Promise.all(Array.from(page.images, picture => picture.decode().catch(() => undefined)))
  await page.fonts.ready
  loosenAddresses(page.body)
  keepNumbersWhole(page.body)
  fitPage(page.body, PAPER_WIDTH_MM * PIXELS_PER_MM, (element, scale) => (element.style.zoom = String(scale)))
  view.addEventListener('afterprint', () => frame.remove(), { once: true })
  view.print()
}

/** Prints a copy of an element, also of what is folded away in it; `palettes` are those of the light look, since paper is white. */
export async function printElement(element: HTMLElement, palettes: Palette): Promise<void> {
  const frame = openFrame()
  const page = frame.contentDocument!
  page.documentElement.lang = document.documentElement.lang
  applyTheme(palettes, false, page)

  const styles = Array.from(document.querySelectorAll('style, link[rel="stylesheet"]'), style =>
    page.importNode(style, true),
  )
  const arrivals = styles.filter(({ tagName }) => tagName === 'LINK').map(settle)
  const pageStyle = page.createElement('style')
  pageStyle.textContent = PAGE_STYLE
  page.head.append(...styles, pageStyle)
  page.body.append(page.importNode(element, true))
  await Promise.all(arrivals)
  await print(frame)
}

/** Prints a page that is written out whole. */
export async function printPage(html: string): Promise<void> {
  const frame = openFrame()
  const arrival = settle(frame)
  frame.srcdoc = html
  await arrival
  await print(frame)
}
