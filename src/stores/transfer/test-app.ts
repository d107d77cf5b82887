import { createHash } from 'node:crypto'
import { vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { type DirContentEntry, AppFiles } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import type { createDatabasePool } from 'src/storage/test-database'
import type { RootStore } from '../root-store'
import { SessionStore } from '../session/session-store'
import { createTestRoot, runOn } from '../settings/test-settings'
import { TestBackEnd, TestSocket } from './test-back-end'
import { currentDeviceId, type Process, runIn, TestClock } from './test-clock'
import { page, TestDevice, TestWorld } from './test-delivery'

const STILL_TURNS = 8
const LEARNING_MS = 5000
const START = Date.UTC(2027, 0, 4, 8)

/** Beside the places of files, which the purifier loses in this page. */
const hasAttributes = (part: ParentNode) =>
  [...part.querySelectorAll('*')].some(({ attributes }) => [...attributes].some(({ name }) => name !== 'data-file'))
// For the one question that is asked of it.
Object.assign(Object.getPrototypeOf(new page.DOMParser().parseFromString('', 'text/html')), {
  evaluate: (_path: string, part: ParentNode) => ({ booleanValue: hasAttributes(part) }),
})

/** What the app fetches when it is used: the clock doesn't wait for a program that is still being read. */
await Promise.all([import('dompurify'), import('file-type/core'), import('src/storage/zip-library')])

/** One device with the app as it is: only the page, the back end and the network around it are stand-ins. */
export class AppDevice extends TestDevice {
  declare protected readonly world: AppWorld
  process!: Process
  /** Called at each start, before anything happens. */
  onStart: (session: SessionStore) => void = () => undefined
  socket!: TestSocket

  override async start() {
    const { world, userId, deviceId } = this
    const process = { deviceId, isOver: false, isAsleep: false }
    this.process = process
    this.isRunning = true
    this.run(() => {
      const db = this.openStorage()
      this.socket = new TestSocket(world.backEnd, process, userId)
      const root = Object.assign(Object.create(world.root), { socketApi: this.socket }) as RootStore
      const token = `${userId} ${deviceId}`
      const facts = { loginTime: Date.now(), userId, token, shouldRemoveDevice: false, askSyncDevice: false }
      this.session = new SessionStore({ ...facts, root, db, guestData: null, firstLogin: false })
      this.onStart(this.session)
      world.network.join(this.session, deviceId)
      this.session.initialize().catch(error => console.error('The session did not start', error))
      this.connect()
    })
  }

  /** As this device. */
  run<T>(work: () => T): T {
    return runIn(this.process, work)
  }

  connect() {
    this.socket.setIsConnected(true)
  }

  /** The line breaks; links to others too. */
  disconnect() {
    this.world.backEnd.leave(this.socket)
    this.socket.setIsConnected(false)
    this.world.network.cutOff(this.session)
  }

  /** As the app of a phone that is put away: it does nothing, while others lose it. */
  sleep() {
    this.process.isAsleep = true
    this.world.backEnd.leave(this.socket)
    this.world.network.strand(this.session)
  }

  /** All that it has waited for is due; that its links are dead, it learns a moment later. */
  wake() {
    if (!this.isRunning || !this.process.isAsleep) return
    this.process.isAsleep = false
    this.socket.setIsConnected(false)
    this.connect()
    this.run(() => setTimeout(() => this.world.network.cutStranded(this.session), LEARNING_MS))
  }

  override kill() {
    if (!this.isRunning) return
    this.isRunning = false
    this.endRun()
    this.world.network.leave(this.session)
    this.world.backEnd.leave(this.socket)
    this.run(() => void this.session.destroy())
    this.world.network.cutOff(this.session)
    this.process.isOver = true
  }

  override updatePresence() {}
}

/** A world of whole apps with one back end. */
export class AppWorld extends TestWorld {
  declare readonly devices: AppDevice[]
  readonly backEnd = new TestBackEnd()
  readonly clock: TestClock
  readonly root: RootStore
  private readonly addresses = new Map<string, Blob>()

  constructor(private readonly databases: ReturnType<typeof createDatabasePool>) {
    super()
    this.clock = new TestClock()
    vi.setSystemTime(START)
    // At once, and not by other threads, which are through in any order.
    vi.spyOn(crypto.subtle, 'digest').mockImplementation(async (_name, data) => {
      const hash = createHash('sha256').update(new Uint8Array(data as ArrayBuffer))
      return new Uint8Array(hash.digest()).buffer
    })
    const { document, location, localStorage, sessionStorage } = page
    for (const [name, value] of Object.entries({
      window: page,
      document,
      location,
      localStorage,
      sessionStorage,
      Element: page.Element,
      Node: page.Node,
      HTMLElement: page.HTMLElement,
      XPathResult: {},
    }))
      vi.stubGlobal(name, value)
    vi.stubGlobal('fetch', (address: string, init: Parameters<TestBackEnd['request']>[2] = {}) =>
      this.fetch(address, init),
    )
    vi.spyOn(Environment, 'deviceId', 'get').mockImplementation(currentDeviceId)
    vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => {
      const url = `blob:${this.addresses.size}-${crypto.randomUUID()}`
      this.addresses.set(url, blob as Blob)
      return url
    })
    vi.spyOn(URL, 'revokeObjectURL').mockImplementation(url => void this.addresses.delete(url))
    vi.spyOn(AppFiles, 'getDirContent').mockImplementation(async path => this.listFolder(path))
    this.follow(
      MediaService,
      'getThumbnail',
      async (_type: string, url: string) =>
        new Blob([`Picture of ${this.addresses.get(url)?.size}`], { type: 'image/png' }),
    )
    this.follow(MediaService, 'getBase64FromBlob', async (blob: Blob) => {
      const bytes = Buffer.from(await blob.arrayBuffer())
      return `data:${blob.type};base64,${bytes.toString('base64')}`
    })
    runOn('shell')
    const { root } = createTestRoot()
    this.root = Object.assign(root, {
      oUrlParserManagerStore: { oUrlComParserStore: null },
      notificationsStore: { errors: new Map() },
      closeMainMenu: () => undefined,
    })
    Object.assign(root.soundsStore, { playSound: () => undefined, stopSound: () => undefined })
    this.network.runAs = (session, work) => {
      const device = this.devices.find(device => device.session === session)
      return device ? device.run(work) : work()
    }
  }

  private async fetch(address: string, init: Parameters<TestBackEnd['request']>[2]) {
    if (!address.startsWith('blob:')) {
      const sockets = new Map(
        this.devices.filter(({ isRunning }) => isRunning).map(({ deviceId, socket }) => [deviceId, socket]),
      )
      return this.backEnd.request(sockets, address, init)
    }
    const blob = this.addresses.get(address)
    if (!blob) throw new TypeError(`${address} is gone`)
    const range = /bytes=(\d+)-(\d+)/.exec(new Headers(init.headers).get('Range') ?? '')
    const part = range ? blob.slice(Number(range[1]), Number(range[2]) + 1) : blob
    return { ok: true, status: range ? 206 : 200, headers: new Headers(), blob: async () => part }
  }

  /** Of the device that asks: its paths as a tree. */
  private listFolder(path = ''): DirContentEntry[] {
    const device = this.devices.find(({ deviceId }) => deviceId === currentDeviceId())
    if (!device) return []
    const places = [...device.stored.files.keys()].map(
      name => `${device.userId}/${/^(segments|editor)\//.test(name) ? 'temp' : 'files'}/${name}`,
    )
    const start = path && `${path}/`
    const below = places.filter(place => place.startsWith(start)).map(place => place.slice(start.length).split('/'))
    const entries = below.map(([name, ...rest]): [string, DirContentEntry] => [
      name,
      { name, path: start + name, isDir: rest.length > 0 },
    ])
    return [...new Map(entries).values()]
  }

  override async addDevice(userId: string): Promise<AppDevice> {
    const device = new AppDevice(this, userId, await this.databases.take(userId))
    this.devices.push(device)
    return device
  }

  override spreadPresence() {}

  override async rest(isDone = () => false): Promise<void> {
    let moves = -1
    for (let still = 0; !isDone() && still < STILL_TURNS; still++) {
      await new Promise(resolve => setImmediate(resolve))
      const count = this.movesCount + this.network.frames.length
      if (count !== moves || this.worksCount) still = 0
      moves = count
    }
  }

  /** `most`: so many things may happen; then the rest of the time goes by at once, as while a computer sleeps. */
  override async pass(milliseconds: number, most = Number.POSITIVE_INFINITY): Promise<void> {
    const end = Date.now() + milliseconds
    this.clock.thin(milliseconds)
    await this.rest()
    for (let i = 0; i < most && this.clock.step(end); i++) await this.rest()
    if (Date.now() < end) vi.setSystemTime(end)
  }

  /** Sessions end step by step. */
  async close() {
    for (const device of this.devices) device.kill()
    await this.rest()
    vi.resetAllMocks() // they would keep all that they were called with
    this.end()
    for (const { stored } of this.devices) await this.databases.giveBack(stored)
  }

  override end() {
    super.end()
    this.clock.end()
    this.addresses.clear()
  }
}
