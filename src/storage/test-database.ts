import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { orderSegments } from 'src/core/bytes/segments'
import { createBlobAddress } from './media/blob-addresses'
import { Connections } from './connections'
import type { SQLitePlugin } from './engine/plugin'
import type { FilesApi } from './files-api'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { PRIVATE_DB_SCHEMA } from './main-schema'
import { PrivateSQL } from './private-sql'

/** The files of a user in memory, by "directory/name"; a segment is "segments/hash/number". */
function createMemoryFiles(userId: string) {
  const files = new Map<string, ArrayBuffer>()
  const avatars = new Map<string, string>()
  const avatarKey = (local: boolean, id: string) => `${local ? 'local' : 'own'} ${id}`
  const segmentsOf = (hash: string) => [...files.keys()].filter(name => name.startsWith(`segments/${hash}/`))
  const api: Partial<FilesApi> = {
    userId,
    writeAvatar: async (local, id, data) => {
      avatars.set(avatarKey(local, id), data)
      return ''
    },
    removeAvatar: async (local, id) => {
      avatars.delete(avatarKey(local, id))
      return ''
    },
    getAvatarUrl: async (local, id) => avatars.get(avatarKey(local, id)),

    writeFile: async (dir, hash, blob) => {
      files.set(`${dir}/${hash}`, await blob.arrayBuffer())
      return ''
    },
    isFileExist: async (dir, hash) => files.has(`${dir}/${hash}`),
    getFileUrl: async (dir, hash) => {
      const content = files.get(`${dir}/${hash}`)
      return content && createBlobAddress(new Blob([content]))
    },
    deleteFile: async (dir, ...hashes) => {
      for (const hash of hashes) for (const name of [hash, `${hash}${THUMB_SUFFIX}`]) files.delete(`${dir}/${name}`)
    },

    writeSegment: async (hash, segment, data) => {
      files.set(`segments/${hash}/${segment}`, data)
      return ''
    },
    getSegmentsHash: async () => null,
    getSegmentsCount: async hash => segmentsOf(hash).length,
    deleteSegments: async hash => segmentsOf(hash).forEach(name => files.delete(name)),
    composeSegments: async (hash, dir) => {
      const numbers = orderSegments(segmentsOf(hash).map(name => name.split('/')[2]))
      const segments = numbers.map(number => files.get(`segments/${hash}/${number}`)!)
      files.set(`${dir}/${hash}`, await new Blob(segments).arrayBuffer())
      segmentsOf(hash).forEach(name => files.delete(name))
      return ''
    },
    deleteUserDir: async () => {
      files.clear()
      avatars.clear()
    },
  }
  return { files, api: api as FilesApi }
}

let count = 0

/** A new, empty database of a user with its search index, on any engine. */
export async function openTestDatabase(sqlite: SQLitePlugin, userId: string) {
  const connections = new Connections(sqlite)
  const name = `user-${++count}`
  const { files, api } = createMemoryFiles(userId)
  const main = await connections.open({ database: `${name}-main`, upgrade: PRIVATE_DB_SCHEMA.withSearch })
  const jobs = await connections.open({ database: `${name}-jobs`, upgrade: JOBS_DB_SCHEMA })
  return { db: new PrivateSQL(userId, main, jobs, { files: api, hasSearch: true }), files }
}
