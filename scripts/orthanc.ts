import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Advice } from './advice.ts'
import { findProgram, installSystemPackages } from './system-packages.ts'

const START_LIMIT_MS = 60_000
const LOGIN = { username: 'doctor', password: 'pacs-test' }
const BASIC = `Basic ${Buffer.from(`${LOGIN.username}:${LOGIN.password}`).toString('base64')}`
const CORS = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'Authorization' }

/** Debian keeps it among the services, where a normal user's PATH doesn't lead. */
const SERVICE = '/usr/sbin/Orthanc'
export const findOrthanc = () => findProgram('Orthanc') ?? (existsSync(SERVICE) ? SERVICE : undefined)

/** Installs the archive where this process may, and says what to install where it may not. */
export function provideOrthanc() {
  if (!findOrthanc()) installSystemPackages(['orthanc', 'orthanc-dicomweb'], 'A real archive of medical images')
}

async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await new Promise(done => server.close(done))
  return port
}

/**
 * A real archive on this computer, as it is installed, behind a server that does no more than a hospital's proxy: it lets
 * pages of other origins ask, and may put a path in front. Nothing of it stays behind.
 */
export async function startOrthanc(front = '') {
  const program = findOrthanc()
  if (!program) throw new Advice('Orthanc is not installed')
  const [folder, port] = [await mkdtemp(join(tmpdir(), 'quorl-pacs-')), await findFreePort()]
  const settings = {
    StorageDirectory: folder,
    IndexDirectory: folder,
    Plugins: ['/usr/share/orthanc/plugins/libOrthancDicomWeb.so'],
    HttpPort: port,
    DicomServerEnabled: false,
    RemoteAccessAllowed: false,
    AuthenticationEnabled: true,
    RegisteredUsers: { [LOGIN.username]: LOGIN.password },
    DicomWeb: { Enable: true, Root: '/dicom-web/' },
    DefaultEncoding: 'Utf8', // else names keep only their Latin letters
  }
  await writeFile(join(folder, 'settings.json'), JSON.stringify(settings))
  const archive = spawn(program, [join(folder, 'settings.json')], { stdio: 'ignore' })
  const ended = new Promise(resolve => archive.once('exit', resolve))

  const proxy = createServer((incoming, response) => {
    if (incoming.method === 'OPTIONS') return void response.writeHead(204, CORS).end()
    const { method, headers } = incoming
    if (!incoming.url!.startsWith(`${front}/`)) return void response.writeHead(404, CORS).end()
    const path = incoming.url!.slice(front.length)
    const passed = request({ host: '127.0.0.1', port, method, path, headers, agent: false }, answer => {
      response.writeHead(answer.statusCode!, { ...answer.headers, ...CORS })
      answer.pipe(response)
    })
    passed.on('error', () => response.writeHead(502, CORS).end())
    incoming.pipe(passed)
  }).listen(0, '127.0.0.1')
  proxy.keepAliveTimeout = 0
  await once(proxy, 'listening')
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}${front}`

  const close = async () => {
    archive.kill()
    proxy.closeAllConnections()
    proxy.close()
    await ended
    await rm(folder, { recursive: true, force: true })
  }
  /** Reads something, or stores a file. */
  const call = async <T = unknown>(path: string, body?: Uint8Array<ArrayBuffer>): Promise<T> => {
    const method = body ? 'POST' : 'GET'
    const response = await fetch(address + path, { method, body, headers: { Authorization: BASIC } })
    if (!response.ok) throw new Error(`${path}: ${response.status}`)
    return response.json() as Promise<T>
  }
  for (const start = Date.now(); ; await wait(100)) {
    const isReady = await call('/system').then(
      () => true,
      () => false,
    )
    if (isReady) return { url: `${address}/dicom-web`, login: LOGIN, authorization: BASIC, call, close }
    if (Date.now() - start < START_LIMIT_MS && archive.exitCode === null) continue
    await close()
    throw new Error('The archive did not start')
  }
}
