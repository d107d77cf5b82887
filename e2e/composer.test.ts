import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const getField = (page: Page) => page.getByRole('textbox', { name: 'Write a message' })

async function openNotes(page: Page) {
  await page.evaluate(() => globalThis.root!.sessionsStore.cActiveSession!.selectionStore.activateSelfMode())
  await getField(page).click()
}

const attach = async (page: Page, ...files: [name: string, text: string][]) => {
  const buffers = files.map(([name, text]) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(text) }))
  await page.locator('input[type=file]').setInputFiles(buffers)
  await getField(page).getByText(files.at(-1)![0]).waitFor()
}

/** The newest stored message, and the texts of its files as they lie on the device. */
const readNewest = (page: Page) =>
  page.evaluate(async () => {
    const { db, userId } = globalThis.root!.sessionsStore.cActiveSession!
    const [message] = await db.Message.read.page(userId, userId, 1, 0)
    if (!message) return null
    const files = await db.File.read.byMessageId(message.id)
    const texts = files.map(async ({ name, dir, hash }) => {
      const url = await db.files.getFileUrl(dir, hash)
      return [name, url && (await (await fetch(url)).text())]
    })
    const html = message.eHtml!.replace(/<span data-file="[^"]*"><\/span>/g, '[file]').replace(/(&nbsp;| )+/g, ' ')
    return { html, files: Object.fromEntries(await Promise.all(texts)) }
  })

test('a text with files is written, changed and sent; an empty file goes along', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await openNotes(page)
  await page.keyboard.type('Read ')
  await page.getByRole('button', { name: 'Bold' }).click()
  await page.keyboard.type('this')
  await page.getByRole('button', { name: 'Bold' }).click()
  await page.keyboard.type(': ')
  await attach(page, ['a.txt', 'letter'], ['wrong.txt', 'not this'], ['empty.txt', ''])
  await page.getByRole('button', { name: 'Delete: wrong.txt' }).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'List', exact: true }).click()
  await page.keyboard.type('one')
  await page.keyboard.press('Control+Enter')
  await expect
    .poll(() => readNewest(page))
    .toEqual({
      html: '<p>Read <b>this</b>: [file] [file] </p><ul><li>one</li></ul>',
      files: { 'a.txt': 'letter', 'empty.txt': '' },
    })
  expect((await getField(page).innerText()).trim()).toBe('')
})

const paste = (page: Page, data: Record<string, string>, file?: string) =>
  getField(page).evaluate(
    (field, [texts, name]) => {
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
      if (name) clipboardData.items.add(new File(['picture'], name))
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    },
    [data, file] as const,
  )

test('a pasted text is sent as it was read, line by line and cell by cell', async () => {
  const page = await app.open()
  await app.signIn(page, 'ben')
  await openNotes(page)
  const table = '<table><tr><td rowspan="2">Na</td><td>1 May</td></tr><tr><td>140</td></tr></table>'
  await paste(page, {
    'text/html': `<div>Insulin 10</div><div>5 units at night</div>${table}<ol type="a" start="4"><li>Rest</li></ol>`,
  })
  await getField(page).getByText('Rest').waitFor()
  expect(await page.evaluate(() => globalThis.root!.sessionsStore.cActiveSession!.editorStore.oContent)).toContain(
    'rowspan',
  )
  await page.keyboard.press('Control+Enter')
  await expect
    .poll(async () => (await readNewest(page))?.html)
    .toBe(
      '<p>Insulin 10</p><p>5 units at night</p><table><tbody><tr><td rowspan="2">Na</td><td>1 May</td></tr>' +
        '<tr><td>140</td></tr></tbody></table><ol type="a" start="4"><li>Rest</li></ol>',
    )
  const message = page.getByRole('article').first()
  expect(await message.locator('ol').evaluate(list => getComputedStyle(list).listStyleType)).toBe('lower-alpha')
  expect((await message.innerText()).replace(/\n+/g, '\n')).toContain(
    'Insulin 10\n5 units at night\nNa\t1 May\n140\nRest',
  )
})

test('a long letter is pasted at once, and a plain text with its lines and columns', async () => {
  const page = await app.open()
  await app.signIn(page, 'ben')
  await openNotes(page)
  const lines = Array.from({ length: 3000 }, (_, i) => `Line number ${i}`)
  const startedAt = performance.now()
  await paste(page, { 'text/html': lines.map(line => `<div>${line}</div>`).join('') })
  await getField(page).getByText(lines.at(-1)!).waitFor()
  expect(performance.now() - startedAt).toBeLessThan(5000) // line after line it took a minute
  await page.keyboard.press('Control+z')
  await expect.poll(() => getField(page).innerText()).toBe('\n')
  await paste(page, { 'text/plain': 'Na\t140\n\nK  4' })
  await getField(page).getByText('Na').waitFor()
  expect(await getField(page).innerHTML()).toBe('<p>Na&nbsp;&nbsp;&nbsp; 140</p><p><br></p><p>K&nbsp; 4</p>')
})

test('an attached file is sent as it was, whatever becomes of the original', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorl-attached-'))
  const [small, large] = ['small.txt', 'large.txt'].map(name => join(folder, name))
  const content = 'finding '.repeat(2_500_000) // more than one piece
  await Promise.all([writeFile(small, 'letter'), writeFile(large, content)])
  const page = await app.open()
  await app.signIn(page, 'anna')
  await openNotes(page)
  await page.locator('input[type=file]').setInputFiles([small, large])
  await getField(page).getByText('large.txt').waitFor()
  await writeFile(small, 'something else')
  await rm(folder, { recursive: true })
  await page.keyboard.press('Control+Enter')
  await expect.poll(async () => Object.keys((await readNewest(page))?.files ?? {})).toHaveLength(2)
  const { files } = (await readNewest(page))!
  expect(files['small.txt']).toBe('letter')
  expect(files['large.txt'] === content).toBe(true)
})

test('a file that finds no room is named, and the text stays', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await openNotes(page)
  await page.keyboard.type('Findings')
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize: 1_000_000 })
  app.expectError(/could not be attached/)
  const file = { name: 'scan.txt', mimeType: 'text/plain', buffer: Buffer.alloc(20_000_000, 'a') }
  await page.locator('input[type=file]').setInputFiles(file)
  await page.getByText(/scan\.txt/).waitFor()
  expect(await getField(page).innerText()).toBe('Findings')
})

test('what is pasted keeps its structure, loses its looks and can do nothing', async () => {
  const page = await app.open()
  await app.signIn(page, 'ben')
  await openNotes(page)
  app.expectError(/inline event handler/) // refused while the markup is cleaned
  const html =
    '<h1 style="color:red" onclick="alert(1)">Lab</h1><table><tr><td>Hb</td></tr></table>' +
    '<a href="javascript:alert(1)">x</a><img src="x" onerror="alert(1)"><script>alert(1)</script>'
  await paste(page, { 'text/plain': 'Lab', 'text/html': html }, 'preview.png')
  await expect.poll(() => getField(page).locator('td').innerText()).toBe('Hb')
  const markup = await getField(page).innerHTML()
  expect(markup).toContain('Lab')
  expect(markup).not.toMatch(/style|onclick|javascript|<img|script|preview/)
  await paste(page, { 'text/html': '<img src="https://example.org/x.png">' }, 'picture.png')
  await getField(page).getByText('picture.png').waitFor()
})

test('who has only an e-mail address gets the message with its files, and not the names of hidden receivers', async () => {
  const page = await app.open()
  await app.signIn(page, 'clara')
  await page.evaluate(() => {
    const { selectionStore } = globalThis.root!.sessionsStore.cActiveSession!
    selectionStore.addEmailParticipant('to' as never, 'doctor@example.org')
    selectionStore.addEmailParticipant('bcc' as never, 'hidden@example.org')
  })
  await getField(page).click()
  await page.keyboard.type('Findings ')
  await attach(page, ['a.txt', 'letter'])
  await page.getByRole('button', { name: 'Send' }).click()
  await expect.poll(async () => (await app.readMails('hidden@example.org')).length).toBe(1)
  const [mail] = await app.readMails('doctor@example.org')
  expect(mail.text).toContain('Findings a.txt (attached)')
  expect(mail.text).not.toContain('hidden')
  const [{ id, name }] = mail.attachments!
  expect([name, await (await fetch(`${app.url}/_mail/${id}`)).text()]).toEqual(['a.txt', 'letter'])
})

test('pictures of any shape stand under the text, in the middle of their tiles', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await openNotes(page)
  await page.keyboard.type('A strip')
  const strip = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 80 })
    canvas.getContext('2d')!.fillRect(0, 0, 800, 80)
    return canvas.toDataURL().split(',')[1]
  })
  const file = { name: 'strip.png', mimeType: 'image/png', buffer: Buffer.from(strip, 'base64') }
  await page.locator('input[type=file]').setInputFiles(file)
  await getField(page).getByText('strip.png').waitFor()
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => page.getByRole('article').count()).toBe(2) // a note is kept as sent and as received
  const message = page.getByRole('article').first()
  await message.locator('[data-file] img').waitFor()
  const seen = await message.evaluate(message => {
    const picture = message.querySelector('[data-file] img')!
    const boxOf = (element: Element) => element.getBoundingClientRect().toJSON()
    return {
      tile: boxOf(picture.closest('.quorlFilePreview')!),
      picture: boxOf(picture),
      line: boxOf(message.querySelector('p')!),
      fit: getComputedStyle(picture).objectFit,
    }
  })
  expect(seen.picture).toEqual(seen.tile)
  expect([seen.fit, seen.tile.x]).toEqual(['contain', seen.line.x])
})

test('a file that falls beside the field is attached, and opens nowhere', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await openNotes(page)
  const { x, y, height } = (await getField(page).boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  const data = { items: [], files: [resolve('package.json')], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devtools.send('Input.dispatchDragEvent', { type, x: x + 100, y: y + height + 150, data })
  }
  await getField(page).getByText('package.json').waitFor()
  expect(page.context().pages()).toHaveLength(1)
})
