/*
 * Measures the study search that the app shows in an iframe: how long a study found there takes to
 * show an image, relative to the same series in a chat, and how long the search form takes to load
 * again. For the first, one set of slices goes both to a sample archive and into a stored message,
 * and each run presses one and then the other on the same page. Both results rest on medians,
 * after a first pass that is not counted.
 */
import type { FrameLocator, Page } from 'playwright-core'
import { DICOM_TAGS } from '../../src/imaging/files/dicom-tags.ts'
import { composePlainArchive } from '../../src/imaging/files/plain-archive.ts'
import { writeDicom } from '../../src/imaging/files/test-dicom.ts'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { type SampleStudy, startSampleArchive } from '../sample-archive.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'
import { AIM_MS } from './reading.ts'

const SLICES = 200
const SIZE = 256
/**
 * Runs that count. The loops go from 0 up to and including this number and leave out run 0, so
 * they make 22 passes for 21 times.
 */
const RUNS = 21
const UID = '1.2.276.5'
const SENDER = '3000000000000000'

/**
 * One image of 256 × 256 pixels at 16 bits, which is 131,072 bytes. Index 0 gets instance number 1
 * and a UID ending in `.0.1`, while the study and series UIDs stay the same, which makes one
 * series of all slices. A row takes 512 bytes, so `i >> 9` is the row number and gives each row a
 * different pattern.
 */
const slice = (index: number) =>
  writeDicom({
    [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.2'],
    [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `${UID}.0.${index + 1}`],
    [DICOM_TAGS.MODALITY]: ['CS', 'CT'],
    [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Weber^Hanna'],
    [DICOM_TAGS.STUDY_ID]: ['UI', UID],
    [DICOM_TAGS.SERIES_ID]: ['UI', `${UID}.0`],
    [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', String(index + 1)],
    [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
    x00280002: ['US', [1]],
    x00280010: ['US', [SIZE]],
    x00280011: ['US', [SIZE]],
    x00280100: ['US', [16]],
    x00280101: ['US', [16]],
    x00280102: ['US', [15]],
    [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [0]],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(SIZE * SIZE * 2).map((_, i) => (i * 7) ^ (i >> 9))],
  })

/** A message with the same images, in the open chat of its sender. */
async function storeSeries(page: Page, userId: string, images: readonly Uint8Array<ArrayBuffer>[]) {
  const entries = images.map((image, index) => ({ name: `A/${index}.DCM`, content: new Blob([image]) }))
  const archive = composePlainArchive([{ name: 'A/' }, ...entries], 'application/dicom-zip')
  // Arguments are serialized on their way into the page, so the archive travels as text; fetching
  // it there as a data URL turns it back into a blob.
  const content = Buffer.from(await archive.arrayBuffer()).toString('base64')
  await page.evaluate(
    async ([userId, people, senderId, content]) => {
      const { db, contactsStore, selectionStore, userSettingsStore } = root!.sessionsStore.cActiveSession!
      userSettingsStore.setViewerOpenFullscreen(false)
      await db.executeTransaction('sample', people)
      const blob = await (await fetch(`data:application/dicom-zip;base64,${content}`)).blob()
      // The folder and name used here return as `dir` and `hash` in the file's record below, and
      // have to agree with them.
      await db.files.writeFile('day', 'sample', blob)
      const common = { messageId: 'message', id: 'sample', name: 'series.zip', type: 'application/dicom-zip' }
      const kind = { attachmentType: 'MedicalImage' as never }
      const file = { ...common, ...kind, size: blob.size, dir: 'day', hash: 'sample', thumb: 0 }
      const times = { createdAt: Date.now(), savedAt: Date.now() }
      const message = { id: 'message', type: 'Editor' as never, senderId, draft: false, read: true, ...times }
      const receiver = { messageId: 'message', contactId: userId, listType: 'to' as never }
      await db.Message.create([], { ...message, eHtml: '<span data-file="sample"></span>' }, [receiver], [file])
      await selectionStore.activateContactMode(await contactsStore.getShortContact(senderId))
    },
    [userId, samplePeople(1, 'none'), SENDER, content] as const,
  )
  // This is the button that the chat runs press later, so the series is on screen before any of
  // them starts.
  await page.locator('[id=sample] > span > button').first().waitFor()
}

async function openSearch(page: Page): Promise<FrameLocator> {
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  await page.locator('[data-panel=WebApps]').getByRole('button', { name: 'Bookmarks' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Tabrix' }).click()
  // A frame locator is looked up anew at each use, so this returns without waiting for the iframe;
  // callers wait for what they need inside it.
  return page.frameLocator('iframe[title=Tabrix]')
}

/** Milliseconds from a press, on the page or in the search, to the frame that shows an image. */
async function measureImage(page: Page, selector: string, isInSearch: boolean) {
  const place = isInSearch ? page.frameLocator('iframe[title=Tabrix]') : page
  // From the corner, the hover below enters the button anew, even if the last run left the pointer
  // on it.
  await page.mouse.move(0, 0)
  await place.locator(selector).first().hover()
  await page.waitForTimeout(AIM_MS)
  // Press and clock both run inside the page, which keeps the round trips to the browser out of
  // the time. The outer page is used for the search too, because the image appears there; the
  // button is reached through `contentDocument`, which needs a frame of the same origin.
  return page.evaluate(
    async ([selector, isInSearch]) => {
      const search = document.querySelector<HTMLIFrameElement>('iframe[title=Tabrix]')!
      const button = (isInSearch ? search.contentDocument! : document).querySelector<HTMLElement>(selector)!
      const start = performance.now()
      button.click()
      do await measureFrame()
      while (!document.querySelector('[data-shown] canvas'))
      const time = performance.now() - start
      root!.sessionsStore.cActiveSession!.viewerStore.board.part.close()
      // A canvas left over from this run would end the next measurement at its first look, so the
      // viewer has to be gone before this returns.
      while (document.querySelector('[data-shown]')) await measureFrame()
      return time
    },
    [selector, isInSearch] as const,
  )
}

export default {
  /** From the press on a study in an archive that answers at once to its image, compared with the same series in a chat. */
  'study-open': () =>
    withSignedInPage(
      async (page, userId) => {
        const images = Array.from({ length: SLICES }, (_, index) => slice(index))
        const study: SampleStudy = {
          uid: UID,
          patientName: 'Weber^Hanna',
          patientId: '1',
          date: '20250513',
          series: [{ modality: 'CT', images }],
        }
        const archive = await startSampleArchive({ studies: [study] })
        try {
          await storeSeries(page, userId, images)
          const search = await openSearch(page)
          await search.getByRole('button', { name: 'Add PACS Server' }).click()
          await search.getByLabel('PACS Server Title').fill('Archive')
          await search.getByLabel('PACS Server URL').fill(archive.url)
          await search.getByRole('button', { name: 'Save' }).click()
          await search.locator('#Modality').selectOption('CT')
          await search.getByRole('button', { name: 'Search', exact: true }).click()
          // `waitFor` rejects when several elements match, so the single study has to give a
          // single row.
          await search.locator('tbody tr').waitFor()
          const times = { archive: [] as number[], chat: [] as number[] }
          for (let run = 0; run <= RUNS; run++) {
            // Taking turns within a run lets a slow spell of the machine fall on both sides of the
            // comparison.
            const found = await measureImage(page, 'tbody button', true)
            const sent = await measureImage(page, '[id=sample] > span > button', false)
            if (!run) continue // the first one fetches the viewer
            times.archive.push(found)
            times.chat.push(sent)
          }
          // Medians of 300 ms and 200 ms would give 1.5; below 1, the archive was quicker than the
          // chat.
          return { value: median(times.archive) / median(times.chat), unit: 'times' }
        } finally {
          await archive.close()
        }
      },
      { width: 1800, height: 900 },
    ),

  /** From opening the search, for the second time, until its form can be filled in. */
  'study-form': () =>
    withSignedInPage(async page => {
      const times: number[] = []
      for (let run = 0; run <= RUNS; run++) {
        // Run 0 opens the search and waits for its form untimed. Later runs get null here and
        // reload that same frame.
        const search = run ? null : await openSearch(page)
        if (search) {
          await search.locator('#PatientLastName').waitFor()
          continue
        }
        times.push(
          await page.evaluate(async () => {
            const frame = document.querySelector<HTMLIFrameElement>('iframe[title=Tabrix]')!
            const start = performance.now()
            frame.contentWindow!.location.reload()
            // Reloading doesn't replace the document at once, so this is still the one from
            // before.
            const old = frame.contentDocument
            // The old document has the field as well, so finding it proves nothing until the frame
            // holds another document. That one may still lack the field, which means another
            // round.
            do await measureFrame()
            while (frame.contentDocument === old || !frame.contentDocument?.querySelector('#PatientLastName'))
            return performance.now() - start
          }),
        )
      }
      return { value: median(times), unit: 'ms' }
    }),
} satisfies Measurements
