/*
 * Takes one long letter through the places where it can be read and checks that no word is lost
 * and no number broken or cut. On screen, `look` gathers the text together with its faults. For
 * paper, a caught print is laid out on a page of its own and read back as a PDF. The saved PDF
 * holds some lines as pictures, which are compared with the same lines drawn by the browser. The
 * print catcher must be in place before the app loads.
 */
import { readFile } from 'node:fs/promises'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { DRAWN, LETTER_HTML, listWords, POINTS, tidy } from './letters.ts'
import { getField } from './message-field.ts'
import { readPdf } from './read-pdf.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

/** The text as it was written, and what of it isn't shown as it is read: numbers in two lines, or partly out of reach. */
const look = (text: Locator) =>
  text.evaluate((root, points) => {
    const faults: string[] = []
    const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
    const part = document.createRange()
    const context = document.createElement('canvas').getContext('2d')!
    let seen = ''
    const edges = new Map<Element, number>()
    /** The left end of what can be scrolled to. */
    const findEdge = (element: Element) => {
      // The edge is kept for each element, because many numbers share a parent and measuring asks
      // for the layout.
      const edge = edges.get(element) ?? readEdge(element)
      edges.set(element, edge)
      return edge
    }
    const readEdge = (element: Element) => {
      const { defaultView: view, body } = element.ownerDocument
      let box: Element | null = element
      // The nearest ancestor that clips or scrolls sets the limit. If its left side is at 20 and
      // it is scrolled by 30, its content begins at -10. Without such an ancestor, the page itself
      // is the limit.
      while (box && box !== body && view!.getComputedStyle(box).overflowX === 'visible') box = box.parentElement
      return box && box !== body ? box.getBoundingClientRect().left - box.scrollLeft : -view!.scrollX
    }
    while (nodes.nextNode()) {
      const { data, parentElement } = nodes.currentNode as Text
      seen += data
      // A match begins and ends with a digit and so has at least two. Of `12.5,` it takes `12.5`,
      // and a lone `7` is passed over, as it can't break.
      for (const { 0: number, index } of data.matchAll(/\d[\d.,:/\u202f\u00a0-]*\d/g)) {
        part.setStart(nodes.currentNode, index)
        part.setEnd(nodes.currentNode, index + number.length)
        const boxes = [...part.getClientRects()]
        // Pieces in one line share their top. Two tops mean a break, and none at all means that
        // the number isn't displayed, which counts as a fault too.
        if (new Set(boxes.map(({ top }) => Math.round(top))).size !== 1) faults.push(`${number} is broken`)
        if (boxes.some(({ left }) => left < findEdge(parentElement!) - 1)) faults.push(`${number} is cut`)
      }
    }
    // The numbers of list points aren't in the document's text and have no box to ask for. Their
    // place is worked out from the width they would have: an item at 40 with a number 25 wide
    // begins at 15. `POINTS` must therefore follow the order of the items.
    for (const [i, item] of [...root.querySelectorAll('li')].entries()) {
      const { font, listStylePosition } = getComputedStyle(item)
      if (listStylePosition === 'inside') continue
      context.font = font
      const start = item.getBoundingClientRect().left - context.measureText(`${points[i]} `).width
      if (start < findEdge(item)) faults.push(`Point ${points[i]} is cut`)
    }
    return { seen, faults }
  }, POINTS)

/** The pictures in a document. */
function readPictures(data: Buffer) {
  const pictures: string[] = []
  // Read as latin1, each byte is one character, so the three bytes that begin a JPEG can be
  // searched as text. The search goes on behind the end of each picture, so the same bytes within
  // it don't count again.
  for (let at = data.indexOf('\xff\xd8\xff', 0, 'latin1'); at >= 0; ) {
    const end = data.indexOf('endstream', at)
    pictures.push(data.toString('base64', at, end))
    at = data.indexOf('\xff\xd8\xff', end, 'latin1')
  }
  return pictures
}

/** Of lines, those that none of the pictures shows as this browser draws them. */
const findUndrawn = (page: Page, lines: string[], pictures: string[]) =>
  page.evaluate(
    async ([lines, pictures]) => {
      const [width, height] = [400, 40]
      const context = Object.assign(document.createElement('canvas'), { width: 3000, height: 200 }).getContext('2d', {
        willReadFrequently: true,
      })!
      /** What is drawn, in the same size for all, as points that are dark or not. */
      const readInk = (draw: () => void) => {
        // All drawings share one canvas, so each begins by painting it white. Otherwise the ink of
        // the one before would be measured as well.
        context.fillStyle = 'white'
        context.fillRect(0, 0, 3000, 200)
        context.fillStyle = 'black'
        draw()
        const { data } = context.getImageData(0, 0, 3000, 200)
        const isDark = (x: number, y: number) => data[4 * (y * 3000 + x) + 1] < 140
        const [xs, ys] = [new Set<number>(), new Set<number>()]
        for (let y = 0; y < 200; y++)
          for (let x = 0; x < 3000; x++) {
            if (!isDark(x, y)) continue
            xs.add(x)
            ys.add(y)
          }
        // The ink is cut to its own bounds, so that margins and position don't matter when two
        // drawings are compared.
        const [left, top] = [Math.min(...xs), Math.min(...ys)]
        const [w, h] = [Math.max(...xs) - left, Math.max(...ys) - top]
        // The index runs through a grid of 400 by 40 points laid over the ink. Index 600 is column
        // 200 in row 1: half the way across and a fortieth of the way down.
        const place = (i: number) => [left + ((i % width) * w) / width, top + (Math.floor(i / width) * h) / height]
        const dark = Array.from({ length: width * height }, (_, i) =>
          isDark(...(place(i).map(Math.round) as [number, number])),
        )
        return { dark, ratio: w / h }
      }
      const images = await Promise.all(
        pictures.map(async picture => {
          const image = new Image()
          image.src = `data:image/jpeg;base64,${picture}`
          await image.decode()
          return image
        }),
      )
      const shown = images.map(image => readInk(() => context.drawImage(image, 0, 0)))
      return lines.filter(line => {
        const written = readInk(() => {
          context.font = '48px sans-serif'
          context.direction = /^\p{Script=Arabic}/u.test(line) ? 'rtl' : 'ltr'
          // With the alignment fixed to the left, a line that runs from the right also begins at
          // 20 and stays on the canvas.
          context.textAlign = 'left'
          context.fillText(line, 20, 100)
        })
        return !shown.some(({ dark, ratio }) => {
          // Only dark points count, since the white ones would make any two lines look alike. With
          // 500 points dark in both and 800 in either, the share is 0.625 and passes. The
          // proportions must also agree within 5 percent.
          const same = dark.filter((isDark, i) => isDark && written.dark[i]).length
          const all = dark.filter((isDark, i) => isDark || written.dark[i]).length
          return Math.abs(ratio / written.ratio - 1) < 0.05 && same / all > 0.6
        })
      })
    },
    [lines, pictures] as const,
  )

/** Lets a print end at once, and keeps what was to be printed. */
const catchPrints = (page: Page) =>
  page.addInitScript(() => {
    // The script runs in every frame, but only a print from an embedded one is caught. The
    // outermost window keeps its own `print`.
    if (window === top) return
    window.print = () => {
      // Rules that scripts added don't appear in the markup of a style element. They are written
      // out as text, so that the copied page looks the same without its style sheets.
      const rules = [...document.styleSheets].flatMap(({ cssRules }) => Array.from(cssRules, rule => rule.cssText))
      for (const style of document.querySelectorAll('style, link')) style.remove()
      const style = document.createElement('style')
      style.textContent = rules.join('\n')
      document.head.append(style)
      Object.assign(top!, { printed: document.documentElement.outerHTML })
      // A real print ends with this event, and whoever waits for it can go on.
      dispatchEvent(new Event('afterprint'))
    }
  })

/** What stands on paper when `press` has somebody print. */
async function readPrint(page: Page, press: () => Promise<void>) {
  // What an earlier print left is cleared first, or the wait below would return it at once.
  await page.evaluate(() => Object.assign(globalThis, { printed: undefined }))
  await press()
  const printed = await page.waitForFunction(() => (globalThis as { printed?: string }).printed)
  const paper = await page.context().newPage()
  await paper.setContent((await printed.jsonValue())!)
  const text = await readPdf(await paper.pdf({ format: 'A4', preferCSSPageSize: true, printBackground: true }))
  await paper.close()
  return text
}

/** The text with the numbers of its points, each word apart. */
const readWritten = (page: Page) =>
  page.evaluate(
    ([html, points]) => {
      const { body } = new DOMParser().parseFromString(html, 'text/html')
      // The plain text has to be read before the loops below add numbers and spaces to the same
      // document.
      const written = body.textContent
      for (const [i, item] of [...body.querySelectorAll('li')].entries()) item.prepend(`${points[i]} `)
      // Neighbouring cells or paragraphs have no space between them in the text: `a` and `b` would
      // read as `ab`, one word.
      for (const block of body.querySelectorAll('caption, li, ol, p, pre, td, th')) block.prepend(' ')
      return { written, numbered: body.textContent }
    },
    [LETTER_HTML, POINTS] as const,
  )

/** On paper, letters may come in the order in which they are drawn. */
const FOREIGN = /[\p{Script=Arabic}\p{Script=Han}\p{Script=Hiragana}]/u

test('letters of clinics are read as they were written: in the chat, on a phone, in the composer, on paper and as a PDF', async () => {
  // The catcher only works on pages loaded after it was added, so the app's own address is opened
  // afterwards.
  const page = await app.open('about:blank')
  await catchPrints(page)
  await page.goto('/')
  await app.signIn(page, 'anna')
  const { written, numbered } = await outcomeOf(readWritten(page))
  const shown: Record<string, unknown> = {}
  const check = async (place: string, text: Locator) => {
    const { seen, faults } = await still(page, () => look(text))
    // Faults are listed only if the text is complete. Otherwise the text itself stands in their
    // place, so the failure shows what was read.
    shown[place] = tidy(seen) === tidy(written) ? faults : tidy(seen)
  }
  const listReadable = (text: string) => listWords(text).filter(word => !FOREIGN.test(word))

  await page.setViewportSize({ width: 360, height: 900 })
  await inside.storeMessages(page, app.idOf('ben'), [{ id: 'letters', eHtml: LETTER_HTML }])
  await inside.openChat(page, app.idOf('ben'))
  const message = page.getByRole('article')
  await check('chat at 360', message.locator('.letter'))
  await getField(page).waitFor()
  await inside.writeDraft(page, LETTER_HTML)
  await check('composer at 360', getField(page))

  await page.setViewportSize({ width: 1440, height: 900 })
  await check('composer at 1440', getField(page))
  const draftPrint = await outcomeOf(readPrint(page, () => getField(page).press('Control+p')))
  // The wait begins before the click, so that a quick download isn't missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save as PDF' }).click()
  const pdf = await outcomeOf(download.then(async file => readFile(await file.path())))
  await inside.writeDraft(page, '')
  await check('chat at 1440', message.locator('.letter'))
  const chatPrint = await outcomeOf(
    readPrint(page, async () => {
      await message.getByRole('button', { name: 'More options' }).click()
      await page.getByRole('menuitem', { name: 'Print' }).click()
    }),
  )

  const none: string[] = []
  expect(shown).toEqual({
    'chat at 360': none,
    'chat at 1440': none,
    'composer at 360': none,
    'composer at 1440': none,
  })
  expect(listReadable(chatPrint)).toEqual(listReadable(numbered))
  expect(listReadable(draftPrint)).toEqual(listReadable(numbered))
  // The lines drawn as pictures can't be found as text in this PDF, so they are taken out of what
  // is expected. A space in their place keeps the words around them apart.
  expect(listWords(await outcomeOf(readPdf(pdf)))).toEqual(
    listWords(DRAWN.reduce((text, line) => text.replace(line, ' '), numbered)),
  )
  // This covers the lines left out above: each must be found in at least one picture.
  expect(await findUndrawn(page, DRAWN, readPictures(pdf))).toEqual([])
})
