import { Window } from 'happy-dom'
import { observable, runInAction } from 'mobx'
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { ListType } from 'src/core/records/record-enums'
import { sha256 } from 'src/core/bytes/sha256'
import type { SQLitePlugin } from 'src/storage/engine/plugin'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { MediaWorker } from 'src/storage/media/media-worker'
import { MediaService } from 'src/storage/media-service'
import { PrivateSQL } from 'src/storage/private-sql'
import type { MessageRecord } from 'src/storage/records'
import { openTestDatabase } from 'src/storage/test-database'
import { ZipService } from 'src/storage/zip-service'
import { mediaWork } from 'src/workers/media-work'
import { JobType } from 'src/core/records/job-enums'
import { CommunicationStore } from '../communication/communication-store'
import { makeQmailRows } from '../communication/qmail-rows'
import { describeLists } from '../communication/selection-data'
import { JobsManagerStore } from '../jobs/jobs-manager-store'
import { LIST_TYPES } from '../selection/participants'
import type { SessionStore } from '../session/session-store'
import { StatusesStore } from '../statuses-store'
import { ConnectionsManager } from './connections-manager'
import { TestNetwork } from './test-link'

/** Making one takes longer than most tests. */
export const page = new Window({ url: 'http://localhost/' })

const DAY = 86_400_000
/** So many turns of the event loop nothing moves before the clock goes on to the next timer. */
const STILL_TURNS = 50

export type TestFile = { id: string; hash: string; bytes: Uint8Array<ArrayBuffer>; thumb?: string; type: string }

/** Other bytes for each `seed`; the same ones for the same. */
export async function makeFile(size: number, seed: number, thumb?: string): Promise<TestFile> {
  // Odd places take the seed, even ones a 251st of it, since the sum repeats after 251. Seeds 0
  // and 251 both give 31 at place 1, but at place 0 they give 0 and 7. Each block of 256 bytes is
  // shifted by 17 more, and a fraction is cut off when it is stored.
  const bytes = new Uint8Array(size).map((_, i) => (i * 31 + (i >> 8) * 17 + (i % 2 ? seed : seed / 251) * 7) % 251)
  // The hash is that of the text of the first hash, not of the bytes themselves. An empty file
  // takes the hash of an empty text at once, without the inner one.
  const hash = await sha256(size ? await sha256(bytes.buffer) : '')
  return { id: crypto.randomUUID(), hash, bytes, thumb, type: 'text/plain' }
}

/** What a device asks of its disk. The process that asks may have ended, or the disk may be full. */
export type DiskStep = { number: number; name: string }

/**
 * Like `to`, the lists `cc` and `bcc` may mix contact ids and mail addresses; write() sorts them
 * apart.
 */
type WriteOptions = { linkedId?: string; html?: string; cc?: string[]; bcc?: string[] }

type Roles = {
  /** Own devices that keep copies. */
  copies?: string[]
  /** The own device that delivers for the others. */
  transmitter?: string
}

/** One device of one user: its databases and files stay when the app on it ends. */
export class TestDevice {
  /**
   * Made once for each device, so it stays the same when the app is started again, while `session`
   * is a new one after each start.
   */
  readonly deviceId: string = crypto.randomUUID()
  session!: SessionStore
  isRunning = false
  /** As they are when the app starts. */
  roles: Roles = {}
  /**
   * Goes on over restarts, as start() doesn't set it back. The first step has the number 0.
   */
  diskSteps = 0
  /** Called before each change of what is stored; an error text fails it. */
  onDiskStep: (step: DiskStep) => string | void = () => undefined
  /** Called when a message counts as delivered here. */
  onDelivered: (messageId: string, receiverId: string) => void = () => undefined
  readonly announced: string[] = []
  /**
   * Is null until the first start(), which is why updatePresence() asks for it.
   */
  private devices: {
    oOnlineDevices: string[]
    cMyTransmitDevice: { deviceId: string } | null
    cMyOnlineTransmitDevice: { deviceId: string } | null
  } | null = null

  constructor(
    protected readonly world: TestWorld,
    readonly userId: string,
    readonly stored: Awaited<ReturnType<typeof openTestDatabase>>,
  ) {}

  /**
   * This goes past the guard of openStorage(): what is read or changed here takes no disk step,
   * can't be failed by `onDiskStep`, and works after the process has ended.
   */
  get db() {
    return this.stored.db
  }

  /** The files of the session, or of none: an ended process changes nothing any more. */
  protected openStorage(): PrivateSQL {
    // Each start has an object of its own. Calls left over from an earlier run keep seeing theirs
    // as ended, though the device may be running again.
    const run = { ended: false }
    this.endRun = () => (run.ended = true)
    // Changes are told from reads by the beginning of the method's name alone. A changing method
    // with another beginning would neither be counted nor reach `onDiskStep`.
    const isWrite = (name: string) => /^(run|write|compose|copy|delete)/.test(name)
    const guard = <T extends object>(target: T, fail: (text: string) => unknown): T =>
      new Proxy(target, {
        get: (object, name: string) => {
          const value = Reflect.get(object, name)
          if (typeof value !== 'function') return value
          // Every method becomes asynchronous through this, also one that would return its value
          // at once.
          return async (...values: unknown[]) => {
            // A promise that never settles halts the caller at its `await`: neither its next line
            // nor its `catch` or `finally` runs, just as if the process were gone. A rejection
            // would let it go on.
            if (run.ended) return new Promise(() => undefined)
            const error = isWrite(name) && this.onDiskStep({ number: this.diskSteps++, name })
            // Asked again, since `onDiskStep` may itself have killed the device. The step is then
            // not carried out.
            if (run.ended) return new Promise(() => undefined)
            if (error) return fail(error)
            // Called on the object itself and not on the proxy, so methods that it calls on itself
            // don't count as further steps. Through track() the clock waits for the disk.
            const result = await this.world.track(value.apply(object, values))
            // When the end comes during the call, the change may be stored all the same, but the
            // caller never hears of it.
            return run.ended ? new Promise(() => undefined) : result
          }
        },
      })
    // The two databases reject when a step fails, while the files answer with the error text as an
    // ordinary value.
    const raise = (text: string) => Promise.reject(new Error(text))
    const { db } = this.stored
    const files = guard(db.files, text => text)
    return new PrivateSQL(this.userId, guard(db.db, raise), guard(db.jobs.db, raise), { files, hasSearch: true })
  }
  /**
   * Stands in for a device that was never started; openStorage() puts the real one in its place.
   */
  protected endRun = () => false as boolean

  async start() {
    const db = this.openStorage()
    const { copies = [], transmitter } = this.roles
    // This device is among them. Devices that are added later are missing from `oDevices` until
    // the next start.
    const own = this.world.devices.filter(({ userId }) => userId === this.userId)
    this.devices = observable(
      { oOnlineDevices: [] as string[], cMyTransmitDevice: null, cMyOnlineTransmitDevice: null },
      {},
      { deep: false },
    )
    Object.assign(this.devices, {
      oDevices: new Map(own.map(({ deviceId }) => [deviceId, {}])),
      cCurrentDevice: { deviceId: this.deviceId },
      cOtherSyncDevices: copies.map(deviceId => ({ deviceId })),
      cIsCurrentDeviceTransmitter: transmitter === this.deviceId,
    })
    // The answer comes in a later microtask, so whoever asks for a status gets it as an update and
    // not during the call. It is read at that moment, not when it was asked for.
    const statuses = (read: (id: string) => string | boolean | null): StatusesStore => {
      const store: StatusesStore = new StatusesStore(
        'Test',
        id => void Promise.resolve().then(() => store.updateStatus(id, read(id))),
        () => undefined,
      )
      return store
    }
    const nothing = () => undefined
    // Whatever is asked of the chat is a function that does nothing, unless it is set below.
    const chat = new Proxy({} as Record<string, unknown>, { get: (own, name: string) => own[name] ?? nothing })
    chat.handleUpdateMessageReceiverStatuses = (
      messageId: string,
      receiverId: string,
      { deliverTime }: { deliverTime?: number },
    ) => deliverTime && this.onDelivered(messageId, receiverId)
    const root = {
      socketApi: { serverTimeDelta: 0, incrementRequestOffline: vi.fn(), decrementRequestOffline: vi.fn() },
      settingsStore: { oGeneralSettings: { maxCharactersCount: 10_000 } },
      soundsStore: { playSound: () => this.announced.push('sound') },
    }
    // Holds just what the stores are given here; any other field of a session is undefined, which
    // the cast hides from the type check.
    const session = observable(
      {
        userId: this.userId,
        db,
        oRegisteredToSocket: true,
        _root: root,
        userSettingsStore: {
          setIndexedText: () => undefined,
          oExternalJobTimeout: 3 * DAY,
          oInternalJobTimeout: 3 * DAY,
          oExternalJobAutodeletion: 8 * DAY,
          oInternalJobAutodeletion: 8 * DAY,
        },
        comStatusesStore: statuses(() => true),
        activeDeviceStatusesStore: statuses(id => this.world.activeDeviceOf(id)),
        devicesStore: this.devices,
        contactsStore: {
          oBlocks: new Set(),
          getRemoteDeletedContactsIds: async () => [],
          saveContact: async () => undefined,
          forgetUnneeded: async () => undefined,
          getShortContact: async (id: string) => ({ id, name: `Contact ${id[0]}` }),
        },
        contactBooksManagerStore: { handleUpdatedContacts: async () => undefined },
        panelsStore: { cJobsIsVisible: true },
        selectionStore: { oParticipants: new Map(), activateBlankMode: vi.fn() },
        emitSocketMessage: vi.fn(),
        chatStore: chat,
        cPrivateRestData: {},
      },
      {},
      { deep: false },
    ) as unknown as SessionStore & { -readonly [K in keyof SessionStore]: SessionStore[K] }
    this.session = session
    runInAction(() => {
      // Made before the jobs store, so that the session already has its communication store when
      // the other one is constructed.
      session.communicationStore = new CommunicationStore(session._root, session)
      session.jobsManagerStore = new JobsManagerStore(session, new ConnectionsManager(session))
    })
    // Has to be set before presence is spread, since updatePresence() and activeDeviceOf() pass
    // over devices that aren't running.
    this.isRunning = true
    // The device is on the network, and all know of it, before the jobs are read from the
    // database.
    this.world.network.join(session, this.deviceId)
    this.world.spreadPresence()
    await session.jobsManagerStore.initializeFromDb()
  }

  /** Without a farewell: what was not stored by now is lost. */
  kill() {
    if (!this.isRunning) return
    this.isRunning = false
    // Comes before the stores are destroyed, so that nothing they still do on their way out
    // reaches the disk.
    this.endRun()
    this.world.network.leave(this.session)
    this.session.jobsManagerStore.destroy()
    this.session.communicationStore.destroy()
    this.world.spreadPresence()
  }

  /** Who is online changes. */
  updatePresence() {
    if (!this.isRunning || !this.devices) return
    const online = this.world.devices.filter(device => device.isRunning && device.userId === this.userId)
    const ids = online.map(({ deviceId }) => deviceId).filter(id => id !== this.deviceId)
    const { transmitter } = this.roles
    runInAction(() => {
      // Null when there is no transmitter, and also on the transmitter itself: a device never
      // names itself here.
      const device = transmitter && transmitter !== this.deviceId ? { deviceId: transmitter } : null
      this.devices!.oOnlineDevices = ids
      this.devices!.cMyTransmitDevice = device
      // The same device, but only while it is online; otherwise null, though `cMyTransmitDevice`
      // still names it.
      this.devices!.cMyOnlineTransmitDevice = device && ids.includes(device.deviceId) ? device : null
    })
    const { activeDeviceStatusesStore } = this.session
    // Everyone whose active device was asked for gets the answer anew, since the start or end of
    // an app can change it.
    for (const id of activeDeviceStatusesStore.callbacksMap.keys()) {
      activeDeviceStatusesStore.updateStatus(id, this.world.activeDeviceOf(id))
    }
  }

  /** Stores a message with its jobs, as the composer does. Whoever is named by a mail address gets no job. */
  async write(to: string[], files: TestFile[] = [], options: WriteOptions = {}): Promise<string> {
    const { linkedId, html = 'Hello', cc = [], bcc = [] } = options
    const id = crypto.randomUUID()
    const dir = 'day'
    // The files are put in place directly, without the guard: this takes no disk step and can't
    // fail.
    for (const { hash, bytes, thumb } of files) {
      this.stored.files.set(`${dir}/${hash}`, bytes.buffer)
      if (thumb) this.stored.files.set(`${dir}/${hash}-thumb`, new TextEncoder().encode(thumb).buffer)
    }
    const metadata = files.map(file => {
      const { hash, bytes, type, thumb } = file
      const kind = thumb ? ThumbKind.Thumb : ThumbKind.None
      return { dir, hash, name: 'file', size: bytes.length, type, attachmentType: AttachmentType.Text, thumb: kind }
    })
    const lists = { [ListType.To]: to, [ListType.Cc]: cc, [ListType.Bcc]: bcc }
    // An '@' tells a mail address from a contact id. Each list type gets an entry, even an empty
    // one.
    const pick = (isMail: boolean) =>
      new Map(LIST_TYPES.map(type => [type, lists[type].filter(id => id.includes('@') === isMail)]))
    const contacts = pick(false)
    const { communicationStore, jobsManagerStore } = this.session
    const rows = makeQmailRows({
      id,
      now: Date.now(),
      html: placeFiles(html, files),
      files: new Map(files.map((file, i) => [file.id, metadata[i]])),
      selectionData: describeLists(contacts, pick(true)),
      linkedId,
      linked: linkedId ? await communicationStore.messageIds.nameText(linkedId) : undefined,
      invitation: false,
    })
    jobsManagerStore.updateBusy(true)
    // The jobs are stored before the message. A process that ends between the two leaves jobs
    // without their message, not a message without its jobs.
    await jobsManagerStore.savePendingJobs([
      ...jobsManagerStore.getSendJobs(id, [...contacts.values()].flat()),
      ...jobsManagerStore.getSyncJobs(JobType.SyncQmailToInternalDevice, id),
    ])
    for (const { message, chats, receivers, files } of rows) {
      await communicationStore.saveMessage(message, chats, receivers, files)
    }
    jobsManagerStore.updateBusy(false)
    return id
  }

  async forgetJobs(messageId: string) {
    await this.session.jobsManagerStore.deleteMessageJobs([messageId])
    await this.db.jobs.Job.delete.byMessageId(messageId)
  }

  /** What is left to do here; another own device may deliver, too. */
  get jobsCount() {
    return this.session.jobsManagerStore.registry.pendingJobs.filter(job => !('takenBy' in job && job.takenBy)).length
  }

  read = (id: string): Promise<MessageRecord | null> => this.db.Message.read.single(id)

  /** Whether the content is here, to the last byte. */
  holds({ hash, bytes, thumb }: TestFile): boolean {
    // The folder doesn't matter, only the whole last part of the path. So a search for the hash
    // doesn't find its thumb, whose name goes on after it.
    const find = (name: string) => [...this.stored.files].find(([path]) => path.endsWith(`/${name}`))?.[1]
    // Missing content is never the same, not even as that of an empty file.
    const same = (content: ArrayBuffer | undefined, expected: Uint8Array) =>
      content !== undefined && Buffer.compare(Buffer.from(content), expected) === 0
    return same(find(hash), bytes) && (!thumb || same(find(`${hash}-thumb`), new TextEncoder().encode(thumb)))
  }
}

/** The text, with a place for each file that has none in it. */
export const placeFiles = (html: string, files: readonly Pick<TestFile, 'id'>[]) =>
  html + files.map(({ id }) => (html.includes(`"${id}"`) ? '' : `<span data-file="${id}"></span>`)).join('')

/** Devices that reach each other by a network in memory. Time passes only while nothing else does. */
export class TestWorld {
  readonly network = new TestNetwork()
  readonly devices: TestDevice[] = []
  protected movesCount = 0
  /**
   * How much tracked work is under way; `movesCount` says how much has ended, well or badly.
   */
  protected worksCount = 0

  constructor(private readonly sqlite?: SQLitePlugin) {
    // `setImmediate` isn't in the list, as rest() needs real turns of the event loop while the
    // clock stands still.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
    const { DOMParser, NodeFilter } = page
    vi.stubGlobal('DOMParser', DOMParser) // summaries are made of the text
    vi.stubGlobal('NodeFilter', NodeFilter)
    // Taken before the method is replaced. Called by its name from the replacement, it would end
    // in an endless recursion.
    const { getBlobFromUrl } = MediaService
    this.follow(MediaService, 'getBlobFromUrl', getBlobFromUrl)
    // A range is cut at the end of the blob: of 10 bytes, offset 8 and length 5 give 2, and offset
    // 10 gives null.
    this.follow(MediaService, 'fetchRange', async (url: string, offset: number, length: number) => {
      const blob = await getBlobFromUrl(url)
      return blob && offset < blob.size ? blob.slice(offset, offset + length) : null
    })
    this.follow(ZipService, 'readFromURL', async (url: string) => ZipService.readFromBlob((await getBlobFromUrl(url))!))
    this.follow(ZipService, 'getBlobData', ZipService.getBlobData)
    // Bound, because `digest` throws when it is called without its own object.
    this.follow(crypto.subtle, 'digest', crypto.subtle.digest.bind(crypto.subtle))
    // The work is done right here, without a worker thread.
    this.follow(MediaWorker.prototype, 'run', (name: keyof typeof mediaWork, argument: never) =>
      (mediaWork[name] as (argument: never) => Promise<unknown>)(argument),
    )
  }

  /** Replaces a method by work that the clock waits for. */
  protected follow(target: object, name: string, work: (...values: never[]) => Promise<unknown>) {
    vi.spyOn(target as Record<string, typeof work>, name).mockImplementation((...values) => this.track(work(...values)))
  }

  /** Work that takes time of its own: the clock of the test stands still for it. */
  async track<T>(work: Promise<T>): Promise<T> {
    this.worksCount++
    try {
      return await work
    } finally {
      this.worksCount--
      // Counts as a move, so that rest() gives what follows from this work its full number of
      // still turns.
      this.movesCount++
    }
  }

  async addDevice(userId: string): Promise<TestDevice> {
    const device = new TestDevice(this, userId, await openTestDatabase(this.sqlite!, userId))
    this.devices.push(device)
    return device
  }

  /** The server names the one that came first. */
  activeDeviceOf(userId: string): string | null {
    // The first by the order of addDevice(), not by the time of its start.
    return this.devices.find(device => device.isRunning && device.userId === userId)?.deviceId ?? null
  }

  spreadPresence() {
    for (const device of this.devices) device.updatePresence()
  }

  /** Until nothing moves any more, or enough has come of it. */
  async rest(isDone = () => false): Promise<void> {
    // No count equals this, so the first turn is never taken as a still one.
    let moves = -1
    for (let still = 0; !isDone() && still < STILL_TURNS; still++) {
      await new Promise(resolve => setImmediate(resolve))
      // Runs timers that are due already, without moving the clock.
      vi.advanceTimersByTime(0)
      const count = this.movesCount + this.network.frames.length
      // Work under way keeps the count at its beginning, however many turns it takes. Without
      // that, a slow disk or hash would look like stillness.
      if (count !== moves || this.worksCount) still = 0
      moves = count
    }
  }

  async until(isDone: () => boolean): Promise<void> {
    // A day on the clock of the test, not a real one: something that sets timers again and again
    // ends in an error instead of a loop without end.
    const end = Date.now() + DAY
    for (;;) {
      await this.rest(isDone)
      if (isDone()) return
      if (Date.now() > end) throw new Error('It does not come to an end')
      vi.advanceTimersToNextTimer()
    }
  }

  async pass(milliseconds: number): Promise<void> {
    // What is under way belongs to the present moment and is finished before the clock moves.
    await this.rest()
    await vi.advanceTimersByTimeAsync(milliseconds)
  }

  /** Until no device has anything left to send. */
  async settle(): Promise<void> {
    // Having no jobs isn't enough: a sender may still be at work, or the store busy. Devices that
    // are switched off count as settled, whatever they have left.
    const isIdle = (device: TestDevice) => {
      const { connectionsManager, oBusy } = device.session.jobsManagerStore
      return !device.jobsCount && !connectionsManager.cSender && !oBusy
    }
    await this.until(() => this.devices.every(device => !device.isRunning || isIdle(device)))
  }

  end() {
    for (const device of this.devices) device.kill()
    vi.unstubAllGlobals() // before: other timers may have taken the place of these
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
}

/** A new world for each test of a file. What devices report to the console is no failure of theirs. */
export function setUpWorld(prepare: (world: TestWorld) => Promise<void>) {
  let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
  let world: TestWorld
  beforeAll(async () => {
    // One engine serves all tests of the file, while each test gets a world of its own.
    engine = await TEST_ENGINES[0].start()
  })
  afterAll(() => engine.end())
  beforeEach(async () => {
    // These are undone by the world's end, which restores all mocks.
    vi.spyOn(console, 'error').mockReturnValue()
    vi.spyOn(console, 'warn').mockReturnValue()
    world = new TestWorld(engine.sqlite)
    await prepare(world)
  })
  afterEach(() => world.end())
}
