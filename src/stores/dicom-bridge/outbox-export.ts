import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { messageOf } from 'src/core/failures/failures'
import type { FileRecord } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { DICOM_BRIDGE_ERRORS as ERRORS } from './bridge-errors'
import { getExportName } from './file-names'

export type ReceivedFile = Pick<FileRecord, 'messageId' | 'hash' | 'name'>

/** What is noted of a file that waits. */
type Noted = Omit<ReceivedFile, 'name'>

const WAITING = 'Outbox'

export const keyOf = ({ messageId, hash }: Noted) => `${messageId}/${hash}`

/** Copies images that others have sent to where the clinic's own programs look for them. */
export class OutboxExport {
  constructor(
    private readonly session: SessionStore,
    private readonly shell: DesktopApi,
    private readonly tell: (error: string, fileName: string) => void,
  ) {}

  /** Nothing for what isn't an image, or was sent by the user. */
  async find(hash: string, messageId: string): Promise<ReceivedFile | null> {
    const { File, Message } = this.session.db
    const file = await File.read.ofMessage(messageId, hash)
    const senderId = file?.dicomMetadata && (await Message.read.singleSender(messageId))
    return file && senderId && senderId !== this.session.userId ? file : null
  }

  private get table() {
    return this.session.db.BridgeSending
  }

  /** Until it is copied, also after a start: the folder may be away for longer than the app runs. */
  async keep({ messageId, hash }: Noted): Promise<void> {
    await this.table.createDelete([[keyOf({ messageId, hash }), { type: WAITING, messageId, hash }]])
  }

  private async readKept(): Promise<Noted[]> {
    return [...(await this.table.read.all()).values()].filter(({ type }) => type === WAITING)
  }

  /** Those that are still there. */
  async findKept(): Promise<ReceivedFile[]> {
    const found = []
    for (const kept of await this.readKept()) {
      const file = await this.find(kept.hash, kept.messageId)
      if (file) found.push(file)
      else await this.forget([kept])
    }
    return found
  }

  async forget(files?: readonly Noted[]): Promise<void> {
    await this.table.createDelete([], (files ?? (await this.readKept())).map(keyOf))
  }

  /** False when it is to be tried again. */
  async copyFileToOutboxAuto({ messageId, hash, name }: ReceivedFile): Promise<boolean> {
    const { db, communicationStore, userSettingsStore: settings } = this.session
    const folder = settings.oDicomBridgeStoragePath
    if (!folder) return true
    try {
      const file = await db.File.read.ofMessage(messageId, hash)
      if (!file) throw new Error(ERRORS.OUTBOX_FILE_IN_MEMORY_NOT_FOUND)
      const path = file.dir && (await db.files.getFilePath(file.dir, hash))
      if (!path) throw new Error(ERRORS.OUTBOX_FILE_PATH_NOT_FOUND)
      const error = await this.shell.dicomBridgeCopyFileToOutboxAuto(path, getExportName(file.name), folder)
      if (error) throw new Error(error)
    } catch (error) {
      console.error('A file was not exported', error)
      this.tell(messageOf(error), name)
      return false
    }
    this.forget([{ messageId, hash }]).catch(error => console.error('An exported file will come once more', error))
    if (settings.oDicomBridgeMarkReadOnExport) {
      communicationStore.updateMessageRead(messageId, true).catch(() => undefined)
    }
    return true
  }
}
