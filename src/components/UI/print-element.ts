import type { Palette } from 'src/core/theme/palettes'
import { applyTheme } from './theme'

const PAGE_STYLE = `
  @page { margin: 10mm; }
  * { print-color-adjust: exact; -webkit-print-color-adjust: exact; }
  html, body { height: auto; overflow: visible; background: none; }
  body > * { max-height: none !important; overflow: visible !important; mask: none !important; }
`

const settle = (element: Node) =>
  new Promise(resolve => {
    element.addEventListener('load', resolve, { once: true })
    element.addEventListener('error', resolve, { once: true })
  })

/** Prints a copy of an element, also of what is folded away in it; `palettes` are those of the light look, since paper is white. */
export async function printElement(element: HTMLElement, palettes: Palette): Promise<void> {
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0;visibility:hidden'
  document.body.append(frame)
  const [page, view] = [frame.contentDocument!, frame.contentWindow!]
  page.title = document.title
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
  await Promise.all([...arrivals, ...Array.from(page.images, picture => picture.decode().catch(() => undefined))])
  await page.fonts.ready

  view.addEventListener('afterprint', () => frame.remove(), { once: true })
  view.print()
}
