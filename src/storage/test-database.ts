import { Connections } from './connections'
import type { SQLitePlugin } from './engine/plugin'
import type { FilesApi } from './files-api'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { PRIVATE_DB_SCHEMA } from './main-schema'
import { PrivateSQL } from './private-sql'

/** What the databases ask of the files of a user, in memory. */
function createMemoryFiles(userId: string) {
  const files = new Set<string>()
  const avatars = new Map<string, string>()
  const avatarKey = (local: boolean, id: string) => `${local ? 'local' : 'own'} ${id}`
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
    deleteFile: async (dir, hash) => void files.delete(`${dir}/${hash}`),
    deleteSegments: async hash => void files.delete(`segments/${hash}`),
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
