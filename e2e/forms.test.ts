/*
 * Tries the form fields of the test gallery in a browser: choosing and viewing files, rating a
 * password, long lists, phone numbers and a calendar. One gallery and its browser serve the whole
 * run, while each test gets a new page that opens the forms alone, so that nothing typed before
 * carries over. The files are made in memory, among them a small PNG put together by hand.
 */
import { deflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { samplePdf } from '../scripts/sample-pdf.ts'
import { provideQuickest } from '../scripts/chromium.ts'
import { startTestGallery } from '../scripts/test-gallery.ts'
import { readStillBox } from './waiting.ts'

let gallery: Awaited<ReturnType<typeof startTestGallery>>
let page: Page

beforeAll(async () => {
  gallery = await startTestGallery(provideQuickest())
})
afterAll(() => gallery?.close())

beforeEach(async () => {
  page = await gallery.browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.goto(`${gallery.url}?only=forms`)
})
afterEach(() => page.close())

/** A white picture of 8 × 8 points. */
function createPng(): Buffer {
  // For each value of a byte, the remainder that PNG's CRC-32 needs, worked out bit by bit. 128 is
  // shifted seven times until it is 1, and the eighth step turns it into 0xedb88320. The XOR can
  // give a negative number; the unsigned shift >>> keeps its sign from spreading.
  const crcTable = Array.from({ length: 256 }, (_, n) => {
    let crc = n
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
    return crc
  })
  // A chunk is its length, type, data and checksum. The length counts the data alone, the checksum
  // covers type and data; a reader refuses the picture if either is wrong. Without data, as in
  // IEND, 12 bytes remain.
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    // The sum starts with all bits set and is inverted at the end, as CRC-32 demands. The result
    // is a signed number, which is why it is written with writeInt32BE: the unsigned one throws on
    // negative values.
    const crc = ~body.reduce((sum, byte) => (sum >>> 8) ^ crcTable[(sum ^ byte) & 255], -1)
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    check.writeInt32BE(crc)
    return Buffer.concat([length, body, check])
  }
  // Eight rows of nine bytes: one that names the row's filter, then eight grey points, where 255
  // is white.
  const rows = Buffer.alloc(8 * 9, 255)
  // The filter bytes lie at 0, 9, 18 and so on up to 63. They must be 0 for no filter, as 255 is
  // not a valid one.
  for (let row = 0; row < 8; row++) rows[row * 9] = 0
  // The order is fixed: signature, header, points, end. The header says 8 wide, 8 high, 8 bits a
  // point, grey. The signature is written as latin1, since UTF-8 would make two bytes of \x89.
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.from([0, 0, 0, 8, 0, 0, 0, 8, 8, 0, 0, 0, 0])),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

const PICTURE = { name: 'licence.png', mimeType: 'image/png', buffer: createPng() }
const DOCUMENT = { name: 'diploma.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }
const TEXT = { name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('notes') }
/**
 * Name and type are those of a picture, so only its content can give it away.
 */
const BROKEN = { name: 'broken.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }

test('documents: other types are left out, a removed one can be chosen again, a broken one is reported', async () => {
  const chooser = page.locator('input[type=file]')
  const removers = page.getByRole('button', { name: 'Delete', exact: true })
  const section = page.locator('section', { has: chooser })
  const readNames = () => section.locator('[title]').allTextContents()

  await chooser.setInputFiles([PICTURE, TEXT, DOCUMENT])
  await section.getByText('diploma.pdf').waitFor()
  await expect.poll(readNames).toEqual(['licence.png', 'diploma.pdf'])

  await section.locator(removers).first().click()
  await expect.poll(readNames).toEqual(['diploma.pdf'])
  await chooser.setInputFiles(PICTURE)
  await section.getByText('licence.png').waitFor()

  // The document is in the list already and has to stay there once, while the broken picture must
  // not join it.
  await chooser.setInputFiles([BROKEN, DOCUMENT])
  // The names look the same before and after this choice, so only the alert tells that it has been
  // dealt with.
  await section.getByRole('alert').waitFor()
  await expect.poll(readNames).toEqual(['diploma.pdf', 'licence.png'])

  await section.getByRole('button', { name: 'licence.png' }).click()
  const viewer = page.getByRole('dialog', { name: 'licence.png' })
  // 8 is the width in the header of the PNG, and it is reported only once the picture has been
  // decoded.
  await expect.poll(() => viewer.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(8)
  await page.keyboard.press('Escape')
  await viewer.waitFor({ state: 'detached' })
})

test('a document opens with its pages in their order, and the arrows lead to the next one', async () => {
  const chooser = page.locator('input[type=file]')
  const document = { name: 'certificate.pdf', mimeType: 'application/pdf', buffer: samplePdf({ pages: 3 }) }
  await chooser.setInputFiles([document, PICTURE])
  await page.getByRole('button', { name: 'certificate.pdf' }).click()
  const pages = page.getByRole('dialog', { name: 'certificate.pdf' }).locator('img')
  // The pages have the same size, so their sources are read as well, to tell three pages from one
  // shown three times.
  const read = (images: Element[]) =>
    images.map(image => {
      const { naturalWidth, naturalHeight, src } = image as HTMLImageElement
      return [naturalWidth, naturalHeight, src]
    })
  // Images have no size until they are loaded, so both expectations are tried again until they
  // hold together.
  await vi.waitFor(async () => {
    const seen = await pages.evaluateAll(read)
    expect(seen.map(([width, height]) => [width, height])).toEqual([1, 2, 3].map(() => [595, 842]))
    expect(new Set(seen.map(([, , src]) => src)).size).toBe(3)
  })
  const zoomIn = page.getByRole('dialog').getByRole('button', { name: 'Zoom in' })
  // Starting from 0, this zooms in at least once, and goes on until the first page is wider than
  // the window of 1440. The width is read when the page has come to rest, else a step still under
  // way would be measured.
  for (let width = 0; width <= page.viewportSize()!.width; width = (await readStillBox(pages.first())).width) {
    await zoomIn.click()
  }
  expect((await readStillBox(pages.first())).x).toBe(0) // else its first letters could not be scrolled to
  await page.getByRole('dialog').getByRole('button', { name: 'Next' }).click()
  await page.getByRole('dialog', { name: 'licence.png' }).waitFor()

  // The form behind is out of reach: Tab leads round the buttons, and Escape is heard from each of them.
  for (let stop = 0; stop < 12; stop++) await page.keyboard.press('Tab')
  await page.keyboard.press('Escape')
  // Focus returns to the entry from which the viewer was opened, although another file was shown
  // last.
  await page.locator('main [aria-label*="certificate.pdf"]:focus').waitFor()
})

test('the password estimator is fetched for the first password of eight characters, and rates it', async () => {
  const workers: string[] = []
  page.on('worker', worker => workers.push(worker.url()))
  const field = page.getByLabel('Another password')
  await field.fill('1234567')
  // That no worker has started says something only after it has had time to. Seven characters are
  // one short of the limit.
  await page.waitForTimeout(300)
  expect(workers).toEqual([])
  await field.fill('Krankenschwester-4711-Hafen')
  await page.getByText('Very strong').waitFor({ timeout: 60_000 })
  expect(workers).toHaveLength(1)
})

test('an open list shows the chosen one of thousands, and takes another by its name', async () => {
  const clinic = page.getByLabel('5,000 clinics')
  await clinic.click()
  await page.keyboard.type('clinic 4321')
  await page.keyboard.press('Enter')
  await expect.poll(() => clinic.inputValue()).toBe('Clinic 4321 (Ward 2)')
  await clinic.click()
  await page.getByRole('option', { selected: true }).waitFor()
  // Of the thousands only a few options are in the page at a time, and the chosen one, far down
  // the list, has to be among them.
  await expect.poll(() => page.getByRole('option').count()).toBeLessThan(30)
  // The arrow goes on from the chosen clinic, 4321, to 4322. A list still narrowed to what was
  // typed could not offer that one.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => clinic.inputValue()).toBe('Clinic 4322 (Ward 3)')
})

test('a list reaches over whatever would cut it off, and follows its field', async () => {
  const field = page.getByLabel('Account type')
  const dialog = page.locator('section', { has: field })
  // Makes the section so low that a list laid out inside it would be cut off or would have to be
  // scrolled to.
  await dialog.evaluate(section => {
    section.style.height = '120px'
    section.style.overflow = 'auto'
  })
  await field.click()
  // The list hangs right when it starts where the element around it ends, to within a point, with
  // the same left edge. The point near its bottom must also belong to it, which fails where
  // something covers it or cuts it off.
  const isHanging = () =>
    page.getByRole('listbox').evaluate(list => {
      const { left, top, bottom } = list.getBoundingClientRect()
      const line = list.parentElement!.getBoundingClientRect()
      const isSeen = list.contains(document.elementFromPoint(left + 20, bottom - 10))
      return isSeen && Math.abs(top - line.bottom) < 1 && Math.abs(left - line.left) < 1
    })
  await expect.poll(isHanging).toBe(true)
  await dialog.evaluate(section => section.scrollBy(0, 20))
  // Gives the list time to come loose from its field, as the poll would be content with the first
  // good moment.
  await page.waitForTimeout(100)
  await expect.poll(isHanging).toBe(true)
})

/** Left, the field shows what the form holds; until then, what was written. */
test('a phone number is what the person sees, whether typed, pasted, corrected or moved to another country', async () => {
  const phone = page.getByLabel('Mobile phone')
  const read = async () => (await phone.inputValue()).replace(/\s+/g, ' ').trim()
  // Leaves the field without focus, so the steps that follow begin with a key pressed on the field
  // itself.
  const readStored = async () => {
    await phone.blur()
    return read()
  }
  await phone.waitFor()
  await phone.click()
  await page.keyboard.press('End')
  await page.keyboard.type('0664 1234567')
  await expect.poll(read).toBe('+43 664 1234567')
  await expect.poll(readStored).toBe('+43 6641234567')

  await phone.press('Home')
  // Five steps lead behind "+43 6". Delete takes the second 6, and 99 in its place makes
  // 69941234567 of 6641234567.
  for (let times = 0; times < 5; times++) await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Delete')
  await page.keyboard.type('99')
  await expect.poll(readStored).toBe('+43 69941234567')

  await phone.press('Control+a')
  await page.keyboard.press('Delete')
  // The country outlives the emptying of the field, and the leading 0 is dropped again.
  await page.keyboard.type('0660 765')
  await expect.poll(readStored).toBe('+43 660765')

  await phone.press('End')
  // Inserted in one piece, as a paste is, behind the number already there. A text with its own
  // country code replaces that number, and the (0) is left out.
  await page.keyboard.insertText('+43 (0)664 1234567')
  await expect.poll(readStored).toBe('+43 6641234567')

  // In the middle, a text that becomes another one leaves the caret where it was.
  await phone.press('Home')
  for (let times = 0; times < 4; times++) await page.keyboard.press('ArrowRight')
  // Right behind "+43 " a 0 is dropped like any leading one. The 5 then shows where the caret is:
  // it has to come before 6641234567.
  await page.keyboard.type('0')
  await page.keyboard.type('5')
  await expect.poll(readStored).toBe('+43 56641234567')

  const country = page.getByRole('combobox', { name: 'Country: Austria +43' })
  await country.press('Enter')
  await page.keyboard.type('switz')
  await page.keyboard.press('Enter')
  // Only the country code changes; the digits behind it are kept.
  await expect.poll(readStored).toBe('+41 56641234567')
})

test('a calendar that cannot be fetched says so below its field, and comes with the network', async () => {
  const date = page.getByRole('textbox', { name: 'Date of birth' })
  // The form has to be complete before the network goes, so that only the calendar is left to
  // fetch.
  await page.getByRole('combobox', { name: 'Country: Austria +43' }).waitFor()
  await page.context().setOffline(true)
  await date.click()
  await page.getByRole('alert').filter({ hasText: 'no connection' }).waitFor()
  await page.keyboard.press('Control+a')
  // The field takes a date by hand while its calendar is missing.
  await page.keyboard.type('24/12/1970')
  await page.context().setOffline(false)
  // No further click is made: the calendar has to open by itself once the network is back, and
  // must leave the typed date as it is.
  await page.getByRole('dialog', { name: 'Date of birth' }).waitFor()
  await expect.poll(() => date.inputValue()).toBe('24/12/1970')
})
