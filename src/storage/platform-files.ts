import type { OnProgress } from './files-api'
import type { SegmentStore } from './segments'

/** What differs between the browser's store and a phone's file system. Paths are relative to the library directory. */
export interface PlatformFiles {
  /** Stores the whole blob: afterwards it is there, or what was there before, or an error is thrown. */
  write(path: string, blob: Blob): Promise<void>
  writeText(path: string, text: string): Promise<void>
  writeChunk(path: string, blob: Blob, isFirst: boolean, onProgress?: OnProgress): Promise<void>
  read(path: string): Promise<Blob>
  /** An address that the page can show; fails when there is no such file. */
  getUrl(path: string): Promise<string>
  copy(from: string, to: string): Promise<void>
  delete(path: string): Promise<void>
  readonly segments: SegmentStore
}
