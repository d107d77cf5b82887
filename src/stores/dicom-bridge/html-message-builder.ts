import { type TextKey, translate } from 'src/core/language/i18n'

type Line = { bold?: boolean; suffix?: string } & ({ text: TextKey } | { text: string; preventTranslate: true })

/** Writes a short message line by line. What comes from elsewhere, such as a name, stays text. */
export class HtmlMessageBuilder {
  private readonly lines: HTMLElement[] = []

  addTextNewLine({ bold, suffix = '', ...line }: Line): this {
    const text = 'preventTranslate' in line ? line.text : translate(line.text)
    const paragraph = document.createElement('p')
    const target = bold ? paragraph.appendChild(document.createElement('strong')) : paragraph
    target.textContent = text.trim() + suffix.trim()
    this.lines.push(paragraph)
    return this
  }

  addEmptyNewLine(): this {
    const paragraph = document.createElement('p')
    paragraph.append(document.createElement('br')) // without it, nobody sees the line
    this.lines.push(paragraph)
    return this
  }

  build(): string {
    return this.lines.map(line => line.outerHTML).join('')
  }
}
