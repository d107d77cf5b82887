/*
 * Reads the text of a PDF with pdf.js, page by page, and puts text that lies outside its page in
 * brackets with a note. The polyfill comes first because pdf.js needs Promise.withResolvers.
 */
import 'core-js/actual/promise/with-resolvers.js'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** What is written in a document, line by line, as somebody copies it. */
export async function readPdf(data: Uint8Array): Promise<string> {
  // A copy, since pdf.js may hand the buffer to its worker, which would leave the caller's array
  // empty.
  const pdf = await getDocument({ data: new Uint8Array(data), verbosity: 0 }).promise
  let text = ''
  for (let i = 1; i <= pdf.numPages; i++) {
    const page = await pdf.getPage(i)
    const [, , width, height] = page.view
    for (const item of (await page.getTextContent()).items) {
      if (!('str' in item)) continue
      const [, , , , x, y] = item.transform as number[]
      const isInside = x >= 0 && x + item.width <= width && y >= 0 && y <= height
      text += (isInside ? item.str : `(${item.str} beyond the page)`) + (item.hasEOL ? '\n' : '')
    }
    text += '\n'
  }
  return text
}
