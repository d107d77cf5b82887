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

/** Office programs may move the codes to where no letters are. */
const CODES = /[!-ÿ\uf021-\uf0ff]/g
/** Once written out, a sign is not taken for another one. */
export const TYPED_CODES = /[!-~\uf021-\uf0ff]/g

const NAMED = ['style', 'face'].flatMap(name => [`[${name}*="symbol" i]`, `[${name}*="wingdings" i]`]).join()

function writeOut(root: Element, codes: RegExp, replace: (text: Text, signs: string) => void) {
  const fonts = new Map<Node | null, string>()
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT + NodeFilter.SHOW_TEXT)
  for (let node: Node | null = root; node; node = nodes.nextNode()) {
    const font = fonts.get(node.parentNode) ?? ''
    if (node.nodeType !== Node.TEXT_NODE) {
      const element = node as HTMLElement
      fonts.set(element, element.style?.fontFamily || element.getAttribute('face') || font)
      continue
    }
    const text = node as Text
    const signs = TABLES.find(table => table.font.test(font))?.signs
    const written = signs && text.data.replace(codes, sign => signs.get(sign.charCodeAt(0) & 0xff) ?? sign)
    if (written && written !== text.data) replace(text, written)
  }
}

/** Where the font goes, "m" would be left of "μ": a thousandfold dose. */
export function writeOutSymbols(root: Element, codes = CODES) {
  if (root.querySelector(NAMED)) writeOut(root, codes, (text, signs) => void (text.data = signs))
}

/** The same while somebody writes in such a font, which other devices may lack. */
export function writeOutTypedSymbols(body: Element, replace: (text: Text, signs: string) => void) {
  for (const element of body.querySelectorAll('[style*="symbol" i], [style*="wingdings" i]')) {
    writeOut(element, TYPED_CODES, replace)
  }
}
