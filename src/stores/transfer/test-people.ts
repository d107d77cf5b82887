import { reaction } from 'mobx'
import { sha256 } from 'src/core/bytes/sha256'
import { DeviceType } from 'src/core/device/device-facts'
import { DeliverStatus } from 'src/core/records/message-enums'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import type { Job, MessageRecord } from 'src/storage/records'
import { SELF_MESSAGE_PREFIX } from '../communication/qmail-rows'
import { QmailStage } from '../communication/outbox'
import { makeId } from '../contacts/test-contacts'
import { isDelivery } from '../jobs/job-rules'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import { type AppDevice, AppWorld } from './test-app'
import { type Lie, tellLie } from './test-lies'
import type { TestFrame } from './test-link'
import { makeSeries } from './test-series'

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const DAY = 24 * 60 * MINUTE

const NEVER = Number.POSITIVE_INFINITY
const NOBODYS_ID = '00000000-0000-4000-8000-000000000000'

/** How somebody's devices begin; of the masks each bit is a device. */
export type Beginning = { devices: number; favorite: number; copies: number; late: number }

export type Person = {
  name: string
  id: string
  players: Player[]
  /** Who keeps copies has changed: what was written before may be here or there. */
  hasNewRoles: boolean
  /** What their app does at the moment, when it is a changed one, and whether it has ever been. */
  lie: Lie | null
  isLiar: boolean
}

/** A device with what its owner and the world do to it. */
export type Player = {
  name: string
  person: Person
  device: AppDevice
  keepsCopies: boolean
  startsLate: boolean
  /** Lost, taken off the account or switched off for good. */
  isGone: boolean
  isDiskFull: boolean
  /** Disk steps until the app ends, and until one of them fails. */
  stepsToEnd: number
  stepsToFault: number
  /** What its disk didn't do; people are told. */
  faults: number
  /** Bytes a second. */
  rate: number
  /** Requests to the back end that get no answer. */
  unanswered: string[]
}

/** What somebody has sent, as it stood on the screen when they pressed the button. */
export type Letter = {
  /** The word by which it is known again wherever it comes to. */
  mark: string
  id: string
  from: Player
  text: string
  files: Content[]
  to: string[]
  mails: string[]
  /** The mark of the message that it answers or passes on. */
  quotes: string | null
  /** Disk steps of its device before it was sent. */
  step: number
  /** The app ended in the very moment: it may be nowhere. */
  isDoubtful: boolean
  /** Its author has stopped a delivery, or deleted it. */
  isStopped: boolean
  /** Who was never to get it: nothing had left for them when it was stopped or deleted. */
  spared: Set<string>
}

/** A file as somebody has it. Series of the same images have one name, however they are packed. */
export type Content = { name: string; hash: string; bytes: Uint8Array; blob: Blob; isSeries: boolean }

export const readMarks = (html = ''): string[] => html.match(/letter\d+\./g) ?? []

async function makeFile(size: number, name: string): Promise<Content> {
  const bytes = new Uint8Array(size).map((_, i) => (i * 31 + (i >> 8) * 17 + size) % 251)
  const hash = await sha256(await sha256(bytes.buffer))
  return { name, hash, bytes, blob: new Blob([bytes], { type: 'text/plain' }), isSeries: false }
}

async function packSeries(folder: string): Promise<Content> {
  const { hash, bytes, type } = await makeSeries(folder)
  return { name: `series in ${folder}`, hash, bytes, blob: new Blob([bytes], { type }), isSeries: true }
}

/** What people have on their disks, each as often as it stands here: large files take their time. */
export async function makeContents(): Promise<Content[]> {
  const usual = [
    await makeFile(10, 'small.txt'),
    await makeFile(40_000, 'medium.txt'),
    await packSeries('DICOM'),
    await packSeries('a folder with a longer name'),
  ]
  return [...usual, ...usual, await makeFile(2_500_000, 'large.txt')]
}

/** Everybody with their devices, and what they have written. */
export class People {
  readonly persons: Person[] = []
  readonly letters: Letter[] = []
  /** Messages of which their authors were told that they are not sent. */
  readonly returned = new Set<string>()
  /** By message: whose devices its content has gone to, and whether another own device was to deliver it. */
  readonly departures = new Map<string, Set<string>>()
  private readonly exchanges = new Map<string, string>()
  /** How often one device has offered a message to another one, and sent it the same part of a file. */
  readonly tries = new Map<string, number>()
  private readonly begunAt: number
  /** Somebody may have been away for longer than messages wait. */
  hasTakenDays = false
  /** "Mark person": whoever has deleted it on one of their devices. */
  readonly deleted = new Set<string>()
  /** "Mark person": on which device somebody has read it. */
  readonly read = new Map<string, Player>()
  /** The same by device, once it is done there. */
  readonly goneFrom = new Set<string>()
  /** "Mark receiver" of what has read "Not delivered" on a device of its author, until somebody tries it again. */
  readonly failed = new Set<string>()
  private marksCount = 0
  readonly world: AppWorld

  constructor(
    databases: ConstructorParameters<typeof AppWorld>[0],
    readonly contents: readonly Content[],
  ) {
    this.world = new AppWorld(databases)
    this.begunAt = Date.now()
    const freeAt = new WeakMap<object, number>()
    this.world.network.carry = (frame, deliver) => {
      const { from, to } = frame
      const data = this.readFrame(frame)
      if (data === null) return
      const size = typeof data === 'string' ? data.length : data.byteLength
      const rate = Math.min(this.findPlayer(from.session).rate, this.findPlayer(to.session).rate)
      const arrival = Math.max(freeAt.get(from) ?? 0, Date.now()) + (size * SECOND) / rate
      freeAt.set(from, arrival)
      if (arrival > Date.now()) setTimeout(() => deliver(data), arrival - Date.now())
      else deliver(data)
    }
    this.world.backEnd.answer = (path, bytes, deviceId) => {
      const player = this.players.find(({ device }) => device.deviceId === deviceId)
      const place = player?.unanswered.findIndex(name => path.includes(name)) ?? -1
      if (place >= 0) return void player!.unanswered.splice(place, 1)
      if (path.includes('bulk_send')) return 20 * SECOND + bytes / 50
      return player && player.rate < NEVER ? 5 * SECOND : 30
    }
  }

  get days(): number {
    return (Date.now() - this.begunAt) / DAY
  }
  get players(): Player[] {
    return this.persons.flatMap(({ players }) => players)
  }
  private findPlayer = (session: AppDevice['session']) => this.players.find(({ device }) => device.session === session)!
  findPerson = (id: string) => this.persons.find(person => person.id === id)!
  findLetter = (id: string) => this.letters.find(letter => letter.id === id)

  /** As it leaves; null when it doesn't. */
  private readFrame(frame: TestFrame): string | ArrayBuffer | null {
    const { data, from, to } = frame
    const { lie, isLiar, id } = this.findPerson(from.session.userId)
    if (!isLiar) this.noteDeparture(frame)
    if (!lie || to.session.userId === id) return data
    const honest = this.persons.find(person => !person.isLiar)!
    // Nobody guesses the id of a message that has not come to them.
    const letter = this.letters.findLast(({ id: letterId }) => this.departures.get(letterId)?.has(id))
    const [{ hash }] = [...(letter?.files ?? []), ...this.contents]
    return tellLie(lie, data, {
      userId: letter?.from.person.id ?? honest.id,
      messageId: letter?.id ?? NOBODYS_ID,
      hash,
    })
  }

  private noteDeparture({ data, from, to }: TestFrame) {
    if (typeof data !== 'string') return
    const message = JSON.parse(data) as PeerMessage
    const { comSessionId, type } = message
    const part =
      type === PeerMessageType.MessageRequest
        ? `message ${message.messageId}`
        : type === PeerMessageType.FileSegmentStart && `part ${message.payload.segment} of ${message.payload.fileHash}`
    const trial = `${this.findPlayer(from.session).name} has sent ${this.findPlayer(to.session).name} ${part}`
    if (part) this.tries.set(trial, (this.tries.get(trial) ?? 0) + 1)
    if (type === PeerMessageType.MessageRequest) this.exchanges.set(comSessionId, message.messageId)
    const id = this.exchanges.get(comSessionId)
    const isHandedOver = type === PeerMessageType.MessageRequest && message.delegation
    const isContent = type === PeerMessageType.MessageContent || type === PeerMessageType.MessageContentStart
    if (!id || !(isHandedOver || isContent)) return
    const isInternal = from.session.userId === to.session.userId
    if (isHandedOver || !isInternal)
      this.departures.set(
        id,
        (this.departures.get(id) ?? new Set()).add(isInternal ? 'handed over' : to.session.userId),
      )
  }

  /** Its author doesn't want it to go to these people any more. Nobody knows what comes of it where the app can't do it. */
  async stop(letter: Letter, ids: readonly string[], work: () => Promise<unknown>) {
    const places = this.departures.get(letter.id)
    const spared = ids.filter(id => !places?.has(id) && !places?.has('handed over'))
    letter.isStopped = true
    const { faults } = letter.from
    await work()
    await this.world.rest()
    if (letter.from.faults === faults) for (const id of spared) letter.spared.add(id)
  }

  async add(name: string, { devices, favorite, copies, late }: Beginning) {
    const person: Person = {
      name,
      id: makeId(this.persons.length + 1),
      players: [],
      hasNewRoles: false,
      lie: null,
      isLiar: false,
    }
    this.persons.push(person)
    for (let i = 0; i < devices; i++) {
      const device = await this.world.addDevice(person.id)
      const isSyncEnabled = Boolean(copies & (1 << i))
      const player: Player = {
        ...{ name: devices > 1 ? `${name} ${i + 1}` : name, person, device },
        ...{ keepsCopies: isSyncEnabled || i === favorite, startsLate: Boolean(late & (1 << i)) },
        ...{
          isGone: false,
          isDiskFull: false,
          faults: 0,
          stepsToEnd: NEVER,
          stepsToFault: NEVER,
          rate: NEVER,
          unanswered: [],
        },
      }
      device.onDiskStep = step => this.takeDiskStep(player, step.name)
      device.onStart = ({ communicationStore, chatStore }) => {
        reaction(
          () => communicationStore.cUnsentQmails.filter(({ stage }) => stage === QmailStage.Returned),
          qmails => qmails.forEach(({ id }) => this.returned.add(id)),
        )
        const tell = chatStore.handleUpdateMessageReceiverStatuses
        chatStore.handleUpdateMessageReceiverStatuses = (messageId, receiverId, changes) => {
          const letter = changes.deliverStatus === DeliverStatus.Failed && this.findLetter(messageId)
          if (letter && !letter.isStopped) this.failed.add(`${letter.mark} ${receiverId}`)
          tell(messageId, receiverId, changes)
        }
      }
      const type = i === favorite ? DeviceType.UserAssignedFavorite : DeviceType.Normal
      this.world.backEnd.addDevice(person.id, device.deviceId, { type, isSyncEnabled, isBlocked: false })
      person.players.push(player)
    }
  }

  private takeDiskStep(player: Player, name: string): string | undefined {
    if (!--player.stepsToEnd) this.end(player)
    const isFault = !--player.stepsToFault
    if (!isFault && !(player.isDiskFull && /^(write|copy|compose)/.test(name))) return undefined
    player.faults++
    return isFault ? 'The disk has failed' : 'The disk is full'
  }

  async start() {
    for (const { device, startsLate } of this.players) if (!startsLate) await device.start()
    await this.world.pass(2 * SECOND)
  }

  /** The app ends without a farewell. What was sent in the very moment is not stored yet. */
  end({ device }: Player) {
    device.kill()
    for (const letter of this.letters)
      if (letter.from.device === device && device.diskSteps - letter.step <= 2) letter.isDoubtful = true
  }

  /** Of everything that went wrong with the devices nothing is left but slow lines, and who is gone. */
  async mend() {
    for (const person of this.persons) person.lie = null
    for (const player of this.players) {
      Object.assign(player, { isDiskFull: false, stepsToEnd: NEVER, stepsToFault: NEVER, unanswered: [] })
      if (player.isGone) continue
      player.device.wake()
      if (!player.device.isRunning) await player.device.start()
      else if (!player.device.socket.oIsConnected) player.device.connect()
    }
  }

  /** Until nothing is left to do, or for some hours; at last until what nobody can bring has failed. */
  async calmDown(isLast = false) {
    // What a changed app has sent or refused may wait for ever.
    const isAwaited = (job: Job) => !isDelivery(job) || !this.findPerson(job.receiverId).isLiar
    const isBusy = ({ device, person }: Player) => {
      if (!device.isRunning || person.isLiar) return false
      const { jobsManagerStore, communicationStore } = device.session
      const { registry, connectionsManager } = jobsManagerStore
      const isSending = registry.pendingJobs.some(isAwaited) || connectionsManager.cSender !== null
      return isSending || communicationStore.cUnsentQmails.some(({ stage }) => stage !== QmailStage.Returned)
    }
    const waits = [...Array(12).fill(MINUTE), ...Array(12).fill(15 * MINUTE), ...(isLast ? [4 * DAY, 10 * MINUTE] : [])]
    for (const [i, wait] of waits.entries()) if (!i || this.players.some(isBusy)) await this.world.pass(wait, 3000)
  }

  /** Types a text by which the message is known everywhere. */
  type({ device }: Player): string {
    const mark = `letter${++this.marksCount}.`
    device.session.editorStore.insertContent(`<p>${mark}</p>`)
    return mark
  }

  async attach({ device }: Player, { name, hash, blob, isSeries }: Content) {
    const { _editorFilesStore: files } = device.session.editorStore
    if (!isSeries) return files.addFiles([{ blob, name }])
    const dicomMetadata = {
      ...{ studyId: '1', seriesId: '2', seriesLength: 2, modality: 'CT', sopClassId: '3' },
      sopClassType: SopClassType.Default,
    }
    // As the reader of images hands it over.
    const file = await files.saveSeries({
      ...{ name, mimeType: blob.type, hash, dicomMetadata, archive: blob, picture: null },
    })
    const saved = [{ url: 'ROE, "J&J"@02 Jan 1970@F||1||2', file }]
    files.attachSeries(saved)
    files.endSaving(saved)
  }

  /** What stands in the composer goes to those who are chosen now, unless the app asks or refuses. */
  async pressSend(player: Player): Promise<string> {
    const { communicationStore, editorStore, selectionStore, chatStore, draftAddressees } = player.device.session
    const known = new Set(communicationStore.cUnsentQmails.map(({ id }) => id))
    const marks = readMarks(editorStore.oContent)
    const quotes = readMarks(chatStore.oLinkedMessage?.data.eHtml).at(-1) ?? null
    const chosen = [...selectionStore.oParticipants.keys()]
    const step = player.device.diskSteps
    if (!(await communicationStore.queueOutgoingQmailCreation())) {
      if (!draftAddressees?.oIsAsked) return 'can not send it'
      draftAddressees.answer(false)
      return 'is asked whether these people are meant, and says no'
    }
    const qmail = communicationStore.cUnsentQmails.find(({ id }) => !known.has(id))
    if (!qmail || !marks.length) throw new Error(`What ${player.name} has sent is nowhere`)
    const hashes = Array.from(qmail.urlToFileInput.values(), ({ hash }) => hash)
    this.letters.push({
      ...{ mark: marks.at(-1)!, id: qmail.id, from: player, text: marks.join(' '), quotes, step },
      files: hashes.map(hash => this.contents.find(content => content.hash === hash)!),
      to: chosen.filter(id => !id.includes('@')),
      mails: chosen.filter(id => id.includes('@')),
      ...{ isDoubtful: !player.device.isRunning, isStopped: false, spared: new Set() },
    })
    return 'presses Send'
  }

  /** The newest first. */
  async readMessages({ device: { db } }: Player): Promise<MessageRecord[]> {
    const statement = `SELECT id FROM Message WHERE type = 'Editor' ORDER BY createdAt DESC, id`
    const { values } = await db.db.query({ statement })
    const ids = values.map(({ id }) => id as string).filter(id => !id.startsWith(SELF_MESSAGE_PREFIX))
    return (await Promise.all(ids.map(db.Message.read.single))).filter(message => message !== null)
  }
}
