import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { messageOf } from 'src/core/failures/failures'
import { MediaService } from 'src/storage/media-service'
import type { SessionStore } from '../session/session-store'
import { DICOM_BRIDGE_ERRORS as ERRORS } from './bridge-errors'
import type { BridgeMessages } from './bridge-messages'
import { readUserIds, toFileUrl } from './file-names'
import { dropSent, forgetSent, isSentByAnother, keepSent } from './files-in-hand'
import { listInbox } from './inbox-watchers'

export type InboxFile = { type: 'InboxAuto' | 'InboxManual'; fileName: string; path: string }

/** The messages that a file has become, or is about to: after a break none of them is sent again. */
type Sending = { type: InboxFile['type']; hash: string; messages: Record<string, { id: string; isSent?: true }> }

/** For each message that a file is to become, its receivers. */
type Targets = Record<string, readonly string[]>

/** Other software may pause for so long while it writes a file. */
export const WRITING_PAUSE_MS = 10_000

const readSize = (path: string) => MediaService.getFileSizeFromUrl(toFileUrl(path))

/** Makes messages of the files that other software has put into the inboxes. */
export class InboxImport {
  /** How large each new file was when it was seen first. */
  private readonly looks = new Map<string, { size: Promise<number | null>; time: number }>()

  constructor(
    private readonly session: SessionStore,
    private readonly shell: DesktopApi,
    private readonly messages: BridgeMessages,
    private readonly tell: (error: string, fileName: string) => void,
    private readonly writingPauseMs: number,
  ) {}

  private get sendings() {
    return this.session.db.BridgeSending
  }

  /** False when it is to be tried again. The file is deleted once all of its messages are stored. */
  async sendInboxAutoFile(file: InboxFile): Promise<boolean> {
    const ids = readUserIds(file.fileName)
    if (typeof ids !== 'string') return this.sendFile(file, { named: ids })
    this.tell(ids, file.fileName)
    return true
  }

  async sendInboxManualFile(file: InboxFile): Promise<boolean> {
    const { userId, userSettingsStore: settings } = this.session
    const forwardIds = settings.oDicomBridgeInboxManualForwardUserIds.filter(Boolean)
    const isForwarded = settings.oDicomBridgeInboxManualForwardEnabled
    if (isForwarded && !forwardIds.length) this.tell(ERRORS.NO_FORWARD_USER_ID_ENTERED, file.fileName)
    const targets: Targets = {
      ...(settings.oDicomBridgeInboxManualSelfImport && { self: [userId] }),
      ...(isForwarded && forwardIds.length && { forward: forwardIds }),
    }
    return !Object.keys(targets).length || this.sendFile(file, targets)
  }

  /** A new file has come. */
  lookAt(path: string) {
    this.looks.set(path, { size: readSize(path), time: Date.now() })
  }

  private async isWritten(path: string): Promise<boolean> {
    const look = this.looks.get(path)
    if (!look) return true
    await new Promise(resolve => setTimeout(resolve, look.time + this.writingPauseMs - Date.now()))
    this.looks.delete(path)
    if ((await look.size) === (await readSize(path))) return true
    this.lookAt(path)
    return false
  }

  private async sendFile(file: InboxFile, targets: Targets): Promise<boolean> {
    try {
      if (!(await this.isWritten(file.path))) return false
      const blob = await MediaService.getBlobFromUrl(toFileUrl(file.path))
      if (!blob && (await this.isGone(file))) return true
      if (!blob) throw new Error(ERRORS.BLOB_NOT_FOUND)
      const sending = await this.getSending(file, blob, Object.keys(targets))
      const { type, hash } = sending
      const { userId } = this.session
      if (isSentByAnother(file.path, hash, userId)) return true
      const sent = []
      for (const [name, userIds] of Object.entries(targets)) {
        sent.push(await this.sendTo(sending, name, userIds, { ...file, blob }))
      }
      if (sent.includes(true)) keepSent(file.path, { type, hash, userId })
      if (sent.includes(false)) return false
      // Machines reuse names: what lies there now may be the next patient's, and its turn comes later.
      if (!(await this.isUnchanged(file, sending))) return false
      const error = await this.shell.deleteFileByAbsolutePath(file.path)
      if (error) throw new Error(error)
      dropSent(file.path)
      await this.sendings.createDelete([], [file.path])
      return true
    } catch (error) {
      this.fail(error, file.fileName)
      return false
    }
  }

  /** Somebody has taken it away, or another user of this device has sent it. */
  private async isGone({ type, path }: InboxFile): Promise<boolean> {
    const folder = this.session.userSettingsStore.oDicomBridgeStoragePath
    return Boolean(folder) && (await listInbox(this.shell, type, folder!)).every(file => file.path !== path)
  }

  /** Known before the first message is stored. Another file may have taken the place of the old one. */
  private async getSending({ type, path }: InboxFile, blob: Blob, names: readonly string[]): Promise<Sending> {
    const hash = await MediaService.getContentHash(blob)
    if (!hash) throw new Error(ERRORS.BLOB_NOT_FOUND)
    const known: Sending | undefined = (await this.sendings.read.all()).get(path)
    const messages = Object.fromEntries(names.map(name => [name, { id: crypto.randomUUID() }]))
    const sending = { type, hash, messages: { ...messages, ...(known?.hash === hash && known.messages) } }
    await this.sendings.createDelete([[path, sending]])
    return sending
  }

  private async isUnchanged({ path }: InboxFile, { hash }: Sending): Promise<boolean> {
    const blob = await MediaService.getBlobFromUrl(toFileUrl(path))
    return !blob || (await MediaService.getContentHash(blob)) === hash
  }

  private async sendTo(
    sending: Sending,
    name: string,
    userIds: readonly string[],
    { path, fileName, blob }: InboxFile & { blob: Blob },
  ): Promise<boolean> {
    const message = sending.messages[name]
    if (message.isSent) return true
    try {
      await this.messages.sendFile(message.id, userIds, { name: fileName, blob })
      message.isSent = true
      await this.sendings.createDelete([[path, sending]])
      return true
    } catch (error) {
      this.fail(error, fileName)
      return false
    }
  }

  private fail(error: unknown, fileName: string) {
    console.error('A file of an inbox was not sent', error)
    this.tell(messageOf(error), fileName)
  }

  /** Of files that somebody else has taken away. */
  async forgetGone(type: InboxFile['type'], paths: readonly string[]): Promise<void> {
    forgetSent(type, paths)
    const sendings: Map<string, Sending> = await this.sendings.read.all()
    const gone = [...sendings].filter(([path, sending]) => sending.type === type && !paths.includes(path))
    if (gone.length)
      await this.sendings.createDelete(
        [],
        gone.map(([path]) => path),
      )
  }
}
