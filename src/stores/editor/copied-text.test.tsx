/*
 * Feeds small pieces of copied HTML through `readCopiedText` and compares the markup that comes
 * out, letter by letter. The step that builds the content element is replaced by parsing and
 * `makeReadable`, so the joining of looks works on their result.
 */
import { expect, it, vi } from 'vitest'
import { makeReadable } from 'src/core/html/readable'
import { readCopiedText } from './copied-text'
import { parseHtml } from './draft-html'

// Vitest lifts this above the imports; `parseHtml` and `makeReadable` are touched only once the
// function is called, when they are loaded.
vi.mock('../chat/clean-content', () => ({
  createContentElement: async (html: string) => {
    const element = parseHtml(html)
    await makeReadable(element)
    return element
  },
}))
// Only browsers know all colours.
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ fillStyle: '' } as CanvasRenderingContext2D)

/**
 * No text colour: black on a ground is dropped from a span.
 */
const YELLOW = 'background-color: rgb(255, 255, 0);'
/**
 * White stays, as only black is dropped.
 */
const BLACK = 'background-color: rgb(0, 0, 0); color: rgb(255, 255, 255);'

// Each row holds a title, the copied HTML and the expected one. Sizes end in points: 18.667px ×
// 0.75 gives 14pt. A link keeps its ground in a span inside it, even where the ground around it is
// the same.
it.each([
  [
    'marked words, of which some are bold',
    '<span style="background-color: #ffff00">Take <strong>5 mg</strong></span>',
    `<span style="${YELLOW}">Take <strong>5 mg</strong></span>`,
  ],
  [
    'a part of them',
    'Take <strong style="background-color: #ffff00; color: #000000; line-height: normal">5 mg</strong>',
    `Take <strong><span style="${YELLOW}">5 mg</span></strong>`,
  ],
  [
    'a marked link',
    '<span style="background-color: #ffff00">See <a href="https://a.example">this</a></span>',
    `<span style="${YELLOW}">See <a href="https://a.example"><span style="${YELLOW}">this</span></a></span>`,
  ],
  [
    'large letters on a dark ground, which is no higher than the others',
    '<span style="background-color: #000000">5<span style="font-size: 24pt">0</span></span>',
    `<span style="${BLACK}">5<span style="font-size: 24pt; ${BLACK}">0</span></span>`,
  ],
  [
    'a line of another size',
    '<p style="font-size: 14pt">Take <strong>1-0-1</strong></p>',
    '<p style="font-size: 14pt;">Take <strong>1-0-1</strong></p>',
  ],
  [
    'a part of it',
    'Take <strong style="font-size: 18.667px">1-0-1</strong>',
    'Take <strong style="font-size: 14pt;">1-0-1</strong>',
  ],
  [
    'what is struck out in it',
    '<p style="font-size: 14pt"><s>Take <strong>1-0-1</strong></s></p>',
    '<p style="font-size: 14pt;"><s>Take <strong>1-0-1</strong></s></p>',
  ],
])('looks can be taken from a copied text as they were given to it: %s', async (_, copied, written) => {
  // Order and spacing within `style` count too.
  expect((await readCopiedText(copied)).element.innerHTML).toBe(written)
})
