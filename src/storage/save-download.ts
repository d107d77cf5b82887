import { downloadUrl } from 'src/core/addresses/download-url'
import { Environment } from 'src/core/environment/environment'
import { FilesApiCommon } from './files-api-common'
import type { FilesApi } from './files-api'

/** Puts a file that the app has made where this device keeps downloads. False when it isn't there, which has been reported. */
export async function saveDownload(files: FilesApi, name: string, blob: Blob): Promise<boolean> {
  if (Environment.isMobileApp && files instanceof FilesApiCommon) {
    return files.downloadBlob(name.replaceAll('/', '_'), blob.type, blob) // as browsers do: else a date names folders
  }
  downloadUrl(URL.createObjectURL(blob), name)
  return true
}
