/*
 * Measures the chat as the browser lays it out: how far lines and buttons run, whether nested
 * lists and folded messages can be reached, and whether a finger meets the controls. A test stores
 * a message, opens the chat at a chosen viewport and reads positions through readStillBox or
 * still, often polled, since sizes go on changing after a new language, text size or fold.
 */
import type { BrowserContextOptions, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { LANGUAGE_OPTIONS } from '../src/core/language/languages.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

/** Anna's chat with Ben, who has written two lines unless told otherwise. */
async function openChat(
  options: BrowserContextOptions,
  eHtml = '<p>Thank you.</p><p>Until tomorrow.</p>',
): Promise<Page> {
  const page = await app.enter('anna', options)
  const ben = app.idOf('ben')
  await inside.storeMessages(page, ben, [{ id: 'message-1', eHtml }])
  await inside.openChat(page, ben)
  await page.getByRole('article').waitFor()
  return page
}

test('in a wide panel, what is read, written and pressed stays together', async () => {
  const page = await openChat({ viewport: { width: 2560, height: 1000 } })
  const panel = page.locator('[data-panel=Dialog]')
  const { x } = await readStillBox(panel)
  for (const name of ['Reply', 'Send', 'Add an e-mail address']) {
    const button = await readStillBox(panel.getByRole('button', { name, exact: true }).first())
    // Distances count from the panel's left edge: though the window is 2560 wide, each right edge
    // has to stay within 881.
    expect(button.x + button.width - x).toBeLessThanOrEqual(881)
  }
  const article = await readStillBox(page.getByRole('article'))
  expect(article.x + article.width).toBe(2560) // its band runs through
})

test.each(['en', 'ar'] as const)(
  'beside a wide table, a quoted letter has lines as wide as a phone: %s',
  async language => {
    // Nine long cells make the table far wider than the screen's 360, which would stretch the
    // paragraph beside it if the two shared one width.
    const cells = '<td>Thrombocytes</td>'.repeat(9)
    const eHtml = `<blockquote dir="ltr"><p>${'A line. '.repeat(50)}</p><table><tr>${cells}</tr></table></blockquote>`
    const page = await openChat({ viewport: { width: 360, height: 740 } }, eHtml)
    await inside.setLook(page, { language })
    await page.locator(`html[dir=${language === 'ar' ? 'rtl' : 'ltr'}]`).waitFor({ state: 'attached' })
    const line = page.getByRole('article').locator('blockquote p')
    await expect.poll(async () => (await readStillBox(line)).width).toBeLessThan(360)
  },
)

test.each(['<div dir="rtl">', '<ul><li dir="rtl">'])(
  'lists within lists that run the other way can be scrolled to their last number: %s',
  async start => {
    // The tags stay open, and the HTML parser closes them at the end. Starting at 1000 gives wide
    // numbers, so five levels of indentation take up much of the narrow screen.
    const eHtml = `${start}${'<ol start="1000"><li>'.repeat(5)}2-0-1`
    const page = await openChat({ viewport: { width: 360, height: 740 } }, eHtml)
    const dose = page.getByRole('article').getByText('2-0-1')
    await dose.evaluate(element => element.scrollIntoView({ inline: 'center' }))
    // A position of 0 or less would mean that the text still begins at or beyond the left edge
    // after scrolling.
    expect((await readStillBox(dose)).x).toBeGreaterThan(0)
  },
)

test('in a narrow panel the filters stand side by side in each language, and a finger meets all of them', async () => {
  const page = await openChat({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  const filters = page.locator('#scrollableChat [aria-haspopup][aria-expanded]:not(.tox *)')
  for (const { value: language } of LANGUAGE_OPTIONS) {
    await inside.setLook(page, { language })
    await page.locator(`html[lang=${language}]`).waitFor({ state: 'attached' })
    const readRow = async () => {
      const boxes = await filters.evaluateAll(openers =>
        openers.filter(opener => opener.textContent).map(opener => opener.getBoundingClientRect().toJSON() as DOMRect),
      )
      // From one to the next, in the order of reading.
      const gaps = boxes.slice(1).map((box, i) => Math.max(box.left - boxes[i].right, boxes[i].left - box.right))
      // Four filters make three gaps. For boxes from 10 to 60 and from 70 to 120 the gap is
      // max(10, -110) = 10, and the mirrored order of a right-to-left language gives the same;
      // boxes that overlap sideways give a negative one. The language goes along so that a failure
      // names it.
      return [language, gaps.length, Math.min(...gaps) >= 0, Math.min(...boxes.map(({ height }) => height)) >= 44]
    }
    await expect.poll(() => still(page, readRow)).toEqual([language, 3, true, true])
  }
})

test.each(['Original', 'ExtraLarge'] as const)('in %s text two lines are not folded, and three are', async textSize => {
  const page = await openChat({})
  await inside.setLook(page, { textSize })
  await inside.storeMessages(page, app.idOf('clara'), [{ id: 'message-2', eHtml: '<p>One</p><p>Two</p><p>Three</p>' }])
  const fold = page.getByRole('button', { name: 'Show more or less' })
  // The count is read through still, because a button that is drawn late would be missed by a
  // single early look.
  await expect.poll(() => still(page, () => fold.count())).toBe(0)
  await inside.openChat(page, app.idOf('clara'))
  await fold.waitFor({ state: 'attached' })
})

test('of what is answered two lines stand above the chat, and the rest on a press', async () => {
  const page = await openChat({}, '<p>Line</p>'.repeat(30))
  await page.getByRole('button', { name: 'Reply', exact: true }).click()
  const answered = page.locator('#scrollableChat article').first()
  await expect.poll(async () => (await readStillBox(answered)).height).toBeLessThan(130)
  await answered.getByRole('button', { name: 'Show more or less' }).click()
  await expect.poll(async () => (await readStillBox(answered)).height).toBeGreaterThan(600)
})

test('a finger meets the small sign that marks a message as read', async () => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  const ben = app.idOf('ben')
  await inside.setReadingTime(page, 0)
  await inside.storeMessages(page, ben, [{ id: 'unread', eHtml: '<p>Thank you.</p>', read: false }])
  await inside.openChat(page, ben)
  const sign = page.getByRole('article').getByRole('button').first()
  const isMet = () =>
    sign.evaluate(element => {
      // Tries the four points that lie 20 across and 20 down from the centre, in each direction.
      // The sign is less than 20 wide, yet a press at the corners of a field of 40 by 40 has to
      // land on it or on something within it. A point outside the window yields null, for which
      // contains answers false.
      const { left, top, width, height } = element.getBoundingClientRect()
      const [x, y] = [left + width / 2, top + height / 2]
      const corners = [-20, 20].flatMap(across =>
        [-20, 20].map(down => document.elementFromPoint(x + across, y + down)),
      )
      return width < 20 && corners.every(corner => element.contains(corner))
    })
  await expect.poll(isMet).toBe(true)
})
