import { NAMED_SIZES } from 'src/core/html/readable'
import { parseHtml } from './draft-html'
import { TILES } from './tiles/tile-classes'

const PT_PER_PX = 0.75

/** Rounded: 14 pt are 18.667 px, and words stand for whole points. */
export function toPoints(size: string): string {
  const pixels = /^(\d+(?:\.\d*)?|\.\d+)px$/i.exec(size)?.[1]
  if (pixels) return `${Number((Number(pixels) * PT_PER_PX).toFixed(2))}pt`
  const named = NAMED_SIZES[size.toLowerCase()]
  return named ? `${Math.round(named * PT_PER_PX)}pt` : size
}

/** Pixels and words mean another size on each device; tiles keep theirs. */
export function convertFontSizesToPt(html: string): string {
  if (!/font-size\s*:/i.test(html)) return html
  const body = parseHtml(html)
  for (const element of body.querySelectorAll<HTMLElement>('[style]')) {
    const { style } = element
    if (!style.fontSize || element.closest(TILES)) continue
    style.setProperty('font-size', toPoints(style.fontSize), style.getPropertyPriority('font-size'))
  }
  return body.innerHTML
}
