import { Capacitor } from '@capacitor/core'
import { Environment } from 'src/core/environment/environment'
import { NativeUtils } from 'src/core/plugins/native-utils'
import { reportLate } from './editor-files-store'
import type { EditorStore } from './editor-store'

/** Of a copied file the page of a phone app sees an address that it can't read, or nothing. */
export const mayBePhoneFile = ({ items }: Pick<DataTransfer, 'items'>): boolean =>
  Environment.isMobileApp &&
  (!items.length ||
    Array.from(items).some(({ kind, type }) => type.endsWith('-uri') || (Environment.isIosApp && kind === 'file')))

/** Attaches the file that the phone's own clipboard holds. False when there is none. */
export async function insertPhoneFile(
  { _editorFilesStore, _session }: EditorStore,
  isOver = () => false,
): Promise<boolean> {
  const insert = _editorFilesStore.keepPlace()
  const { success, filePath, size = 0, fileName, mimeType, reason } = await NativeUtils.importCurrentClipboardFile()
  try {
    if (!success || !filePath || !(size > 0)) {
      console.info('No file was pasted', reason)
      return false
    }
    const url = Capacitor.convertFileSrc(filePath)
    const [name, type] = [fileName || 'clipboard-file', mimeType || 'application/octet-stream']
    if (isOver()) reportLate(_session, [{ name }])
    else await _editorFilesStore.addFromDevice({ url, size, name, mimeType: type }, insert)
    return true
  } finally {
    if (filePath) await NativeUtils.deleteClipboardImport({ filePath }).catch(error => console.warn(error))
  }
}
