/*
 * These tests drive the message field in a real browser: they type, paste, attach and drop, send,
 * and compare the result with what was put in. Most sign somebody in through openNotes to a chat
 * with themselves, so one page is both sender and receiver, and readNewest fetches the stored
 * message from inside the app. Editor, storage and delivery work asynchronously, so a test waits
 * for the last thing it put in before sending, and polls for the outcome instead of reading it
 * once.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { openTools } from './used-pages.ts'
import { outcomeOf, readStillBox, still } from './waiting.ts'

const app = setUpApp()

/** Signs somebody in who writes to themselves. */
async function openNotes(user: string, device?: Page): Promise<Page> {
  // A page that is handed in, such as the one from openSmall, is open but not yet signed in, so it
  // takes the extra step below.
  const page = device ?? (await app.enter(user))
  if (device) await app.signIn(page, user)
  await page.getByRole('banner').getByRole('button', { name: user }).click()
  await getField(page).click()
  return page
}

/**
 * Sets all files in one go and resolves when the tile of the last one stands in the field; earlier
 * tiles are not waited for. At least one file is needed, since the name of the last is read
 * without a check.
 */
const attach = async (page: Page, ...files: [name: string, text: string][]) => {
  const buffers = files.map(([name, text]) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(text) }))
  await page.locator('input[type=file]').setInputFiles(buffers)
  await getTile(page, files.at(-1)![0]).waitFor()
}

/** The newest note, and the digests of its files. */
async function readNewest(page: Page) {
  const [userId] = await inside.readUsers(page)
  const [message] = await inside.readMessages(page, userId)
  // Null, not an error, lets a poll go on until the first message is there.
  if (!message) return null
  // The ids of files are not known beforehand, and the editor may write a space either way, so
  // both are levelled: 'x<span data-file="7"></span>&nbsp; y' becomes 'x[file] y'.
  const html = message.html.replace(/<span data-file="[^"]*"><\/span>/g, '[file]').replace(/(&nbsp;| )+/g, ' ')
  return { html, files: message.files }
}

test('a text with files is written, changed and sent', async () => {
  const page = await openNotes('anna')
  await page.keyboard.type('Read ')
  await page.getByRole('button', { name: 'Bold' }).click()
  await page.keyboard.type('this')
  await page.getByRole('button', { name: 'Bold' }).click()
  await page.keyboard.type(': ')
  await attach(page, ['a.txt', 'letter'], ['wrong.txt', 'not this'], ['b.txt', 'second'])
  // The middle one of three goes, which shows that its neighbours keep their places and their
  // contents.
  await getField(page).getByRole('button', { name: 'Actions: wrong.txt' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  // The caret must be behind the files again, or the list would begin wherever the deletion left
  // it.
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Bullet list' }).click()
  await page.keyboard.type('one')
  await page.keyboard.press('Control+Enter')
  await expect
    .poll(() => readNewest(page))
    .toEqual({
      html: '<p>Read <strong>this</strong>: <br>[file] [file] </p><ul><li>one</li></ul>',
      files: { 'a.txt': inside.digest('letter'), 'b.txt': inside.digest('second') },
    })
  await expect.poll(async () => (await getField(page).innerText()).trim()).toBe('')
})

/**
 * Hands the field a paste event with its own data, so the clipboard of the machine is neither read
 * nor changed. The data maps a MIME type to its text; a file name adds a file with dummy content,
 * as when a program copies text and a picture together.
 */
const paste = (page: Page, data: Record<string, string>, file?: string) =>
  getField(page).evaluate(
    (field, [texts, name]) => {
      // This function runs in the page and can't see the variables of the test, so texts and name
      // come in as its argument.
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
      if (name) clipboardData.items.add(new File(['picture'], name))
      // Only a cancelable event lets the editor hold back the browser's own handling with
      // preventDefault.
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    },
    [data, file] as const,
  )

test('a pasted text is sent as it was read, line by line and cell by cell', async () => {
  const page = await openNotes('ben')
  // The second row has a single cell because "Na" reaches over both rows; the cell must not slip
  // into the first column.
  const table = '<table><tr><td rowspan="2">Na</td><td>1 May</td></tr><tr><td>140</td></tr></table>'
  await paste(page, {
    'text/html': `<div>Insulin 10</div><div>5 units at night</div>${table}<ol type="a" start="4"><li>Rest</li></ol>`,
  })
  // The last piece of the pasted markup stands for all of it: sending earlier could send a part.
  await getField(page).getByText('Rest').waitFor()
  await page.keyboard.press('Control+Enter')
  await expect
    .poll(async () => (await readNewest(page))?.html)
    .toBe(
      '<p>Insulin 10</p><p>5 units at night</p><table dir="ltr"><tbody><tr><td rowspan="2">Na</td><td>1 May</td></tr>' +
        '<tr><td>140</td></tr></tbody></table><ol start="4" type="a"><li>Rest</li></ol>',
    )
  const message = page.getByRole('article').first()
  // The attribute alone proves little, as a style sheet can overrule it; the computed style tells
  // which marker is painted.
  await expect
    .poll(() => message.locator('ol').evaluate(list => getComputedStyle(list).listStyleType))
    .toBe('lower-alpha')
  // How many line breaks innerText puts between blocks depends on their margins, so runs are
  // folded into one. Cells of a row are parted by a tab.
  await expect
    .poll(async () => (await message.innerText()).replace(/\n+/g, '\n'))
    .toContain('Insulin 10\n5 units at night\nNa\t1 May\n140\nRest')
})

// Columns are listed from left to right as they are seen. Here the table is mirrored only where
// the language is Arabic and the text has Arabic in it, even behind a Latin word; either one alone
// leaves it as it was.
test.each([
  ['en', 'سليم', ['Ramipril', '1', '0', '2']],
  ['ar', 'CT سليم', ['2', '0', '1', 'Ramipril']],
  ['ar', 'CT', ['Ramipril', '1', '0', '2']],
] as const)('who writes in "%s" and begins with "%s" sends a table as it looks', async (language, start, columns) => {
  const page = await openNotes('ben')
  const html = `<p>${start}</p><table><tbody><tr><td>Ramipril</td><td>1</td><td>0</td><td>2</td></tr></tbody></table>`
  // The markup travels as base64 inside a comment, and nothing else is pasted, so the table can
  // only come from decoding it. Buffer encodes the Arabic as UTF-8, which btoa would refuse.
  await paste(page, { 'text/html': `<!--quorl-editor-html:${Buffer.from(html).toString('base64')}-->` })
  await getField(page).getByText('Ramipril').waitFor()
  await inside.setLook(page, { language })
  // Found by its place and role, without a label, since the language has just been changed.
  const field = page.frameLocator('#scrollableChat iframe').getByRole('textbox')
  // Sorts the cells by their left edge, because the order in the document is the same in both
  // directions. Mirrored, "Ramipril" comes first in the document but lies furthest right, and so
  // is read last.
  const readColumns = (place: Locator) =>
    place.locator('td').evaluateAll(cells =>
      cells
        .map(cell => ({ text: cell.textContent, left: cell.getBoundingClientRect().left }))
        .sort((one, other) => one.left - other.left)
        .map(({ text }) => text),
    )
  await expect.poll(() => readColumns(field)).toEqual(columns)
  await field.press('Control+Enter')
  await expect.poll(() => readColumns(page.getByRole('article').first())).toEqual(columns)
})

test('what is marked is read on a dark page too, by its author and by who gets it', async () => {
  const page = await openNotes('ben')
  await inside.setLook(page, { dark: true })
  const html = '<p><span style="background-color: rgb(255, 220, 100)">5 mg</span></p>'
  await paste(page, { 'text/html': `<!--quorl-editor-html:${btoa(html)}-->` })
  const getColour = (text: Element) => getComputedStyle(text).color
  // Each channel may be 39 at most: rgb(34, 34, 34) matches, rgb(40, 40, 40) does not, and neither
  // does any colour written as rgba.
  const dark = /^rgb\(([0-3]?\d), ([0-3]?\d), ([0-3]?\d)\)$/
  await expect.poll(() => getField(page).getByText('5 mg').evaluate(getColour)).toMatch(dark)
  await page.keyboard.press('Control+Enter')
  const message = page.getByRole('article').first()
  await expect.poll(() => message.getByText('5 mg').evaluate(getColour)).toMatch(dark)
  // The text around the mark must be light; otherwise the page would not be dark and the two
  // checks above would prove nothing.
  await expect.poll(() => message.evaluate(getColour)).not.toMatch(dark)
})

test('a long letter is pasted at once, and a plain text with its lines and columns; a book is refused', async () => {
  const page = await openNotes('ben')
  // 18 characters 150,000 times over make 2,700,000.
  await paste(page, { 'text/plain': 'Once upon a time. '.repeat(150_000) }) // HugeRTE would be busy for a minute
  await page.getByText('The message is too long. It can have at most 10000 characters.').waitFor()
  // An empty field reads as one line break, so nothing of the book has got in.
  expect(await still(page, () => getField(page).innerText())).toBe('\n')
  // Together these lines have 46,890 characters, more than the notice above allows for a message,
  // and still the field has to take them.
  const lines = Array.from({ length: 3000 }, (_, i) => `Line number ${i}`)
  const startedAt = performance.now()
  await paste(page, { 'text/html': lines.map(line => `<div>${line}</div>`).join('') })
  await getField(page).getByText(lines.at(-1)!).waitFor()
  expect(performance.now() - startedAt).toBeLessThan(5000) // line after line it took a minute
  // A single undo must take back all 3000 lines, so the paste has to count as one step.
  await page.keyboard.press('Control+z')
  await expect.poll(() => getField(page).innerText()).toBe('\n')
  // A tab turns into four spaces, an empty line into an empty paragraph, and a vertical tab begins
  // a new paragraph. In a run of spaces all but the last are non-breaking, or the browser would
  // show just one.
  await paste(page, { 'text/plain': 'Na\t140\n\nK  4\vCl' })
  await getField(page).getByText('Na').waitFor()
  await expect
    .poll(() => getField(page).innerHTML())
    .toBe('<p>Na&nbsp;&nbsp;&nbsp; 140</p><p><br></p><p>K&nbsp; 4</p><p>Cl</p>')
  await page.keyboard.press('Control+a')
  await paste(page, { 'text/plain': 'Na   140' })
  await expect.poll(() => getField(page).innerHTML()).toBe('<p>Na&nbsp;&nbsp; 140</p>')
  // A single pasted paragraph joins the line at the caret: at most one white-space character may
  // stand between "of" and "Na".
  await page.keyboard.press('Home')
  await paste(page, { 'text/html': '<div><p class="MsoNormal"><b>5 mg</b> of </p></div>' })
  await expect.poll(() => getField(page).innerText()).toMatch(/^5 mg of\s?Na\s+140$/)
})

test('an attached file is sent as it was, whatever becomes of the original', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorl-attached-'))
  const [small, large] = ['small.txt', 'large.txt'].map(name => join(folder, name))
  // 8 characters 1,100,000 times over, 8,800,000 bytes.
  const content = 'finding '.repeat(1_100_000) // more than one piece
  await Promise.all([writeFile(small, 'letter'), writeFile(large, content)])
  const page = await openNotes('anna')
  // Given as paths, the files are still tied to the disk. Once the tile is there, one is
  // overwritten and both are deleted, so the message can only be right if the app has kept their
  // contents itself.
  await page.locator('input[type=file]').setInputFiles([small, large])
  await getTile(page, 'large.txt').waitFor()
  await writeFile(small, 'something else')
  await rm(folder, { recursive: true })
  await page.keyboard.press('Control+Enter')
  const files = { 'small.txt': inside.digest('letter'), 'large.txt': inside.digest(content) }
  await expect.poll(async () => (await readNewest(page))?.files).toEqual(files)
})

test('a file that finds no room is named, and the text stays', async () => {
  const page = await openNotes('anna', (await app.openSmall(1_000_000)).page)
  await page.keyboard.type('Findings')
  // Announced before the file is chosen, as the error comes up while it is being attached.
  app.expectError(/could not be attached/)
  const folder = await mkdtemp(join(tmpdir(), 'quorl-refused-'))
  await writeFile(join(folder, 'scan.txt'), Buffer.alloc(9_000_000, 'a'))
  await page.locator('input[type=file]').setInputFiles(join(folder, 'scan.txt'))
  await page.getByText(/scan\.txt/).waitFor()
  await rm(folder, { recursive: true })
  // The exact match also rules out that a tile of the refused file was left behind.
  await expect.poll(() => getField(page).innerText()).toBe('Findings')
})

test('what is pasted keeps its structure, loses its looks and can do nothing', async () => {
  const page = await openNotes('ben')
  app.expectError(/inline event handler/) // refused while the markup is cleaned
  const html =
    '<h1 style="color:red" onclick="alert(1)">Lab</h1><table><tr><td>Hb</td></tr></table>' +
    '<a href="javascript:alert(1)">x</a><img src="x" onerror="alert(1)"><script>alert(1)</script>'
  // The clipboard offers plain text, markup and a picture at once, so the app asks which is meant.
  await paste(page, { 'text/plain': 'Lab', 'text/html': html }, 'preview.png')
  await page.getByRole('dialog').getByRole('radio', { name: 'Formatted text' }).click()
  await expect.poll(() => getField(page).locator('td').innerText()).toBe('Hb')
  const markup = await still(page, () => getField(page).innerHTML())
  expect(markup).toContain('Lab')
  // "preview" is the name of the picture: after the choice of formatted text it must not come
  // along.
  expect(markup).not.toMatch(/style|onclick|javascript|<img|script|preview/)
  // Markup that holds nothing but an image gives way to the file beside it, and no dialog has to
  // be answered.
  await paste(page, { 'text/html': '<img src="https://example.org/x.png">' }, 'picture.png')
  await getTile(page, 'picture.png').waitFor()
})

test('who has only an e-mail address gets the message with its files, and not the names of hidden receivers', async () => {
  const page = await app.enter('clara')
  for (const address of ['doctor@example.org', 'hidden@example.org']) {
    await page.getByRole('button', { name: 'Add an e-mail address' }).first().click()
    await page.keyboard.type(address)
    await page.keyboard.press('Enter')
  }
  // Receivers start out visible; the menu of this one turns it into a hidden one before anything
  // is sent.
  await page.locator('[aria-haspopup]', { hasText: 'hidden' }).press('Enter')
  await page.getByRole('menuitemradio', { name: 'Bcc', exact: true }).press('Enter')
  await getField(page).click()
  await page.keyboard.type('Findings ')
  await attach(page, ['a.txt', 'letter'])
  await page.getByRole('button', { name: 'Send' }).click()
  await expect.poll(async () => (await app.readMails('hidden@example.org')).length).toBe(1)
  const mail = await vi.waitFor(async () => (await app.readMails('doctor@example.org'))[0]!)
  // In the mail a file leaves its name at the place where it stood in the text, while its content
  // is fetched separately by id.
  expect(mail.text).toMatch(/Findings\s+a\.txt \(attached\)/)
  expect(mail.text).not.toContain('hidden')
  const [{ id, name }] = mail.attachments!
  const content = await outcomeOf(fetch(`${app.url}/_mail/${id}`).then(response => response.text()))
  expect([name, content]).toEqual(['a.txt', 'letter'])
})

test('pictures of any shape stand under the text, in the middle of their tiles', async () => {
  const page = await openNotes('anna')
  await page.keyboard.type('A strip')
  // Draws a picture ten times as wide as it is high, a shape that a tile would crop or distort if
  // it were fitted carelessly. The part behind the comma of the data URL is the base64 content.
  const strip = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 80 })
    canvas.getContext('2d')!.fillRect(0, 0, 800, 80)
    return canvas.toDataURL().split(',')[1]
  })
  const file = { name: 'strip.png', mimeType: 'image/png', buffer: Buffer.from(strip, 'base64') }
  await page.locator('input[type=file]').setInputFiles(file)
  await getField(page).getByAltText('strip.png').waitFor()
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => page.getByRole('article').count()).toBe(2) // a note is kept as sent and as received
  const message = page.getByRole('article').first()
  await message.locator('[data-file] img').waitFor()
  // Runs in the page, so the boxes are turned into plain objects that can be handed back to the
  // test.
  const readTile = (message: Element) => {
    const picture = message.querySelector('[data-file] img')!
    const boxOf = (element: Element) => element.getBoundingClientRect().toJSON()
    return {
      tile: boxOf(picture.closest('.quorlFilePreview')!),
      picture: boxOf(picture),
      line: boxOf(message.querySelector('p')!),
      fit: getComputedStyle(picture).objectFit,
    }
  }
  const seen = await still(page, () => message.evaluate(readTile))
  // The image element fills its tile exactly, and "contain" keeps the strip whole inside it. The
  // tile begins at the left edge of the paragraph.
  expect(seen.picture).toEqual(seen.tile)
  expect([seen.fit, seen.tile.x]).toEqual(['contain', seen.line.x])
})

test('a file that falls beside the field stands behind the text, and opens nowhere', async () => {
  const page = await openNotes('anna')
  await page.keyboard.type('See this:')
  const { x, y, height } = await readStillBox(getField(page))
  const devtools = await openTools(page)
  const data = { items: [], files: [resolve('package.json')], dragOperationsMask: 1 }
  // Counts from the upper edge of the field, so height + 150 lies 150 pixels beneath it.
  const hold = (type: 'dragEnter' | 'dragOver' | 'drop', below: number) =>
    devtools.send('Input.dispatchDragEvent', { type, x: x + 30, y: y + below, data })
  const notice = page.getByText('Let go to add to your message')
  await hold('dragEnter', 10)
  for (const below of [10, 11, height + 150, height + 151]) await hold('dragOver', below) // over the text first
  await notice.waitFor()
  await hold('drop', height + 151)
  await getTile(page, 'package.json').waitFor()
  await expect.poll(() => notice.count()).toBe(0)
  await expect.poll(() => getField(page).innerText()).toMatch(/^See this:\s*$/)
  // A browser opens a dropped file by itself if no page takes it, possibly in a new tab; there
  // must still be one page.
  expect(await still(page, () => page.context().pages())).toHaveLength(1)
})
