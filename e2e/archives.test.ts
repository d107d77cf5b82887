import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, request as ask } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findProgram } from '../scripts/system-packages.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const LOGIN = `Basic ${Buffer.from('doctor:pacs-test').toString('base64')}`
const SERIES = ['signed', 'jpeg-ls', 'frames']

const OPEN = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'authorization' }

async function listen(server: ReturnType<typeof createServer>): Promise<string> {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

type Request = { path: string; authorization?: string }

/** A hospital's archive: it sends its images in answers of several parts, and only to who has a login. */
async function startArchive({ isPlain = false, login = LOGIN } = {}) {
  const requests: Request[] = []
  const server = createServer((request, response) => {
    if (request.method === 'OPTIONS') return void response.writeHead(204, OPEN).end()
    const { authorization } = request.headers
    const path = request.url!.slice(1)
    requests.push({ path, authorization })
    if (login && authorization !== login) return void response.writeHead(401, OPEN).end()
    void readFile(`e2e/images/${path}.dcm`).then(
      image => {
        if (isPlain) return response.writeHead(200, { ...OPEN, 'Content-Type': 'application/dicom' }).end(image)
        const type = 'multipart/related; type="application/dicom"; boundary=c0ffee'
        response.writeHead(200, { ...OPEN, 'Content-Type': type })
        response.write('--c0ffee\r\nContent-Type: application/dicom\r\n\r\n')
        response.write(image)
        response.end('\r\n--c0ffee--\r\n')
      },
      () => response.writeHead(404, OPEN).end(),
    )
  })
  const origin = await listen(server)
  return { origin, requests, list: (...names: string[]) => names.map(name => `${origin}/${name}`) }
}

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })

async function signIn() {
  const page = await app.open()
  await app.signIn(page, 'anna')
  return page
}

test.each([false, true])('an image comes out of an archive with a login; whole answers: %s', async isPlain => {
  app.expectError(/404/) // it has no small picture
  const archive = await startArchive({ isPlain })
  const page = await signIn()
  await inside.viewArchived(page, archive.list(...SERIES), { basic: LOGIN })
  for (const index of SERIES.keys()) {
    await getViewer(page).locator(`[data-shown="${index}"]`).waitFor()
    const [{ value }] = await inside.readImage(page, [[9, 20]])
    expect(value).toEqual([[1216 - 1024], [2 * 1216 - 1000], [1216]][index])
    await getViewer(page).getByRole('group').first().press('ArrowDown')
  }
})

test('a login never leaves for another server, and a refused one is tried once', async () => {
  app.expectError(/40[14]|can’t be read/)
  const archive = await startArchive()
  const other = await startArchive({ login: '' })
  const page = await signIn()
  const login = { basic: LOGIN }
  await inside.viewArchived(page, [...archive.list('signed'), ...other.list('explicit')], login)
  await getViewer(page).locator('[data-shown="0"]').waitFor()
  await getViewer(page).getByRole('group').first().press('ArrowDown')
  await getViewer(page).locator('[data-shown="1"]').waitFor()
  expect(other.requests.every(({ authorization }) => authorization === undefined)).toBe(true)

  archive.requests.length = 0
  const many = Array.from({ length: 100 }, () => 'signed')
  await inside.viewArchived(page, archive.list(...many), { basic: 'Basic d3Jvbmc=' })
  await getViewer(page).getByText('No preview possible').waitFor()
  expect(archive.requests.length).toBeLessThan(12)
})

const ORTHANC = findProgram('Orthanc')
const PLUGIN = '/usr/share/orthanc/plugins/libOrthancDicomWeb.so'

/** A real archive, behind a server that lets pages of other origins ask. */
async function startOrthanc() {
  const folder = await mkdtemp(join(tmpdir(), 'quorl-pacs-'))
  const probe = createServer()
  const port = Number(new URL(await listen(probe)).port)
  await new Promise(resolve => probe.close(resolve))
  const settings = {
    ...{
      StorageDirectory: folder,
      IndexDirectory: folder,
      Plugins: [PLUGIN],
      HttpPort: port,
      DicomServerEnabled: false,
    },
    ...{ RemoteAccessAllowed: false, AuthenticationEnabled: true, RegisteredUsers: { doctor: 'pacs-test' } },
    DicomWeb: { Enable: true, Root: '/dicom-web/' },
  }
  await writeFile(join(folder, 'settings.json'), JSON.stringify(settings))
  const archive = spawn(ORTHANC!, [join(folder, 'settings.json')], { stdio: 'ignore' })
  onTestFinished(async () => {
    const end = new Promise(resolve => archive.once('exit', resolve))
    archive.kill()
    await end
    await rm(folder, { recursive: true })
  })
  const origin = await listen(
    createServer((incoming, response) => {
      if (incoming.method === 'OPTIONS') return void response.writeHead(204, OPEN).end()
      const { method, url: path, headers } = incoming
      const passed = ask({ host: '127.0.0.1', port, method, path, headers }, answer => {
        response.writeHead(answer.statusCode!, { ...answer.headers, ...OPEN })
        answer.pipe(response)
      })
      passed.on('error', () => response.writeHead(502, OPEN).end())
      incoming.pipe(passed)
    }),
  )
  const call = async (path: string, body?: Uint8Array<ArrayBuffer>) => {
    const response = await fetch(origin + path, {
      method: body ? 'POST' : 'GET',
      body,
      headers: { Authorization: LOGIN },
    })
    if (!response.ok) throw new Error(`${path}: ${response.status}`)
    return response.json()
  }
  await vi.waitFor(() => call('/system'), { timeout: 30_000 })
  return call
}

test.skipIf(!ORTHANC)('a real archive shows its images (skipped without Orthanc)', async () => {
  const call = await startOrthanc()
  await call('/instances', new Uint8Array(await readFile('e2e/images/frames.dcm')))
  const [instance] = (await call('/dicom-web/instances')) as Record<string, { Value: string[] }>[]
  const page = await signIn()
  await inside.viewArchived(page, instance['00081190'].Value, { basic: LOGIN }, 3)
  await getViewer(page).locator('[data-shown="0"]').waitFor()
  await getViewer(page).getByRole('group').first().press('End')
  await getViewer(page).locator('[data-shown="2"]').waitFor()
  const [{ value }] = await inside.readImage(page, [[9, 20]])
  expect(value).toEqual([1216 + 200])
})
