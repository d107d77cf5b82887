import { registerPlugin } from '@capacitor/core'

/** The local server through which the page reads and writes big files, so that they never cross the bridge as text. */
export type FileChunkServerInfo = {
  version: number
  platform: string
  /** Directly followed by a file's absolute path. */
  baseUrl: string
  authToken: string
  chunkSize: number
  encryptionType: string
  ready: boolean
}

export type FileChunkPlugin = {
  startServer(options: { key: string; encryption: boolean; chunkSize: number }): Promise<FileChunkServerInfo>
}

export const FileChunk = registerPlugin<FileChunkPlugin>('FileChunk', {
  web: () => import('./web-fallbacks').then(({ FileChunkWeb }) => new FileChunkWeb()),
})
