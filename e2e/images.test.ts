/*
 * Tests how medical images get into a message and out of it again. DICOM files are built in
 * memory, written below a temporary folder and dropped on the message field by their paths; then
 * the tiles, notices and viewers of the page are read back. Two tests change what the app's
 * workers are served, to bring about a full disk or a slow disc. All tests share the temporary
 * folder, and nothing empties it in between, so each needs folder names of its own: files left
 * under the same name would be dropped along with the new ones.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { BlobReader, BlobWriter, ZipWriter } from '@zip.js/zip.js'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { samplePdf } from '../scripts/sample-pdf.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { writeDicom, writeDiscList } from '../src/imaging/files/test-dicom.ts'
import { REPORT } from '../src/imaging/reports/test-report.ts'
import { ZipService } from '../src/storage/zip-service.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { answerRequests, openTools } from './used-pages.ts'
import { outcomeOf, readStillBox, still } from './waiting.ts'

const app = setUpApp()
let folder: string
beforeAll(async () => void (folder = await mkdtemp(join(tmpdir(), 'quorl-images-'))))
afterAll(() => rm(folder, { recursive: true }))

const SIZE = 64
/**
 * Each row climbs from 0 to 252 in steps of 4, so column 10 holds 40 in every row.
 */
const PIXELS = Uint8Array.from({ length: SIZE * SIZE }, (_, i) => (i % SIZE) * 4)

/**
 * Builds an 8-bit grey image of one CT series. The numbers go into the ids: series 2 and number 3
 * give the series id 1.2.2 and the instance id 1.2.2.3. Study id, birth date and sex are the same
 * for everybody, so two patients differ by name only. Equal ids mean the same image to the app,
 * which the tests for duplicates rely on.
 */
const slice = (patient: string, series: number, number: number) =>
  writeDicom({
    [DICOM_TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
    [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.2'],
    [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `1.2.${series}.${number}`],
    [DICOM_TAGS.SERIES_DATE]: ['DA', '20250513'],
    [DICOM_TAGS.SERIES_TIME]: ['TM', '112408'],
    [DICOM_TAGS.MODALITY]: ['CS', 'CT'],
    [DICOM_TAGS.STUDY_DESCRIPTION]: ['LO', 'CT thorax'],
    [DICOM_TAGS.SERIES_DESCRIPTION]: ['LO', `Series ${series}`],
    [DICOM_TAGS.PATIENT_NAME]: ['PN', patient],
    [DICOM_TAGS.PATIENT_BIRTH_DATE]: ['DA', '19611102'],
    [DICOM_TAGS.PATIENT_SEX]: ['CS', 'F'],
    [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'],
    [DICOM_TAGS.SERIES_ID]: ['UI', `1.2.${series}`],
    [DICOM_TAGS.SERIES_NUMBER]: ['IS', `${series}`],
    [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', `${number}`],
    x00280002: ['US', [1]],
    [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
    x00280010: ['US', [SIZE]],
    x00280011: ['US', [SIZE]],
    x00280100: ['US', [8]],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OB', PIXELS],
  })
/** Old programs leave it out: it tells that the file is an image, and how it is written. */
const HEAD_SIZE = 160
/** As discs have it. */
const LIST = writeDicom({ x00041220: ['SQ', [{ x00041430: ['CS', 'PATIENT'] }]] })

/** Answers the path of a folder with these files. */
async function writeFolder(name: string, files: Record<string, Uint8Array>): Promise<string> {
  for (const [path, bytes] of Object.entries(files)) {
    const target = join(folder, name, path)
    // A path such as a/1 needs its folder first. With the recursive option it is no error if the
    // folder is there already, as for the second file in it.
    await mkdir(dirname(target), { recursive: true })
    await writeFile(target, bytes)
  }
  return join(folder, name)
}

/** As from the desktop: folders too. */
async function drop(page: Page, ...files: string[]) {
  // The position is read once the frame no longer moves, since the events below go to fixed
  // coordinates: a box at x 100 and y 50 that is 600 wide is hit at 680, 70.
  const box = await readStillBox(page.locator('iframe[title="Write a message"]'))
  const browser = await openTools(page)
  const at = { x: box.x + box.width - 20, y: box.y + 20, data: { items: [], files, dragOperationsMask: 1 } }
  // The order is that of a real drag: a page gets a drop only after it has accepted the drag that
  // entered and hovered over it.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, ...at })
  }
}

/** A device that hasn't tried yet how its private files answer, so that a test can change them. */
const FRESH = true

/**
 * Leads to a chat with the cursor in the message field, so that a test can type at once. A fresh
 * page is opened and signed in here, instead of being taken from the app's helper for entering.
 */
async function openChat(user: string, partner: string, isFresh = false): Promise<Page> {
  const page = await (isFresh ? app.open() : app.enter(user))
  if (isFresh) await app.signIn(page, user)
  await inside.waitUntilOnline(page)
  await inside.openChat(page, app.idOf(partner))
  await getField(page).click()
  return page
}

/** Waits until the app says this, and answers that it is read. */
async function acknowledge(page: Page, text: string) {
  // Waiting until the notice is gone keeps a later call from finding this one again and taking it
  // for a new one.
  const notice = page.getByRole('alert').filter({ hasText: text })
  await notice.getByRole('button', { name: 'Close' }).click()
  await notice.waitFor({ state: 'detached' })
}

/**
 * Answers one list of texts for each tile, in the order of the message. It does not wait for
 * tiles: a field without images gives an empty list at once, so callers poll or wait until the
 * answer stays the same.
 */
const readTiles = (page: Page) =>
  getField(page)
    .locator('[data-dicom]')
    .evaluateAll(tiles =>
      tiles.map(tile =>
        Array.from(tile.querySelectorAll('.dicomMetadataSubContainer > span'), ({ textContent }) => textContent),
      ),
    )
/** Of each series its description and how many images it has. */
const readSeries = async (page: Page) => (await readTiles(page)).map(facts => facts.slice(-2).join(': '))

test('of a disc with two patients one is chosen; the receiver sees whose images came, and saves a series whole', async () => {
  const [anna, ben] = [await openChat('anna', 'ben'), await openChat('ben', 'anna')]
  // The order 3, 1, 2 makes file names and instance numbers disagree: IM0 holds number 3. The
  // saved archive can thus show which of them it is sorted by.
  const images = [3, 1, 2].map(number => slice('Şahin^Gül', 1, number))
  const disc = await writeFolder('disc', {
    'AUTORUN.INF': Buffer.from('[autorun]'),
    DICOMDIR: LIST,
    ...Object.fromEntries(images.map((image, i) => [`IMAGES/A/IM${i}`, image])),
    'IMAGES/B/IM1': slice('Şahin^Gül', 2, 1),
    'IMAGES/C/IM1': slice('Иванова^Анна', 3, 1),
    'Report.pdf': samplePdf({ pages: 1 }),
  })
  await drop(anna, disc)
  // Both patients have to be offered, though only the other one is chosen. The name with Cyrillic
  // letters also shows that the character set of the files is heeded.
  await anna.getByRole('radio', { name: 'Иванова, Анна | 02.11.1961 | F' }).waitFor()
  await anna.getByRole('radio', { name: 'Şahin, Gül | 02.11.1961 | F' }).click()
  const facts = ['Şahin, Gül', 'F - 02.11.1961', 'CT thorax', '13.05.2025, 11:24:08']
  await expect
    .poll(() => readTiles(anna))
    .toEqual([
      [...facts, 'Series 1', '3'],
      [...facts, 'Series 2', '1'],
    ])
  await acknowledge(anna, 'Report.pdf') // nobody knows whose it is
  // One for each series of the chosen patient; a third would be the PDF, which must stay out.
  await expect.poll(() => getField(anna).locator('[data-url]').count()).toBe(2)
  await anna.getByRole('button', { name: 'Send' }).click()

  // Made of the patient's name, birth date and sex, the date of the series and its id.
  const name = 'Şahin, Gül_02-11-1961_F_13-05-2025_1.2.1.zip'
  await ben.getByText('Series 1').last().waitFor() // below the picture while it arrives
  await ben
    .getByRole('button', { name: /Series 1/ })
    .last()
    .click()
  // The wait begins before the click, because a download that started earlier would be missed.
  const download = ben.waitForEvent('download')
  await ben.getByRole('menuitem', { name: 'Save' }).click()
  const saved = await download
  expect(saved.suggestedFilename()).toBe(name)
  const archive = new Blob([await readFile(await saved.path())])
  const { entries } = await outcomeOf(ZipService.readFromBlob(archive))
  const contents = entries.filter(entry => !entry.directory)
  expect(contents.map(({ filename }) => filename.split('/').at(-1))).toEqual(['0.DCM', '1.DCM', '2.DCM'])
  // The images were made in the order 3, 1, 2, hence these names. The archive has to hold them by
  // instance number, so 0.DCM is compared with number 1, and every byte must be as it was in the
  // file that was dropped.
  const [third, first, second] = images
  for (const [i, image] of [first, second, third].entries()) {
    const blob = await ZipService.getBlobData(contents[i])
    expect(Buffer.from(await outcomeOf(blob!.arrayBuffer())).equals(image)).toBe(true)
  }
})

test('a message stays about one patient, and a series grows by what comes later', async () => {
  const page = await openChat('anna', 'ben')
  // Cut off at the front, the file starts in a different way from the others, yet it has to count
  // as an image of Series 2.
  const withoutHead = slice('Roe^Jane', 2, 1).slice(HEAD_SIZE)
  const own = await writeFolder('own', { 'a/1': slice('Roe^Jane', 1, 1), 'b/1': withoutHead })
  // Number 2 of Series 1 is new and has to join the tile that is there, so its count goes from 1
  // to 2. The image of the other patient is left out, and a notice says so.
  const later = await writeFolder('later', { '1': slice('Roe^Jane', 1, 2), '2': slice('Doe^John', 9, 1) })
  const foreign = await writeFolder('foreign', { '1': slice('Doe^John', 9, 1) })
  await drop(page, own)
  await expect.poll(() => readSeries(page)).toEqual(['Series 1: 1', 'Series 2: 1'])
  await drop(page, own)
  await acknowledge(page, 'These images are in the message already.')
  await drop(page, foreign)
  await acknowledge(page, 'A message can be about one patient only.')
  await drop(page, later)
  await acknowledge(page, 'Images of other patients were left out.')
  await expect.poll(() => readSeries(page)).toEqual(['Series 1: 2', 'Series 2: 1'])

  // An empty message is no longer bound to a patient, so the folder that was refused before is now
  // taken.
  await getField(page).click()
  await page.keyboard.press('Control+A')
  await page.keyboard.press('Delete')
  await drop(page, foreign)
  await expect.poll(() => readSeries(page)).toEqual(['Series 9: 1'])
})

test('what is damaged or no image is named; whole series come all the same, and the draft stays', async () => {
  const page = await openChat('anna', 'ben')
  app.expectError(/was not read|was not opened/)
  await page.keyboard.type('Please look')
  const [whole, other] = [slice('Roe^Jane', 1, 1), slice('Roe^Jane', 2, 1)]
  // The list names a/1 and a/2, but its case below puts only a/1 on the disk.
  const listed = [1, 2].map(number => ({ series: '1.2.1', instance: `1.2.1.${number}`, path: `a/${number}` }))
  // Pairs the files of a folder with a part of the notice they must cause. In the third case two
  // files are cut short: one is named, the other is the “1 more”. The position of a case becomes
  // the name of its folder, and the last notice contains that name, so a new case in front of it
  // would change “case5”.
  const cases: [files: Record<string, Uint8Array>, notice: string][] = [
    [{ 'a/1': whole.slice(0, -9) }, '“1” is damaged or incomplete'],
    [{ 'a/1': whole, 'a/2': new Uint8Array() }, '“2” is damaged or incomplete'],
    [{ 'a/1': whole, 'a/2': slice('Roe^Jane', 1, 2).slice(0, 900), 'a/3': whole.slice(0, 200) }, 'and 1 more'],
    [{ DICOMDIR: LIST }, '“DICOMDIR” only lists the images of a disc'],
    [{ DICOMDIR: writeDiscList(listed), 'a/1': whole }, 'The disc lists “2”, which is not there'],
    [{ 'viewer.exe': Buffer.from('MZ') }, 'There are no medical images in “case5”'],
  ]
  for (const [i, [files, notice]] of cases.entries()) {
    await drop(page, await writeFolder(`case${i}`, files))
    await acknowledge(page, notice)
    // The message is empty from the start, so a poll would succeed before anything could go wrong.
    // This also shows that a whole image is held back when its series has a damaged or missing
    // one.
    expect(await still(page, () => readSeries(page))).toEqual([])
  }
  // Series 1 has a whole file and a cut one and stays out as a whole; Series 2 has nothing wrong
  // with it and is inserted.
  await drop(page, await writeFolder('mixed', { 'a/1': whole, 'a/2': whole.slice(0, -9), 'b/1': other }))
  await acknowledge(page, '“2” is damaged or incomplete')
  await expect.poll(() => readSeries(page)).toEqual(['Series 2: 1'])
  await expect.poll(() => getField(page).innerText()).toContain('Please look')
})

type Entry = { name: string; content: Uint8Array<ArrayBuffer> | string; password?: string }

/**
 * Packs the entries in the order given and answers the path of the archive itself, not of its
 * folder. Without entries the archive is valid but empty; an entry with a password is encrypted.
 * All archives land in one folder, so a name used twice would overwrite the first.
 */
async function writeArchive(name: string, ...entries: Entry[]): Promise<string> {
  const writer = new ZipWriter(new BlobWriter())
  for (const { name: path, content, password } of entries) {
    await writer.add(path, new BlobReader(new Blob([content])), { password })
  }
  const archive = await writer.close()
  return join(await writeFolder('archives', { [name]: new Uint8Array(await archive.arrayBuffer()) }), name)
}

test('archives with images are opened, all others are attached as they are', async () => {
  const page = await openChat('anna', 'ben')
  app.expectError(/was not opened/)
  const image = slice('Roe^Jane', 1, 1)
  const report = { name: 'a/Report.pdf', content: '%PDF-1.4' }
  const notes = { name: 'a/notes.txt', content: 'Please look at the left lung' }
  await drop(
    page,
    await writeArchive('empty.zip'),
    await writeArchive('secret.zip', { name: 'IM1', content: image, password: 'secret' }),
    await writeArchive(
      'study.zip',
      { name: 'a/IM1', content: image },
      { name: 'b/IM1', content: image },
      report,
      notes,
    ),
    await writeArchive('letters.zip', { name: 'letter.txt', content: 'Dear colleague' }),
  )
  // This archive cannot be read, yet it is attached all the same, as the list of names below
  // shows.
  await acknowledge(page, 'secret.zip cannot be opened as an archive.')
  // The text file from the opened archive is not attached but named, so that the user can add it.
  await acknowledge(page, 'please add them yourself: notes.txt')
  // The archive holds the same image under a and b, and it counts once.
  await expect.poll(() => readSeries(page)).toEqual(['Series 1: 1'])
  const others = getField(page).locator('[data-url]:not([data-dicom])')
  const readNames = () => others.evaluateAll(tiles => tiles.map(tile => (tile as HTMLElement).dataset.name))
  // The study archive is missing here because its contents took its place: the image became a
  // tile, and the report stands after the archives that were attached whole.
  await expect.poll(readNames).toEqual(['empty.zip', 'secret.zip', 'letters.zip', 'Report.pdf'])
})

/** Stands before the worker's own program: private files answer as quickly as in a normal window, where images are copied. */
const NORMAL_WINDOW = 'if (!globalThis.document) FileSystemSyncAccessHandle.prototype.getSize = () => 0\n'
/** There is room for one image, and later for all. */
const FULL_DISK = `if (!globalThis.document) {
  let writes = 0
  const { write } = FileSystemSyncAccessHandle.prototype
  FileSystemSyncAccessHandle.prototype.write = function (...data) {
    if (++writes === 2) throw new DOMException('No space left', 'QuotaExceededError')
    return write.apply(this, data)
  }
}
`

test('a disk that fills up leaves the draft as it was, and the next try works', async () => {
  const page = await openChat('anna', 'ben', FRESH)
  app.expectError(/was not read/)
  await page.keyboard.type('Please look')
  // The keys are the beginnings of the workers' file names. The added lines run before the
  // worker's program, so the methods are already replaced when it first uses them.
  for (const [worker, start] of Object.entries({ image: FULL_DISK, media: NORMAL_WINDOW })) {
    await page.route(`**/${worker}-worker-*.js`, async route => {
      const response = await route.fetch()
      await route.fulfill({ response, body: start + (await response.text()) })
    })
  }
  // Two images are needed, as only the second write throws: with the first one stored, the whole
  // drop still has to be taken back.
  const images = await writeFolder('large', { '1': slice('Roe^Jane', 1, 1), '2': slice('Roe^Jane', 1, 2) })
  await drop(page, images)
  await acknowledge(page, 'there was no room')
  expect(await still(page, () => readSeries(page))).toEqual([])
  // An editable field may end in a line break that nobody typed, which trim takes away.
  expect(await still(page, async () => (await getField(page).innerText()).trim())).toBe('Please look')
  // The counter is past 2 by now, and it throws at exactly 2, so further writes of the same worker
  // go through.
  await drop(page, images)
  await expect.poll(() => readSeries(page)).toEqual(['Series 1: 2'])
})

test('who does not want to wait for a slow disc goes on writing at once, and nothing of it comes later', async () => {
  const page = await openChat('anna', 'ben', FRESH) // its worker is fetched anew
  // The empty function only gives the variable a value at first. A promise runs its callback at
  // once, so from the next line on it is the one that resolves.
  let readOn = () => {}
  const isRead = new Promise<void>(resolve => (readOn = resolve))
  await answerRequests(page, '**/image-worker-*.js', async route => {
    const response = await route.fetch()
    // Of the scripts that match the pattern, only one that listens for messages is held back; the
    // others are answered at once. Reading cannot begin until the script is there, so the dialog
    // stays long enough to be cancelled.
    if ((await response.text()).includes('onmessage=')) await isRead // as if the disc gave nothing
    await route.fulfill({ response })
  })
  const images = await writeFolder('slow', { '1': slice('Roe^Jane', 1, 1) })
  await drop(page, images)
  const progress = page.getByRole('dialog').filter({ hasText: 'Images are being read' })
  await progress.getByRole('button', { name: 'Cancel' }).click()
  await progress.waitFor({ state: 'detached' })
  await getField(page).click()
  await page.keyboard.type('Later')
  // The held script is released only after the cancelling and the typing. If the first drop still
  // went on, Series 1 would now turn up beside Series 2 and the list below would not match.
  readOn()
  await drop(page, await writeFolder('fast', { '1': slice('Roe^Jane', 2, 1) }))
  await expect.poll(() => readSeries(page)).toEqual(['Series 2: 1'])
  await expect.poll(() => getField(page).innerText()).toContain('Later')
})

test('a structured report is read as a document, before it is sent and by its receiver', async () => {
  const [anna, ben] = [await openChat('anna', 'ben'), await openChat('ben', 'anna')]
  await inside.openViewerBesideChat(anna)
  const ids = { [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'], [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.9'] } as const
  const patient = { [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Иванова^Анна'] } as const
  // Later entries replace earlier ones, so the ids and the patient have to come after the
  // ready-made report to take effect.
  const report = writeDicom({ ...REPORT, ...ids, ...patient, [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', '1.2.9.1'] })
  await drop(anna, await writeFolder('report', { 'SR/1': report }))
  const actions = getField(anna).locator('[data-dicom] button')
  await actions.click()
  await anna.getByRole('menuitem', { name: 'View' }).last().click()
  const readReport = (page: Page) => page.getByRole('article').filter({ hasText: 'Comprehensive report' })
  // The tags have to be readable as text: if the report's content were taken for HTML, this text
  // would not be found.
  await readReport(anna).getByText('<b>Kein</b> Befund').waitFor()
  // Kept to be compared with what the receiver sees, which has to be the same to the letter.
  const text = await still(anna, () => readReport(anna).innerText())
  await anna.getByRole('button', { name: 'Send' }).click()
  await ben
    .getByRole('button', { name: /1\.2\.9\.zip/ })
    .last() // once the file comes, the one that opens it stands before its actions
    .click({ timeout: 60_000 })
  await ben.getByRole('menuitem', { name: 'View' }).last().click()
  await readReport(ben).getByText('Верхняя доля').waitFor()
  await expect.poll(() => readReport(ben).innerText()).toBe(text)
})

/** How light a tile's picture is, from 0 to 255. */
const readLight = (page: Page) =>
  getField(page)
    .locator('[data-dicom] img')
    .evaluate(async (image: HTMLImageElement) => {
      // An image that is not decoded yet would leave the canvas empty and read as 0. If it cannot
      // be decoded, this throws.
      await image.decode()
      const context = new OffscreenCanvas(1, 1).getContext('2d')!
      // The whole picture is shrunk into a single pixel, whose red part stands for the lightness;
      // in a grey picture all three colours are equal. Black or nothing at all gives 0.
      context.drawImage(image, 0, 0, 1, 1)
      return context.getImageData(0, 0, 1, 1).data[0]
    })

test('documents among the images have a picture, and open one below the other', async () => {
  const page = await openChat('anna', 'ben')
  // Four documents of one series with two pages each make the eight pages that the viewer counts
  // below.
  const files = [1, 2, 3, 4].map(number => {
    const document = { [DICOM_TAGS.ENCAPSULATED_DOCUMENT]: ['OB', samplePdf({ pages: 2 })] } as const
    const kind = { [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.104.1'] } as const
    const ids = { [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'], [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.8'] } as const
    const own = { [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `1.2.8.${number}`] } as const
    return writeDicom({ ...ids, ...kind, ...own, ...document, [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', `${number}`] })
  })
  // The entries of an array are pairs of index and value, so the files are named 0 to 3.
  await drop(page, await writeFolder('documents', Object.fromEntries(files.entries())))
  await getField(page).locator('[data-dicom]').waitFor()
  await expect.poll(() => readLight(page)).toBeGreaterThan(60)
  await getField(page).locator('[data-dicom] img').click()
  const viewer = page.getByRole('region', { name: 'Viewer' })
  await viewer.getByText('1 / 8').waitFor()
  const countReaders = () => page.workers().filter(worker => worker.url().includes('pdf-worker')).length
  await expect.poll(countReaders).toBeLessThan(3) // one reads, one is ready for the next document
  // Each document has a page 2; the last of them belongs to the fourth document and is page 8 of
  // all.
  const last = viewer.locator('[data-page="2"]').last()
  await last.scrollIntoViewIfNeeded()
  await last.getByText('Page 2').waitFor()
  await viewer.getByText('8 / 8').waitFor()
})

test('packed images have a picture too', async () => {
  const page = await openChat('anna', 'ben')
  // The path starts from the working directory, so the tests have to be run from the folder that
  // contains e2e. Unlike the others, this file goes in through the file input and not by a drop.
  const packed = {
    name: 'packed.dcm',
    mimeType: 'application/dicom',
    buffer: await readFile('e2e/images/jpeg-2000.dcm'),
  }
  await page.locator('input[type=file]').first().setInputFiles(packed)
  await getField(page).locator('[data-dicom]').waitFor()
  await expect.poll(() => readLight(page)).toBeGreaterThan(60)
})
