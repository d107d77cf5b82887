/*
 * Shows prepared messages in Anna's chat in a real browser and checks how they are cleaned, laid
 * out, copied, printed, marked, deleted and drawn. Each test starts with openChat, which signs
 * Anna in, stores the messages as Ben's and answers with the page once the last one is there. What
 * has to be in place earlier, such as a request listener or a replaced browser function, goes in
 * as its prepare step. Since the page goes on changing by itself, the tests poll for an expected
 * value or take a reading through still before they compare it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

/** Anna's chat with Ben, who has written all of these. */
async function openChat(messages: inside.SampleMessage[], prepare?: (page: Page) => Promise<unknown>): Promise<Page> {
  // With prepare the page is opened first and signed in below, so that listeners and init scripts
  // are there before the chat is. The clipboard can be read and written only on this path.
  const page = await (prepare
    ? app.open('/', { permissions: ['clipboard-read', 'clipboard-write'] })
    : app.enter('anna'))
  await prepare?.(page)
  if (prepare) await app.signIn(page, 'anna')
  await inside.storeMessages(page, app.idOf('ben'), messages)
  await inside.openChat(page, app.idOf('ben'))
  // The index counts from 0, so with three messages this waits for the article at 2. The list
  // needs at least one message: for an empty one the index is -1, which means the last article,
  // and an empty chat has none to wait for.
  await page
    .getByRole('article')
    .nth(messages.length - 1)
    .waitFor()
  return page
}

/** What somebody may send who writes their own messages, and what is left of it. */
const TRICKS: [string, string][] = [
  ['<script>hacked=1</script>a', 'a'],
  ['<img src="x" onerror="hacked=1">', '<img>'],
  ['<svg onload="hacked=1"><a xlink:href="javascript:hacked=1">b</a></svg>', ''],
  ['<math><mtext><style><img src onerror=hacked=1></style></mtext></math>', ''],
  ['<iframe src="https://evil.example/"></iframe><object data="x"></object><embed src="x">', ''],
  [
    '<form action="https://evil.example/"><input autofocus onfocus="hacked=1"><button>c</button></form>',
    '<div>c</div>',
  ],
  ['<base href="https://evil.example/"><meta http-equiv="refresh" content="0;url=https://evil.example/">', ''],
  ['<link rel="stylesheet" href="https://evil.example/a.css"><style>*{display:none}</style>', ''],
  ['<p id="scrollableChat" name="root" class="hidden" onclick="hacked=1">d</p>', '<p>d</p>'],
  ['<p style="position:fixed;inset:0;z-index:9;color:red">e</p>', '<p style="color: rgb(255, 0, 0);">e</p>'],
  ['<p style="background-image:url(https://evil.example/a.png)">f</p>', '<p>f</p>'],
  ['<p style="list-style-image:url(//evil.example/a);margin:-99px;transform:scale(9)">g</p>', '<p>g</p>'],
  [
    '<p>5<b style="font: var(--z, 0px a)">0</b><i style="letter-spacing: 9999px">0</i> mg</p>',
    '<p>5<b>0</b><i>0</i> mg</p>',
  ],
  ['<img src="https://evil.example/seen.png"><img srcset="https://evil.example/a.png 1x">', '<img><img>'],
  ['<a href="javascript:hacked=1">h</a><a href="data:text/html,x">i</a>', '<a>h</a><a>i</a>'],
  ['<a href=" file:///etc/passwd">j</a><a href="smb://evil.example/">k</a>', '<a>j</a><a>k</a>'],
  [
    '<a href="https://example.org/" target="_top">l</a>',
    '<a href="https://example.org/" target="_blank" rel="noopener noreferrer">l</a>',
  ],
  ['<video src="https://evil.example/a.mp4" autoplay></video><audio src="https://evil.example/a"></audio>', ''],
]

test('a message runs nothing, loads nothing and stays in its place, whatever its sender has written', async () => {
  app.expectError(/Content Security Policy/) // the second line of defence speaks up too
  const outside: string[] = []
  const cards = `<span data-link-preview-url="javascript:hacked=1"></span><span data-link-preview-url="https://example.org/"
    data-link-preview-title="Nodules: follow-up" data-link-preview-image="https://evil.example/a.png"></span>`
  const page = await openChat([{ id: 'message-1', eHtml: '<p>Hello</p>' }], async opened => {
    // Listens before Anna signs in, so that a request made while the chat first appears counts
    // too. The outside addresses that the tricks would load from all contain "evil".
    opened.on('request', request => {
      if (request.url().includes('evil')) outside.push(request.url())
    })
  })
  // Kept as pairs of input and outcome, so that one comparison covers the whole table and a
  // failure shows each input that came out differently, not just the first.
  const cleaned: typeof TRICKS = []
  for (const [html] of TRICKS) cleaned.push([html, await outcomeOf(inside.cleanMessage(page, html))])
  expect(cleaned).toEqual(TRICKS)

  await inside.cleanMessage(page, cards)
  // The proper card is waited for before the other one is counted. Otherwise the count of 0 could
  // come from a moment when no card had been drawn yet.
  const card = page.getByRole('button', { name: 'Nodules: follow-up' })
  await card.waitFor()
  expect(await still(page, () => page.getByRole('button', { name: 'javascript' }).count())).toBe(0)
  // The scripts in the tricks assign to hacked without declaring it, which makes it a property of
  // the global object. A single one that ran in the page is enough to fail here.
  expect(await still(page, () => page.evaluate(() => 'hacked' in globalThis))).toBe(false)
  expect(outside).toEqual([])
})

/** Each letter of a message with its place in its line. */
const readLetters = (page: Page) =>
  page.getByRole('article').evaluate(message => {
    const content = message.querySelector('[dir=auto]')!
    // Goes through the text nodes in document order, however deep they lie in strong, em or span,
    // so that two readings of one message can be compared item by item.
    const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
    const letters: [string, number][] = []
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      for (let i = 0; i < text.length; i++) {
        const range = document.createRange()
        range.setStart(text, i)
        range.setEnd(text, i + 1)
        const { left } = range.getBoundingClientRect()
        // The range is used again for the whole line, so the letter's own edge has to be read
        // before this. A letter at 130 in a line whose content starts at 100 counts as 30,
        // wherever the paragraph stands. Each text needs a p or li around it, or this throws.
        range.selectNodeContents(text.parentElement!.closest('p, li')!)
        letters.push([text.data[i], Math.round(left - range.getBoundingClientRect().left)])
      }
    }
    return letters
  })

test('who reads in Arabic sees each dose where its author has put it', async () => {
  const eHtml =
    '<p>ميتوبرولول <strong>1-0-2</strong> يومياً</p><p><span style="font-size: 14pt">مهم: 5-10 ملغ</span></p>' +
    '<p dir="rtl">Metoprolol 5-10 مغ</p><p>Take <em>خمسة 5-10</em> mg.</p><p>RR 120/80, <b>1-0-2</b></p>' +
    '<ol><li>أسبرين</li><li>Metoprolol</li></ol>'
  const page = await openChat([{ id: 'doses', eHtml }])
  const letters = await still(page, () => readLetters(page))
  // Makes sure that letters were read at all, as two empty lists would be equal further down.
  expect(letters.map(([letter]) => letter).join('')).toContain('1-0-2')
  await inside.setLook(page, { language: 'ar' })
  await page.locator('html[dir=rtl]').waitFor({ state: 'attached' })
  // The interface now runs from right to left, yet each letter keeps its distance from the start
  // of its line. If 1-0-2 were shown as 2-0-1, the text would be the same and only these distances
  // would differ.
  await expect.poll(() => readLetters(page)).toEqual(letters)
  const items = page.getByRole('article').getByRole('listitem')
  const readEnds = () =>
    items.evaluateAll(items =>
      items.map(item => {
        // An item's box is as wide as the list allows, whatever is in it. Only a range around its
        // content tells where the words end.
        const text = document.createRange()
        text.selectNodeContents(item)
        return Math.round(text.getBoundingClientRect().right)
      }),
    )
  const ends = await still(page, readEnds)
  expect(ends).toEqual([ends[0], ends[0]]) // each beside its number
})

test('a copied message has its lines, its files and its links, and a print shows all of it', async () => {
  const eHtml = `<p>First line</p><p>Second line <span data-file="finding.txt"></span></p>${'<p>More</p>'.repeat(20)}`
  const page = await openChat([{ id: 'message-1', eHtml, fileNames: ['finding.txt'] }], opened =>
    opened.addInitScript(() => {
      // An init script runs in every frame. The top window keeps its own print; in a frame below,
      // print notes its text and height in the top window, where they can still be read when the
      // frame is gone.
      if (window === top) return
      window.print = () => {
        const { height } = document.body.getBoundingClientRect()
        Object.assign(top!, { printed: { text: document.body.innerText, height } })
        // The browser sends this after a real print. The replacement has to do it too, or whoever
        // waits for the end of printing would wait forever.
        dispatchEvent(new Event('afterprint'))
      }
    }),
  )
  const article = page.getByRole('article').first()
  const more = article.getByRole('button', { name: 'Show more or less' })
  await more.click()
  await article.getByText('First line').waitFor()
  // The paragraph's parent holds its neighbours too, so the selection reaches beyond the first
  // line.
  await article.getByText('First line').evaluate(line => {
    getSelection()!.selectAllChildren(line.parentElement!)
  })
  await page.keyboard.press('Control+c')
  const readCopied = () => page.evaluate(() => navigator.clipboard.readText())
  await expect
    .poll(async () => (await readCopied()).split('\n').slice(0, 3))
    .toEqual(['First line', 'Second line finding.txt', 'More'])
  const copied = await still(page, readCopied)

  // The menu is to copy the same text again, so what Control+C has left must go first. Otherwise
  // the old content would pass for the new.
  await page.evaluate(() => navigator.clipboard.writeText(''))
  await inside.openSelectionMenu(page)
  await page.getByRole('menuitem', { name: 'Copy' }).click()
  await expect.poll(readCopied).toBe(copied)

  await article.getByRole('button', { name: 'More options' }).click()
  await page.getByRole('menuitem', { name: 'Print' }).click()
  const { text, height } = await page
    .waitForFunction(() => (globalThis as { printed?: { text: string; height: number } }).printed)
    .then(async printed => (await printed.jsonValue())!)
  expect(text).toContain('First line')
  // That is 480 pixels, 24 for each of the twenty repeated paragraphs, more than a print of just
  // the first few lines would take.
  expect(height).toBeGreaterThan(20 * 24)
  // The editor has a frame of its own inside .tox, which stays. Any other frame has to be gone
  // after printing.
  await expect.poll(() => page.locator('iframe:not(.tox *)').count()).toBe(0)

  await more.click()
  // Both conditions apply to the same element: it opens a popup and contains an svg, and its label
  // is the file's name.
  await article
    .locator('[aria-haspopup]', { has: page.locator('svg') })
    .and(page.getByLabel('finding.txt'))
    .click()
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click()
  await expect.poll(readCopied).toBe('finding.txt')
})

test('a message is read once it has been looked at, and can be marked and deleted', async () => {
  const page = await openChat([{ id: 'message-1', eHtml: '<p>Hello</p>', read: false }])
  const unread = page.getByRole('button', { name: 'Mark as read' })
  // Seen first, because waiting for it to be hidden would also succeed if it had never been there.
  await unread.waitFor()
  await getField(page).click() // as who is about to answer
  await inside.setReadingTime(page, 300)
  const article = page.getByRole('article')
  await article.hover()
  await page.mouse.move(600, 500)
  await unread.waitFor({ state: 'hidden' })

  const choose = async (action: string) => {
    await article.getByRole('button', { name: 'More options' }).click()
    await page.getByRole('menuitem', { name: action, exact: true }).click()
  }
  await inside.setReadingTime(page, 0)
  await choose('Mark as unread')
  await unread.click()
  await unread.waitFor({ state: 'hidden' })
  await choose('Delete')
  await page.getByRole('dialog', { name: 'Delete this message?' }).getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => article.count()).toBe(0)
})

test('of a long text only what is in sight gets drawn', async () => {
  const eHtml = Array.from({ length: 30_000 }, (_, i) => `<p>Line ${i}</p>`).join('')
  const page = await openChat([{ id: 'message-1', eHtml }])
  const article = page.getByRole('article').first()
  // Each paragraph is in the document, so a line's number is also its index. The option makes the
  // check turn down elements that the browser skips under content-visibility: auto, which would
  // otherwise count as visible.
  const isDrawn = (line: number) =>
    article.evaluate(
      (message, line) => message.querySelectorAll('p')[line].checkVisibility({ contentVisibilityAuto: true }),
      line,
    )
  // The first, a middle and the last line stand for all 30,000: scrolling to the end has to bring
  // in the last and let go of the first.
  const drawn = () => Promise.all([0, 15_000, 29_999].map(isDrawn))
  await article.getByText('Line 0', { exact: true }).waitFor()
  await expect.poll(drawn).toEqual([true, false, false])
  await article.getByText('Line 29999').evaluate(line => line.scrollIntoView())
  await expect.poll(drawn).toEqual([false, false, true])
  await article.getByRole('button', { name: 'Show more or less' }).click()
  await expect.poll(drawn).toEqual([true, false, false])
})

test.each([
  ['a long table', (line: string) => `<tr><td>${line}</td></tr>`, 'tr'],
  ['a long text in an older browser', (line: string) => `<p>${line}</p>`, 'p'],
])('of %s the next lines are drawn when somebody comes to them', async (_, write, tag) => {
  const lines = Array.from({ length: 3000 }, (_, i) => write(`Day ${i}`)).join('')
  const eHtml = `${tag === 'tr' ? `<table>${lines}</table>` : `<div>${lines}</div>`}<p>End</p>`
  // From here on CSS.supports denies every feature, so code that asks it takes its way for
  // browsers without that feature. It is replaced before sign-in, ahead of the message being
  // shown.
  const page = await openChat([{ id: 'message-1', eHtml }], opened =>
    opened.evaluate(() => void Object.assign(CSS, { supports: () => false })),
  )
  const article = page.getByRole('article').first()
  await article.getByText('Day 0', { exact: true }).waitFor()
  // Counts only lines that are laid out, whereas the last check of this test counts them in the
  // document, visible or not. So fewer than 1000 may be drawn at first while all 3000 have to be
  // there.
  const countDrawn = () =>
    article.evaluate(
      (message, tag) => [...message.querySelectorAll(tag)].filter(line => line.checkVisibility()).length,
      tag,
    )
  const before = await still(page, countDrawn)
  expect(before).toBeLessThan(1000)
  await article.getByText('End').scrollIntoViewIfNeeded()
  await expect.poll(countDrawn).toBeGreaterThan(before)
  await expect.poll(() => article.getByText(/^Day/).count()).toBe(3000)
})
