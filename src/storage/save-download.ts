import { downloadUrl } from 'src/core/download-url'
import { Environment } from 'src/core/environment'
import { FilesApiCommon } from './files-api-common'
import type { FilesApi } from './files-api'

/** Puts a file that the app has made where this device keeps downloads. */
export async function saveDownload(files: FilesApi, name: string, blob: Blob) {
  if (Environment.isMobileApp && files instanceof FilesApiCommon) await files.downloadBlob(name, blob.type, blob)
  else downloadUrl(URL.createObjectURL(blob), name)
}
