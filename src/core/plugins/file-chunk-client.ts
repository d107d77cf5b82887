import { App } from '@capacitor/app'
import { FILE_CHUNK_SIZE } from '../media/file-types'
import { FileChunk, type FileChunkServerInfo } from './file-chunk'
import { within } from './http'

/** For one piece of at most `FILE_CHUNK_SIZE`, on a slow phone. */
const CHUNK_TIMEOUT_MS = 300_000

/** Reads and writes files of the phone in pieces. Paths are absolute native ones. */
export class FileChunkClient {
  static fileChunkServerInfo: FileChunkServerInfo | null = null
  private static start: Promise<void> | null = null

  /** A phone lets the app start its server only in the foreground. */
  static async setup(): Promise<void> {
    if ((await App.getState()).isActive) return FileChunkClient.checkOrStartServer()
    await App.addListener('appStateChange', ({ isActive }) => {
      if (isActive) FileChunkClient.checkOrStartServer().catch(error => console.error('FileChunk:', error))
    })
  }

  static async checkOrStartServer(): Promise<void> {
    if (FileChunkClient.fileChunkServerInfo) return
    FileChunkClient.start ??= FileChunk.startServer({ key: '', encryption: false, chunkSize: FILE_CHUNK_SIZE })
      .then(info => {
        FileChunkClient.fileChunkServerInfo = info
      })
      .finally(() => {
        FileChunkClient.start = null
      })
    return FileChunkClient.start
  }

  static async appendChunk(path: string, blob: Blob): Promise<void> {
    await FileChunkClient.checkOrStartServer()
    const info = FileChunkClient.fileChunkServerInfo
    if (!info) throw new Error('The file server is not running')
    await FileChunkClient.request(info, path, { method: 'PUT', body: blob }, 204)
  }

  /** Fewer bytes than asked for at the end of the file; null when there is no server to ask. */
  static async readChunk(path: string, offset: number, length: number): Promise<Blob | null> {
    await FileChunkClient.checkOrStartServer()
    const info = FileChunkClient.fileChunkServerInfo
    return info && FileChunkClient.request(info, path, { method: 'GET' }, 200, `?o=${offset}&l=${length}`)
  }

  private static request(info: FileChunkServerInfo, path: string, init: RequestInit, success: number, query = '') {
    // A "#" or "?" in a file's name would otherwise cut the path and reach another file.
    const url = info.baseUrl + path.split('/').map(encodeURIComponent).join('/') + query
    return within(CHUNK_TIMEOUT_MS, async signal => {
      const response = await fetch(url, { ...init, headers: { authorization: info.authToken }, signal })
      if (response.status === success) return response.blob()
      throw new Error(`Status: ${response.status}, ResponseText: ${await response.text()}`)
    })
  }
}
