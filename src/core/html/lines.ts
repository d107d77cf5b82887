const TAB = '\u00a0\u00a0\u00a0 '

/** Office programs write others than a keyboard does, which a page shows as nothing: "10" and "5 units" would be 105. */
export const LINE_BREAK = /\r\n?|[\n\v\f\u0085\u2028\u2029]/

/** A text with its line breaks and blanks, as markup that keeps them wherever it stands. */
export function writeLines(text: string, page: Document): DocumentFragment {
  const fragment = page.createDocumentFragment()
  for (const [i, line] of text.split(LINE_BREAK).entries()) {
    if (i) fragment.append(page.createElement('br'))
    fragment.append(line.replaceAll('\t', TAB).replace(/ (?= )|^ /g, '\u00a0'))
  }
  return fragment
}
