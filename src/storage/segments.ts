import { Filesystem } from '@capacitor/filesystem'
import { orNothing } from 'src/core/failures/failures'
import { orderSegments } from 'src/core/bytes/segments'
import { directory } from './app-directory'
import { digestSegment, endDigest } from './media/digests'

/** Files that arrive in segments, numbered from 0. A path names each one until it is complete. */
export interface SegmentStore {
  /** The data is given away. */
  write(path: string, segment: number, data: ArrayBuffer): Promise<void>
  count(path: string): Promise<number>
  /** The name of their content, when it was followed from the first one on. */
  getHash(path: string, size: number): Promise<string | null>
  /** Makes the file of them; with one missing it fails and keeps them. */
  join(path: string, target: string, mimeType: string): Promise<void>
  delete(path: string): Promise<void>
}

type Folder = {
  write(path: string, data: ArrayBuffer): Promise<void>
  join(paths: string[], target: string, mimeType: string): Promise<void>
}

/** Each segment is a file in a folder. */
export function segmentsInFolders({ write, join }: Folder): SegmentStore {
  const list = async (path: string) =>
    (await Filesystem.readdir({ path, directory })).files.map(({ name }) => name).filter(name => /^\d+$/.test(name))
  const remove = (path: string) => orNothing(() => Filesystem.rmdir({ path, directory, recursive: true }))
  return {
    async write(path, segment, data) {
      void digestSegment(path, segment, data)
      await write(`${path}/${segment}`, data)
    },
    getHash: endDigest,
    count: async path => (await orNothing(() => list(path)))?.length ?? 0,
    async join(path, target, mimeType) {
      const names = orderSegments(await list(path))
      await join(
        names.map(name => `${path}/${name}`),
        target,
        mimeType,
      )
      await remove(path)
    },
    async delete(path) {
      await remove(path)
    },
  }
}
