import { LINE_BREAK } from './lines'

/** Breaks a text into lines that are no wider than they may be: between words where there are blanks. */
export function wrapText(text: string, width: number, maxLines: number, measure: (text: string) => number): string[] {
  const lines: string[] = []
  for (const line of text.split(LINE_BREAK)) {
    let rest = ''
    for (const word of line.replaceAll('\t', '    ').split(/(?<=\s)(?=\S)/)) {
      if (measure((rest + word).trimEnd()) <= width) {
        rest += word
        continue
      }
      if (rest) lines.push(rest)
      rest = ''
      for (const letter of word) {
        if (rest && measure(rest + letter) > width) {
          lines.push(rest)
          rest = ''
        }
        rest += letter
      }
      if (lines.length >= maxLines) return lines.slice(0, maxLines)
    }
    lines.push(rest)
    if (lines.length >= maxLines) return lines.slice(0, maxLines)
  }
  return lines
}
