import { computed, computedStruct, reaction, when } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { i18n } from 'src/core/language/i18n'
import type { SessionStore } from '../session/session-store'
import { BridgeMessages } from './bridge-messages'
import { addReceived, BridgeNotices, type ReceivedImages, type ReceiveNotice } from './bridge-notices'
import { isBelow, isSystemFile } from './file-names'
import { letGoOfFiles, takeInHand, waitForFile } from './files-in-hand'
import { type InboxFile, InboxImport, WRITING_PAUSE_MS } from './inbox-import'
import { listInbox, watchInbox } from './inbox-watchers'
import { keyOf, OutboxExport, type ReceivedFile } from './outbox-export'
import { QueueStore } from './queue-store'

/** Finds what came while nobody watched, and what was given up. */
export const INBOX_RESCAN_INTERVAL_MS = 15 * 60_000

/** Others decide how often they send: whoever has been told of them hears the rest together, after so long. */
export const NOTICE_INTERVAL_MS = 5 * 60_000
/** What is being stored when somebody logs out may still come to its end. */
const LAST_FILE_MS = 60_000
const NO_IMAGES: ReceivedImages = { names: [], count: 0 }

export type BridgeMessage =
  | InboxFile
  | { type: 'ReceiveMessage'; senderId: string; images: ReceivedImages }
  | { type: 'FileError'; message: string; fileName: string }
  | { type: 'Error'; message: string }

type Folders = Record<InboxFile['type'], string | null>

/** The bridge at work, for one user: files come in as messages, and go out to other software. */
export class BridgeWork extends BaseStore {
  readonly _messageQueueStore: QueueStore<BridgeMessage>
  readonly _outboxFilesQueueStore: QueueStore<ReceivedFile>

  private readonly shell: DesktopApi
  private readonly inbox: InboxImport
  private readonly outbox: OutboxExport
  private readonly notices: BridgeNotices
  /** What was told of each file: nobody needs to hear it at each attempt. */
  private readonly told = new Map<string, Set<string>>()
  /** By sender: what has come since the last notice about them. */
  private readonly untold = new Map<string, { images: ReceivedImages; timer: ReturnType<typeof setTimeout> }>()
  private inboxCheckTimer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly _session: SessionStore,
    writingPauseMs = WRITING_PAUSE_MS,
  ) {
    super('DicomBridgeWork')
    this.shell = _session._root.desktopApi!
    const messages = new BridgeMessages(_session, this.addFileErrorToQueue)
    this.inbox = new InboxImport(_session, this.shell, messages, this.addFileErrorToQueue, writingPauseMs)
    this.outbox = new OutboxExport(_session, this.shell, this.addFileErrorToQueue)
    this.notices = new BridgeNotices(_session, messages)
    this._messageQueueStore = new QueueStore(this.sendMessage, this.cCanSendMessage)
    // The folder may be away for a weekend, and nobody would look for images that never came.
    this._outboxFilesQueueStore = new QueueStore(file => this.outbox.copyFileToOutboxAuto(file), true, false)
    this.setupReactions(
      reaction(() => this.cInboxFolders, this.watchInboxes, { fireImmediately: true }),
      reaction(() => this.cCanSendMessage, this._messageQueueStore.setQueueCondition),
      reaction(
        () => this.cOutboxBridgeActive,
        isActive => {
          if (!isActive) return this._outboxFilesQueueStore.resetQueue()
          this.takeUpOutbox().catch(error => console.error('What waits for the outbox could not be read', error))
        },
        { fireImmediately: true },
      ),
      // Without a folder, images wait for the next one.
      reaction(
        () => this.settings.oDicomBridgeAutoExport,
        isOn => {
          if (!isOn) this.outbox.forget().catch(error => console.error('The outbox was not emptied', error))
        },
      ),
    )
    this.setupTimers()
  }

  private get settings() {
    return this._session.userSettingsStore
  }

  @computed get cIsActiveSession(): boolean {
    return this._session._root.sessionsStore.cActiveSession === this._session
  }

  /** Where each inbox is watched; only the user in front sends what arrives. */
  @computedStruct get cInboxFolders(): Folders {
    const { settings } = this
    const folder = this.cIsActiveSession ? settings.oDicomBridgeStoragePath : null
    const isManual = settings.oDicomBridgeInboxManualSelfImport || settings.oDicomBridgeInboxManualForwardEnabled
    return {
      InboxAuto: settings.oDicomBridgeInboxAutoImport ? folder : null,
      InboxManual: isManual ? folder : null,
    }
  }

  @computed get cOutboxBridgeActive(): boolean {
    return this.settings.oDicomBridgeAutoExport && Boolean(this.settings.oDicomBridgeStoragePath)
  }

  /** What people have written goes first. */
  @computed get cCanSendMessage(): boolean {
    const { oIsInitialized, oIsCreatingMessage, oSendingQueue } = this._session.communicationStore
    return this.cIsActiveSession && oIsInitialized && !oIsCreatingMessage && !oSendingQueue.length
  }

  @bind private watchInboxes(folders: Folders) {
    for (const [type, folder] of Object.entries(folders) as [InboxFile['type'], string | null][]) {
      void this.watch(type, folder)
    }
  }

  private async watch(type: InboxFile['type'], folder: string | null) {
    if (await watchInbox(this.shell, this, type, folder)) await this.checkInbox(type)
  }

  /** The names of the files that are there. */
  @bind private async checkInbox(type: InboxFile['type']): Promise<string[]> {
    const folder = this.cInboxFolders[type]
    if (!folder) return []
    try {
      const files = await listInbox(this.shell, type, folder)
      await this.inbox.forgetGone(
        type,
        files.map(({ path }) => path),
      )
      for (const file of files) this.addToMessageQueue(file.path, file)
      return files.map(({ fileName }) => fileName)
    } catch (error) {
      console.error('An inbox could not be read', error)
      return []
    }
  }

  @bind @log() async checkInboxes(): Promise<void> {
    const inboxes = await Promise.all([this.checkInbox('InboxAuto'), this.checkInbox('InboxManual')])
    const waiting = Array.from(this._outboxFilesQueueStore.metadata.values(), ({ name }) => name)
    const names = new Set([...inboxes.flat(), ...waiting])
    for (const name of this.told.keys()) if (!names.has(name)) this.told.delete(name)
  }

  /** A file that came to somebody else's folder a moment ago is none of this user's. */
  @bind @log('key', 'message') addToMessageQueue(key: string, message: BridgeMessage) {
    if (!('path' in message)) return this._messageQueueStore.addToQueue(key, message)
    const folder = this.cInboxFolders[message.type]
    const { metadata, addToQueue } = this._messageQueueStore
    // Both inboxes may have a file of the same name.
    if (!folder || !isBelow(folder, message.path) || metadata.has(message.path)) return
    if (isSystemFile(message.fileName)) return
    const free = waitForFile(message.path, this._session.userId)
    // What is still there then, its sender could not send.
    if (free) return void free.then(() => (this.destroyed ? [] : this.checkInbox(message.type)))
    this.inbox.lookAt(message.path)
    addToQueue(message.path, message)
  }

  @bind @log('notice') addReceiveNotificationToQueue({ senderId, files }: ReceiveNotice) {
    const isWanted = this.settings.oDicomBridgeMessageNotificationsUserId && senderId !== this._session.userId
    if (!isWanted || !files.some(({ dicomMetadata }) => dicomMetadata)) return
    const untold = this.untold.get(senderId)
    if (untold) untold.images = addReceived(untold.images, files)
    else this.tellReceived(senderId, addReceived(NO_IMAGES, files))
  }

  private tellReceived(senderId: string, images: ReceivedImages) {
    this.addToMessageQueue(crypto.randomUUID(), { type: 'ReceiveMessage', senderId, images })
    const timer = setTimeout(() => {
      const { images: later } = this.untold.get(senderId)!
      this.untold.delete(senderId)
      if (later.count) this.tellReceived(senderId, later)
    }, NOTICE_INTERVAL_MS)
    this.untold.set(senderId, { images: NO_IMAGES, timer })
  }

  @bind @log('message', 'fileName') addFileErrorToQueue(message: string, fileName: string) {
    const told = this.told.get(fileName) ?? new Set()
    if (told.has(message)) return
    this.told.set(fileName, told.add(message))
    if (!this.settings.oNotificationsReceiverUserId) {
      const tell = () => {
        const reason = i18n.find(`flash.errors.${message.toLowerCase()}`) ?? message
        const others = [...this.told].filter(([name, faults]) => name !== fileName && faults.has(message)).length
        const name = others ? `${fileName} (+${others})` : fileName
        // Each notice has to be closed, and a machine may put hundreds of files there at once.
        const id = `${this._session.userId} ${message}`
        BaseStore.removeNotification(id)
        BaseStore.emitError({ id, message: 'flash.errors.dicom_bridge_file', options: { name, reason } })
      }
      // Files bear the names of patients: they are for no other user's eyes.
      return this.setupReactions(when(() => this.cIsActiveSession, tell))
    }
    this.addToMessageQueue(crypto.randomUUID(), { type: 'FileError', message, fileName })
  }

  @bind @log('hash', 'messageId') async addOutboxFileToQueue(hash: string, messageId: string): Promise<void> {
    const file = this.cOutboxBridgeActive ? await this.outbox.find(hash, messageId) : null
    if (!file) return
    // Without that it is passed on all the same, if the app runs for long enough.
    await this.outbox.keep(file).catch(error => console.error('An image for the outbox was not noted', error))
    this._outboxFilesQueueStore.addToQueue(keyOf(file), file)
  }

  private async takeUpOutbox() {
    const files = await this.outbox.findKept()
    if (this.cOutboxBridgeActive) for (const file of files) this._outboxFilesQueueStore.addToQueue(keyOf(file), file)
  }

  private takeInHand = (file: InboxFile, send: (file: InboxFile) => Promise<boolean>) =>
    takeInHand(file.path, this._session.userId, this, () => send.call(this.inbox, file))

  /** False when it is to be tried again. Notices never are. */
  @bind @log('payload') async sendMessage(payload: BridgeMessage): Promise<boolean> {
    switch (payload.type) {
      case 'InboxAuto':
        return this.takeInHand(payload, this.inbox.sendInboxAutoFile)
      case 'InboxManual':
        return this.takeInHand(payload, this.inbox.sendInboxManualFile)
    }
    const sending =
      payload.type === 'ReceiveMessage'
        ? this.notices.sendReceiveMessage(payload.senderId, payload.images)
        : this.notices.sendErrorMessage(payload.message, payload.type === 'FileError' ? payload.fileName : undefined)
    await sending.catch(error => console.error('A notice was not sent', error))
    return true
  }

  @bind setupTimers() {
    this.inboxCheckTimer = setInterval(() => void this.checkInboxes(), INBOX_RESCAN_INTERVAL_MS)
  }

  @bind override destroy() {
    super.destroy()
    clearInterval(this.inboxCheckTimer)
    setTimeout(() => letGoOfFiles(this), LAST_FILE_MS)
    for (const { timer } of this.untold.values()) clearTimeout(timer)
    this._messageQueueStore.destroy()
    this._outboxFilesQueueStore.destroy()
    for (const type of ['InboxAuto', 'InboxManual'] as const) void watchInbox(this.shell, this, type, null)
  }
}
