/*
 * Drives the message editor as a user does, with real keys and clicks in a page of the running
 * app, and checks what stands in the field, what is sent and what is saved. A test opens a chat
 * with the caret already in the field, types, and then polls, because the editor and the sending
 * finish in their own time. Most text is judged by the message that arrives rather than by the
 * state of the editor. The test of link cards runs in the desktop shell instead, with its own
 * answers for web addresses.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startShell } from '../shell/start.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

/**
 * The options go to the app's own way of opening a page, such as the size of a phone screen. The
 * last click matters: keys go to whatever has the focus, so without it the tests would type past
 * the field.
 */
async function openChat(options?: Parameters<typeof app.open>[1]): Promise<Page> {
  const page = await app.enter('anna', options)
  await inside.openChat(page, app.idOf('ben'))
  await getField(page).click()
  return page
}

const send = (page: Page) => page.keyboard.press('Control+Enter')
/**
 * Gives undefined as long as no message is there, which is why callers poll it. Editors write some
 * spaces as &nbsp;, and where they do is of no interest here.
 */
const readSent = async (page: Page) =>
  (await inside.readMessages(page, app.idOf('ben')))[0]?.html.replaceAll('&nbsp;', ' ')

test('what is written by keys is sent at once, to the last letter', async () => {
  const page = await openChat()
  // The asterisks and the colon must arrive as typed, not as formatting or a sign made of them.
  await page.keyboard.type('Take 2*3*4 mg :12')
  await page.keyboard.press('Enter')
  await page.keyboard.type('wrong')
  // Undoing takes back the word but not the Enter before it; otherwise the bold word would land in
  // the first paragraph.
  await page.keyboard.press('Control+z')
  // "b bold" becomes the key b and the word bold. The second press of the shortcut ends the
  // format, so the space behind the word is plain.
  for (const [key, word] of ['b bold', 'i italic', 'u under'].map(pair => pair.split(' '))) {
    await page.keyboard.press(`Control+${key}`)
    await page.keyboard.type(word)
    await page.keyboard.press(`Control+${key}`)
    await page.keyboard.type(' ')
  }
  await page.keyboard.type('last')
  // Nothing waits between the last letter and this, so a message built from a delayed copy of the
  // text would lack "last".
  await send(page)
  await expect
    .poll(() => readSent(page))
    .toBe(
      '<p>Take 2*3*4 mg :12</p><p><strong>bold</strong> <em>italic</em> ' +
        '<span style="text-decoration: underline;">under</span> last</p>',
    )
})

test('what is protected from changes stays as it is, and the field goes on taking letters', async () => {
  const page = await openChat()
  // Works on the whole text and leaves it selected. The menu item is a switch, so the same steps
  // also take the protection away.
  const protect = async () => {
    await page.keyboard.press('Control+a')
    await page.getByRole('menuitem', { name: 'Edit' }).click()
    await page.getByRole('menuitem', { name: 'Protect from changes' }).click()
  }
  await page.keyboard.type('5 mg')
  await page.keyboard.press('Enter')
  await page.keyboard.type('10 mg')
  await protect()
  const fixed = getField(page).locator('p[contenteditable=false]')
  await expect.poll(() => fixed.allTextContents()).toEqual(['5 mg', '10 mg'])
  // Everything is still selected, and typing would normally replace it. The protected paragraphs
  // have to stay, with the new letters behind them; textContent joins the three without a break.
  await page.keyboard.type('more')
  await expect.poll(() => getField(page).textContent()).toBe('5 mg10 mgmore')
  // Two paragraphs are protected now and the third is not. From this mixed state two calls must
  // end with none protected.
  await protect()
  await protect()
  await expect.poll(() => fixed.count()).toBe(0)
  // Drops the selection that the last call left; the sign would otherwise replace the whole text.
  await page.keyboard.press('Control+End')
  await page.keyboard.type('!')
  await send(page)
  await expect.poll(async () => (await readSent(page))?.replace(/<[^>]*>|\ufeff/g, '')).toBe('5 mg10 mgmore!')
  await page.keyboard.type('Next')
  await expect.poll(() => getField(page).textContent()).toBe('Next')
})

test('the shortcuts of the app work while the caret is in the text', async () => {
  const page = await openChat()
  await page.keyboard.press('Control+Alt+g')
  await page.getByRole('region', { name: 'Debugger' }).waitFor()
  // Opening the panel may have moved the focus, and the next shortcut is to be pressed from within
  // the text as well.
  await getField(page).click()
  await page.keyboard.press('Control+r')
  await expect.poll(() => page.getByRole('dialog', { name: 'Invitation by e-mail' }).isVisible()).toBe(true)
})

test('a sign of a font that other devices lack is sent as the sign itself', async () => {
  const page = await openChat()
  const choose = async (font: string) => {
    await page.getByRole('button', { name: 'Fonts' }).click()
    await page.getByRole('menuitemcheckbox', { name: font, exact: true }).click()
  }
  await page.keyboard.type('5 ')
  await choose('Symbol')
  // In the Symbol font m is drawn as μ and b as β. Typing mm, one step left and b gives μβμ; the m
  // typed in Arial at the end stays an m, hence "5 μβμm".
  await page.keyboard.type('mm')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('b')
  await page.keyboard.press('End')
  await choose('Arial')
  await page.keyboard.type('m')
  await send(page)
  await expect.poll(async () => (await readSent(page))?.replace(/<[^>]*>|\ufeff/g, '')).toBe('5 μβμm')
})

test('a link on a word is one, and what follows stands behind it; written and pasted addresses become links', async () => {
  const page = await openChat()
  await page.keyboard.type('Read this: www.example.org now')
  await page.keyboard.press('Control+Home')
  // Selects the first word. On some systems the space behind it is selected too, yet the link may
  // hold only "Read".
  await page.keyboard.press('Control+Shift+ArrowRight')
  await page.keyboard.press('Control+k')
  const address = page.getByLabel('URL')
  // This address is refused with a message, and the dialog stays open so that the next one can be
  // filled in.
  await address.fill('javascript:alert(1)')
  await page.keyboard.press('Enter')
  await page.getByText('Please begin with https:').waitFor()
  await address.fill('https://example.org/a')
  await page.keyboard.press('Enter')
  // Typed right behind the new link, it must not become part of it: the link still reads "Read"
  // below.
  await page.keyboard.type('!')
  await page.keyboard.press('Control+End')
  // The event is built by hand, so the test does not depend on the clipboard of the system. It has
  // to bubble and be cancelable for the editor to see it and to put its own handling in place of
  // the browser's.
  await getField(page).evaluate(field => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', ' https://example.org/b')
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await getField(page).getByText('https://example.org/b').waitFor()
  const links = getField(page).locator('a')
  await expect.poll(() => links.allInnerTexts()).toEqual(['Read', 'www.example.org', 'https://example.org/b'])
  // An address written without a scheme keeps its text but leads to https.
  await expect
    .poll(() => links.evaluateAll(all => all.map(link => link.getAttribute('href'))))
    .toEqual(['https://example.org/a', 'https://www.example.org', 'https://example.org/b'])
  await expect.poll(() => getField(page).innerText()).toMatch(/^Read! ?this/)
  // The first two have schemes that must not become links, so they are absent from the list below.
  // The last one stands in brackets, and neither bracket may belong to its link.
  await page.keyboard.type(' file://x/y javascript://%0aalert(1) www.example.org/c (www.example.org/d')
  await page.keyboard.insertText(')') // its key depends on the keyboard
  await page.keyboard.type(' .')
  await send(page)
  await page.getByRole('article').getByText('Read! this').waitFor()
  await expect
    .poll(() => page.getByRole('article').getByRole('link').allInnerTexts())
    .toEqual(['Read', 'www.example.org', 'https://example.org/b', 'www.example.org/c', 'www.example.org/d'])
})

/** The heights of the composer from here on, each frame. */
const watchHeights = (page: Page) =>
  page.locator('#scrollableChat').evaluateHandle(chat => {
    // A set keeps each height once, in the order in which they came: one entry at the end means
    // that the height never changed.
    const heights = new Set<number>()
    const composer = chat.firstElementChild!.firstElementChild!
    // An observer reports once as soon as it starts, so the set gets the present height even if
    // nothing moves.
    new ResizeObserver(() => heights.add(composer.clientHeight)).observe(composer)
    return heights
  })

test('another language changes the tools and no letter, and leaves the caret to whoever types elsewhere', async () => {
  const page = await openChat()
  for (const line of ['Größe 12', 'T', 'N']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Shift+Enter')
  }
  // Starts only after the lines are written, as the field may grow with them. The M goes on the
  // fourth line, which is already there.
  const heights = await watchHeights(page)
  await page.keyboard.type('M')
  await inside.setLook(page, { language: 'fr' })
  await page.getByRole('menuitem', { name: 'Insertion' }).waitFor()
  const search = page.getByPlaceholder('Rechercher').first()
  // The caret is now outside the editor. If the change of language drew it back, "ab" would appear
  // in the message and the comparison below would fail.
  await search.click()
  await inside.setLook(page, { language: 'ar' })
  const tools = page.locator('.tox-hugerte[dir=rtl]')
  await tools.waitFor()
  await page.keyboard.type('ab')
  // Found by its role, which is the same in every language.
  const field = page.frameLocator('#scrollableChat iframe').getByRole('textbox')
  await expect.poll(() => field.innerText()).toBe('Größe 12\nT\nN\nM')
  const [first, second] = [0, 1].map(place => tools.locator('.tox-tbtn').nth(place))
  // From right to left the first tool stands furthest right, so its x is the greater one.
  expect((await readStillBox(first)).x).toBeGreaterThan((await readStillBox(second)).x)
  const [height, ...others] = await still(page, () => heights.evaluate(set => [...set]))
  expect(height).toBeGreaterThan(108)
  expect(others).toEqual([]) // what lies below stays in its place
})

test('on a phone the field grows with its text, and its tools scroll sideways', async () => {
  const page = await openChat({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  const frame = page.locator('iframe[title="Write a message"]')
  const before = await readStillBox(frame)
  await page.keyboard.type('A longer text that needs some lines on a narrow screen. '.repeat(5))
  await expect.poll(async () => (await frame.boundingBox())!.height).toBeGreaterThan(before.height + 48)
  // scrollWidth counts what sticks out as well. The page must stay at 360, so it cannot be pushed
  // sideways, while the row of tools is wider than that and scrolls within itself.
  const readWidth = (part: string) => page.locator(part).evaluate(element => element.scrollWidth)
  await expect.poll(() => readWidth('html')).toBe(360)
  await expect.poll(() => readWidth('.tox-editor-header')).toBeGreaterThan(360)
})

/** How many points of the first picture in a document are dark. */
function countDark(page: Page, pdf: Buffer): Promise<number> {
  // A JPEG begins with these three bytes, and a PDF can hold one unchanged as a stream, so it can
  // be cut out without reading the structure of the document.
  const start = pdf.indexOf(Buffer.from([0xff, 0xd8, 0xff]))
  const picture = pdf.subarray(start, pdf.indexOf('endstream', start)).toString('base64')
  return page.evaluate(async picture => {
    const image = new Image()
    image.src = `data:image/jpeg;base64,${picture}`
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    context.drawImage(image, 0, 0)
    // Four values make a point, and i % 4 === 0 picks its red one. On white paper only the strokes
    // of letters fall below 100.
    return context.getImageData(0, 0, width, height).data.filter((value, i) => i % 4 === 0 && value < 100).length
  }, picture)
}

test('the draft is saved as a document with its text; letters of other scripts are drawn', async () => {
  const page = await openChat()
  await page.keyboard.type('Findings of today')
  await page.keyboard.press('Enter')
  await page.keyboard.type('مرحبا بالعالم')
  // The wait begins before the click; a download that started sooner would be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save as PDF' }).click()
  const file = await download
  expect(file.suggestedFilename()).toMatch(/^Adler Ben \d\d_\d\d_\d{4}\.pdf$/)
  const content = { name: 'draft.pdf', mimeType: 'application/pdf', buffer: await readFile(await file.path()) }
  // Shows that the Arabic line is really drawn: an empty picture would have hardly any dark
  // points.
  await expect.poll(() => countDark(page, content.buffer)).toBeGreaterThan(500)
  // The saved document goes back in as an attachment. The viewer finds the Latin line as text, so
  // it was not merely drawn.
  await page.locator('input[type=file]').setInputFiles(content)
  await getField(page).locator('[data-name="draft.pdf"]').click()
  await page.locator('[data-panel=Viewer]').getByText('Findings of today').waitFor()
})

test('in an app a link becomes a card with title and picture; Backspace gives it back, and undoing the card', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorl-card-'))
  const picture = await readFile('public/icon.png')
  const url = 'https://nodules.example/article'
  const article = `<title>Small nodules</title><meta property="og:image" content="/a">`
  // Stands for the web: the one article address gives the page, and any other gives the picture,
  // among them /a from its og:image and the figure pasted later.
  const fetchSite = async (address: string) => {
    const isArticle = address === url
    return new Response(isArticle ? article : picture, {
      headers: { 'Content-Type': isArticle ? 'text/html' : 'image/png' },
    })
  }
  const shell = await startShell({ url: app.url, dataDir, headless: true, fetchSite })
  try {
    const { page } = shell
    await app.signIn(page, 'clara')
    await app.closeIntroduction(page)
    await inside.openChat(page, app.idOf('ben'))
    await getField(page).click()
    // The space ends the address, and only then can it be taken for a whole one.
    await page.keyboard.type(`${url} `)
    const card = getField(page).locator('p > .linkPreviewContainer')
    await card.getByText('Small nodules').waitFor()
    // An image that failed to load has a natural width of 0, so this waits until the picture of
    // the card is truly there.
    await expect
      .poll(() => card.locator('.linkPreviewImage').evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBeGreaterThan(0)
    await page.keyboard.press('Backspace')
    await page.keyboard.press('Backspace')
    await getField(page).getByRole('link', { name: 'Small nodules' }).waitFor()
    await expect.poll(() => card.count()).toBe(0)
    await page.keyboard.press('Control+z')
    await card.waitFor()
    // Other programs get it as a link.
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Control+c')
    const readCopied = () =>
      page.evaluate(async () => (await navigator.clipboard.read())[0].getType('text/html').then(html => html.text()))
    // Polled because the clipboard may be filled a moment after the key.
    await expect.poll(readCopied).toContain(`<a href="${url}" title="Small nodules">Small nodules</a>`)
    // A picture of the same site is pasted with its text.
    await page.keyboard.press('ArrowRight')
    // The selection of the whole text was given up just before; this paste would otherwise replace
    // the card.
    await getField(page).evaluate(field => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', '<p>Seen here: <img src="https://nodules.example/figure" alt="Figure 1"></p>')
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    })
    // The name of the tile is made of the alt text and the ending for the type of the answer,
    // image/png.
    await getTile(page, 'Figure 1.png').waitFor()
    await send(page)
    await page.getByRole('article').getByText('Small nodules').waitFor()
  } finally {
    // The shell ends first, since it may still write to its folder while it runs.
    await shell.close()
    await rm(dataDir, { recursive: true })
  }
})
