import { BaseStore } from 'src/core/base-store'
import type { FileRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { MessageViewModel } from './message-view-model'

export declare class ChatFileSave extends BaseStore {
  oUnknownFileWarnResolver: ((save: boolean) => void) | null
  oOverwriteFile: { name: string; resolve(overwrite: boolean): void } | null
  oFileSaveProgress: { name: string; percentage: number } | null
  constructor(root: RootStore, session: SessionStore)
  saveFile(file: FileRecord): Promise<void>
  saveAllFiles(message: MessageViewModel): Promise<void>
  acceptUnknownFileWarn(): void
  rejectUnknownFileWarn(): void
  acceptOverwriteFile(): void
  rejectOverwriteFile(): void
}
