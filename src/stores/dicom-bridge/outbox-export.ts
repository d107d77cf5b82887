import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { messageOf } from 'src/core/failures'
import type { FileRecord } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { DICOM_BRIDGE_ERRORS as ERRORS } from './bridge-errors'
import { getExportName } from './file-names'

export type ReceivedFile = Pick<FileRecord, 'messageId' | 'hash' | 'name'>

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
    if (settings.oDicomBridgeMarkReadOnExport) {
      communicationStore.updateMessageRead(messageId, true).catch(() => undefined)
    }
    return true
  }
}
