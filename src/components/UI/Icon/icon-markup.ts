import { getGlyph, type IconName } from './glyph'

/** A glyph as text, for libraries that want their icons as markup, such as HugeRTE. */
export function iconMarkup(name: IconName, size = 24): string {
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" ` +
    'stroke="currentColor" stroke-width="1.25" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">' +
    `<path vector-effect="non-scaling-stroke" d="${getGlyph(name)}"/></svg>`
  )
}
