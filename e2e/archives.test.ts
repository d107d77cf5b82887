/*
 * Checks how the viewer loads images from an archive over HTTP. A small local server plays the
 * archive with files from e2e/images: it can demand a login, it records requests, and a test can
 * delay or fail its answers through the `before` object it returns. The tests hand the viewer a
 * list of URLs with a login, then wait for the index in data-shown, and some also read a pixel of
 * what is drawn. The last test does this against Orthanc where it is found.
 */
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findOrthanc, startOrthanc } from '../scripts/orthanc.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const LOGIN = `Basic ${Buffer.from('doctor:pacs-test').toString('base64')}`
/**
 * The order counts: the first test picks its expected pixel values by the same index.
 */
const SERIES = ['signed', 'jpeg-ls', 'frames']

/**
 * The page has another origin than this server, so the browser hides any answer without these
 * headers. The refusals carry them too, or the page would see a network failure in place of the
 * status.
 */
const OPEN = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'authorization' }

async function listen(server: ReturnType<typeof createServer>): Promise<string> {
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

type Request = { path: string; authorization?: string }

/** A hospital's archive: it sends its images in answers of several parts, and only to who has a login. */
async function startArchive({ isPlain = false, login = LOGIN } = {}) {
  const requests: Request[] = []
  /** Comes before each answer, and may be the whole answer. */
  const before = { answer: async () => 200 }
  const server = createServer((request, response) => {
    // Browsers ask with OPTIONS, without the login, before they send an Authorization header.
    // Answering here keeps that question from being refused and from being counted in requests.
    if (request.method === 'OPTIONS') return void response.writeHead(204, OPEN).end()
    const { authorization } = request.headers
    const path = request.url!.slice(1)
    requests.push({ path, authorization })
    // An empty login switches the check off. Refused requests have already been recorded, which
    // the count in the second test relies on.
    if (login && authorization !== login) return void response.writeHead(401, OPEN).end()
    // before.answer is looked up anew for each request, so a test can replace it midway. A missing
    // file rejects at once and gives 404, even while the status is still held back.
    void Promise.all([readFile(`e2e/images/${path}.dcm`), before.answer()]).then(
      ([image, status]) => {
        if (status !== 200) return response.writeHead(status, OPEN).end()
        if (isPlain) return response.writeHead(200, { ...OPEN, 'Content-Type': 'application/dicom' }).end(image)
        const type = 'multipart/related; type="application/dicom"; boundary=c0ffee'
        response.writeHead(200, { ...OPEN, 'Content-Type': type })
        // The boundary must match the one in the header, and the empty line ends the part's own
        // headers; the image bytes follow directly.
        response.write('--c0ffee\r\nContent-Type: application/dicom\r\n\r\n')
        response.write(image)
        response.end('\r\n--c0ffee--\r\n')
      },
      () => response.writeHead(404, OPEN).end(),
    )
  })
  const origin = await listen(server)
  return { origin, requests, before, list: (...names: string[]) => names.map(name => `${origin}/${name}`) }
}

/** Of one place in the shown image. */
const readValue = async (page: Page) => (await inside.readImage(page, [[9, 20]]))[0].value
const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })

async function signIn() {
  const page = await app.enter('anna')
  return page
}

test.each([false, true])('an image comes out of an archive with a login; whole answers: %s', async isPlain => {
  app.expectError(/404/) // it has no small picture
  const archive = await startArchive({ isPlain })
  const page = await signIn()
  await inside.viewArchived(page, archive.list(...SERIES), { basic: LOGIN })
  for (const index of SERIES.keys()) {
    await getViewer(page).locator(`[data-shown="${index}"]`).waitFor()
    // The values are 192, 1432 and 1216. All differ, so a picture left over from the image before
    // would not pass.
    await expect.poll(() => readValue(page)).toEqual([[1216 - 1024], [2 * 1216 - 1000], [1216]][index])
    await getViewer(page).getByRole('group').first().press('ArrowDown')
  }
})

test('a login never leaves for another server, and a refused one is tried once', async () => {
  app.expectError(/40[14]|can’t be read/)
  const archive = await startArchive()
  const other = await startArchive({ login: '' })
  const page = await signIn()
  const login = { basic: LOGIN }
  // One login is given for a list that spans two servers, which differ only in their port.
  await inside.viewArchived(page, [...archive.list('signed'), ...other.list('explicit')], login)
  await getViewer(page).locator('[data-shown="0"]').waitFor()
  await getViewer(page).getByRole('group').first().press('ArrowDown')
  await getViewer(page).locator('[data-shown="1"]').waitFor()
  // On an empty list `every` would pass too, but image 1 has been shown by now, so the other
  // server was asked.
  expect(other.requests.every(({ authorization }) => authorization === undefined)).toBe(true)

  // Emptied in place, because the server keeps pushing to this same array.
  archive.requests.length = 0
  const many = Array.from({ length: 100 }, () => 'signed')
  await inside.viewArchived(page, archive.list(...many), { basic: 'Basic d3Jvbmc=' })
  await getViewer(page).getByText('No preview possible').waitFor()
  // The list has 100 entries; asking again for each after a refusal would go far past this limit,
  // which still allows a few requests before the first 401 is back.
  expect(archive.requests.length).toBeLessThan(12)
})

test('an archive is waited for visibly; one that fails says so, and is asked again', async () => {
  app.expectError(/404|503|can’t be read/)
  const archive = await startArchive()
  let fail!: (status: number) => void
  // The promise's resolve is taken out so that the test decides when the answer comes. Every
  // request shares this promise: all wait until fail(503), and later ones get 503 at once.
  const failed = new Promise<number>(resolve => (fail = resolve))
  archive.before.answer = () => failed
  const page = await signIn()
  await inside.viewArchived(page, archive.list('signed'), { basic: LOGIN })
  const viewer = getViewer(page)
  await viewer.getByRole('progressbar').waitFor()
  const look = () => viewer.getByRole('group').first().screenshot()
  const first = await look()
  await expect.poll(async () => (await look()).equals(first)).toBe(false) // its dots move

  fail(503)
  await viewer.getByText('The archive has not sent these images').waitFor()
  // Must come before the click, since the settled promise would answer the new attempt with 503
  // again.
  archive.before.answer = async () => 200
  await viewer.getByRole('button', { name: 'Try again' }).click()
  await viewer.locator('[data-shown="0"]').waitFor()
})

test.skipIf(!findOrthanc())('a real archive shows its images (skipped without Orthanc)', async () => {
  const { call, authorization, close } = await startOrthanc()
  onTestFinished(close)
  await call('/instances', new Uint8Array(await readFile('e2e/images/frames.dcm')))
  const [instance] = await call<Record<string, { Value: string[] }>[]>('/dicom-web/instances')
  const page = await signIn()
  // 00081190 is the DICOM tag for the retrieve URL, so the viewer gets the address that the
  // archive itself names.
  await inside.viewArchived(page, instance['00081190'].Value, { basic: authorization }, 3)
  await getViewer(page).locator('[data-shown="0"]').waitFor()
  await getViewer(page).getByRole('group').first().press('End')
  await getViewer(page).locator('[data-shown="2"]').waitFor()
  // Reads 1416, where the first test reads 1216 from the same file, so this shows that End really
  // moved to another frame.
  await expect.poll(() => readValue(page)).toEqual([1216 + 200])
})
