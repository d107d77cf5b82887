import { registerPlugin } from '@capacitor/core'

type FileOpenerPlugin = {
  /** Hands a file to the app of the phone that the user has chosen for its kind. */
  open(options: { filePath: string; contentType: string; openWithDefault: boolean }): Promise<void>
}

/** Asked in phone apps only. */
export const FileOpener = registerPlugin<FileOpenerPlugin>('FileOpener')
