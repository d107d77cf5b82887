const ENTITIES: [RegExp, string][] = [
  [/&nbsp;/gi, ' '],
  [/&amp;/gi, '&'],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
]

/** What the search index holds of a qmail: its text and the names of its files, with " | " where a tag or a name ends. */
export function getSearchText(html: string, fileNames: string): string {
  const text = ENTITIES.reduce(
    (result, [entity, character]) => result.replace(entity, character),
    `${html} ${fileNames}`,
  )
  // Behind the last ">" no tag can end: looking for one there from every "<" would take for ever on a text full of them.
  const end = text.lastIndexOf('>') + 1
  return (text.slice(0, end).replace(/<[^>]+>/g, '|') + text.slice(end))
    .split('|')
    .map(part => part.trim())
    .filter(Boolean)
    .join(' | ')
}

/** The words of the phrase in this order, side by side; the last may be the beginning of a longer one. */
export const getMatchExpression = (phrase: string) => `"${phrase.toLowerCase().replaceAll('"', '""')}"*`
