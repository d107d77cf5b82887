const ENTITIES: [RegExp, string][] = [
  [/&nbsp;/gi, ' '],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
  [/&amp;/gi, '&'],
]

/** What the search index holds of a qmail: its text and the names of its files, with " | " where a tag or a name ends. */
export function getSearchText(html: string, fileNames: string): string {
  const source = `${html} ${fileNames}`
  // Behind the last ">" no tag can end: looking for one there from every "<" would take for ever on a text full of them.
  const end = source.lastIndexOf('>') + 1
  const text = source.slice(0, end).replace(/<[^>]+>/g, '|') + source.slice(end)
  // Only now: a decoded "<" is one that somebody wrote ("below < 7.0"), and no tag begins there.
  return ENTITIES.reduce((result, [entity, character]) => result.replace(entity, character), text)
    .split('|')
    .map(part => part.trim())
    .filter(Boolean)
    .join(' | ')
}

/**
 * The words of the phrase in this order, side by side; the last may be the beginning of a longer one. A null character
 * would end the expression before its closing quotation mark.
 */
export const getMatchExpression = (phrase: string) =>
  `"${phrase.toLowerCase().replaceAll('\0', ' ').replaceAll('"', '""')}"*`
