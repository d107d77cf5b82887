/*
 * Drops four files onto a page that runs in the desktop shell, and checks what the page lists of
 * them before and after the shell is restarted. A picture and a video are drawn in the page
 * itself, written to a temporary folder beside two tiny documents, and dropped by their paths. The
 * folder, the site and the shell are shared: a start needs the first two, and the restart replaces
 * the third.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Shell } from '../shell/start.ts'
import { servePageModule } from './page-module.ts'
import { startTestShell } from './test-shell.ts'
import { readStillBox, still } from './waiting.ts'

let folder: string
let site: Awaited<ReturnType<typeof servePageModule>>
let shell: Shell

/**
 * Each start uses the same data folder and the same address, so a second shell finds what the
 * first one has stored.
 */
const start = async () => {
  shell = await startTestShell({ url: site.url, dataDir: join(folder, 'data') })
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorl-dropped-'))
  site = await servePageModule('gallery/files/main.tsx')
  await start()
})
afterAll(async () => {
  await shell?.close()
  site?.close()
  await rm(folder, { recursive: true, force: true })
})

/** A picture and a video of it, made by the browser itself. */
const draw = (page: Page) =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1000, height: 500 })
    const context = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm' })
    const pieces: Blob[] = []
    recorder.ondataavailable = ({ data }) => pieces.push(data)
    // A piece is handed over about every 100 ms. Without this interval the data would come only at
    // the stop, and the loop below would never see it reach 2000 bytes.
    recorder.start(100)
    // A busy browser may take its time before it records anything but the start of a film.
    for (let frame = 0; frame < 20 || new Blob(pieces).size < 2000; frame++) {
      context.fillStyle = frame % 2 ? 'red' : 'blue'
      context.fillRect(0, 0, 1000, 500)
      await new Promise(resolve => setTimeout(resolve, 50))
    }
    // The handler is set before the stop is asked for, and the last piece arrives before it is
    // called, so the video is whole afterwards.
    const stopped = new Promise(resolve => (recorder.onstop = resolve))
    recorder.stop()
    await stopped
    const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
    // A blob can't leave the page through evaluate, but a plain array of numbers can.
    const read = async (blob: Blob) => Array.from(new Uint8Array(await blob.arrayBuffer()))
    return { 'scan.png': await read(picture!), 'walk.webm': await read(new Blob(pieces)) }
  })

/** As a person does it: the browser gets the files from the system, not from a script. */
async function drop(page: Page, files: string[]) {
  const { x, y, width, height } = await readStillBox(page.getByLabel('Drop files here'))
  const session = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', {
      type,
      x: x + width / 2,
      y: y + height / 2,
      data: { items: [], files, dragOperationsMask: 1 },
    })
  }
}

/** What a person sees of each file: its name, kind and hash, and the size of its thumbnail. */
async function readList(page: Page) {
  await page.locator('li').nth(3).waitFor()
  // An image that is still loading has a natural width of 0, which would be taken for its size.
  await page.waitForFunction(() => [...document.images].every(image => image.complete))
  const entries = await page.locator('li').evaluateAll(items =>
    items.map(item => {
      const image = item.querySelector('img')
      // An entry without an image ends in null, one with an image in the width of the loaded
      // thumbnail, not the width it is shown at.
      return [...[...item.querySelectorAll('p')].map(text => text.textContent), image && image.naturalWidth]
    }),
  )
  return entries.sort(([a], [b]) => String(a).localeCompare(String(b)))
}

test('dropped files show their kind, hash and thumbnail, also after a restart of the shell', async () => {
  // The sizes expected below come from here: 8 characters make the PDF, and 128 zeros with the 4
  // letters after them make the 132 bytes of the DICOM file.
  const contents = {
    ...(await draw(shell.page)),
    'report.pdf': Buffer.from('%PDF-1.4'),
    'study.dcm': Buffer.concat([Buffer.alloc(128), Buffer.from('DICM')]),
  }
  await mkdir(join(folder, 'desk'))
  const paths = Object.keys(contents).map(name => join(folder, 'desk', name))
  await Promise.all(Object.values(contents).map((content, i) => writeFile(paths[i], Buffer.from(content))))
  await drop(shell.page, paths)

  const hash = expect.stringMatching(/^[0-9a-f]{64}$/)
  await expect
    .poll(() => readList(shell.page))
    .toEqual([
      ['report.pdf', expect.stringContaining('PDF (application/pdf), 8 bytes'), hash, null],
      ['scan.png', expect.stringContaining('Image (image/png)'), hash, 300],
      ['study.dcm', expect.stringContaining('MedicalImage (application/dicom), 132 bytes'), hash, null],
      ['walk.webm', expect.stringContaining('Video (video/webm)'), hash, 300],
    ])
  const seen = await still(shell.page, () => readList(shell.page))
  await shell.close()
  await start()
  await expect.poll(() => readList(shell.page)).toEqual(seen)
})
