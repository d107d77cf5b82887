const TAB = '\u00a0\u00a0\u00a0 '

/** A text with its line breaks and blanks, as markup that keeps them wherever it stands. */
export function writeLines(text: string, page: Document): DocumentFragment {
  const fragment = page.createDocumentFragment()
  for (const [i, line] of text.split(/\r\n?|\n/).entries()) {
    if (i) fragment.append(page.createElement('br'))
    fragment.append(line.replaceAll('\t', TAB).replace(/ (?= )|^ /g, '\u00a0'))
  }
  return fragment
}
