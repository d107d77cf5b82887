/** The signs of fonts that draw others than the text has: from which code on, and what they are. */
const FONTS: [font: RegExp, signs: [code: number, signs: string][]][] = [
  [
    /^["']?symbol\b/i,
    [
      [0x22, '∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
      [0xa1, 'ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…'],
      [0xc0, 'ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊'],
      [0xe5, '∑'],
    ],
  ],
  [
    /^["']?wingdings["']?\s*(,|$)/i,
    [
      [0x4a, '☺😐☹'],
      [0x6c, '●'],
      [0x6e, '■'],
      [0x6f, '☐'],
      [0xa7, '▪☐'],
      [0xd8, '➢'],
      [0xdf, '←→↑↓'],
      [0xfb, '✗✓☒☑'],
    ],
  ],
]

const TABLES = FONTS.map(([font, runs]) => {
  const signs = runs.flatMap(([code, signs]) => Array.from(signs, (sign, i) => [code + i, sign] as const))
  return { font, signs: new Map(signs) }
})

function findFont(text: Text): string {
  for (let element = text.parentElement; element; element = element.parentElement) {
    const font = element.style.fontFamily || element.getAttribute('face')
    if (font) return font
  }
  return ''
}

/** Where the font goes, "m" would be left of "μ": a thousandfold dose. */
export function writeOutSymbols(root: Element) {
  if (!/symbol|wingdings/i.test(root.innerHTML)) return
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (nodes.nextNode()) {
    const text = nodes.currentNode as Text
    const font = findFont(text)
    const signs = TABLES.find(table => table.font.test(font))?.signs
    // Office programs may move the codes to where no letters are.
    if (signs)
      text.data = text.data.replace(/[!-ÿ\uf021-\uf0ff]/g, sign => signs.get(sign.charCodeAt(0) & 0xff) ?? sign)
  }
}
