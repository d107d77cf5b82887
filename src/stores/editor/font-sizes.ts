import { parseHtml } from './draft-html'
import { TILES } from './tiles/tile-classes'

export const FONT_SIZE_KEYWORDS_TO_PT: Readonly<Record<string, string>> = {
  'xx-small': '7pt',
  'x-small': '8pt',
  small: '10pt',
  medium: '12pt',
  large: '14pt',
  'x-large': '18pt',
  'xx-large': '24pt',
}

const PT_PER_PX = 0.75

/** Rounded: 14 pt are 18.667 px. */
export function toPoints(size: string): string {
  const pixels = /^(\d+(?:\.\d*)?|\.\d+)px$/i.exec(size)?.[1]
  if (pixels) return `${Number((Number(pixels) * PT_PER_PX).toFixed(2))}pt`
  return FONT_SIZE_KEYWORDS_TO_PT[size.toLowerCase()] ?? size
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
