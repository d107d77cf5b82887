/*
 * Gives tests a PrivateSQL over real SQL connections, while the files of the user live in maps in
 * memory. Opening makes a main and a jobs database under a fresh name, and addFiles then joins
 * them with a new set of files. The pool separates these two steps: it keeps the emptied
 * connections for the next user, but never the files or the PrivateSQL around them.
 */
import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { orderSegments } from 'src/core/bytes/segments'
import { createBlobAddress } from './media/blob-addresses'
import { Connections } from './connections'
import type { SQLitePlugin } from './engine/plugin'
import type { FilesApi } from './files-api'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { PRIVATE_DB_SCHEMA } from './main-schema'
import { PrivateSQL } from './private-sql'

/** The files of a user in memory, by "directory/name"; a segment is "segments/hash/number", what the composer has "editor/name". */
function createMemoryFiles(userId: string) {
  // Shared by all methods below and handed out beside the api, so that a test can look at or
  // change what is stored.
  const files = new Map<string, ArrayBuffer>()
  const avatars = new Map<string, string>()
  // The prefix keeps a local and an own avatar with the same id apart.
  const avatarKey = (local: boolean, id: string) => `${local ? 'local' : 'own'} ${id}`
  // The slash at the end matters: without it, hash "ab" would also find the segments of "abc". The
  // keys are copied first, so callers may delete while they go through the list.
  const segmentsOf = (hash: string) => [...files.keys()].filter(name => name.startsWith(`segments/${hash}/`))
  // Partial, and cast at the end: a method that is not listed here is undefined, and calling it
  // throws.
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
      // A thumbnail is stored under the hash with a suffix and goes together with its file;
      // deleting a missing key does nothing.
      for (const hash of hashes) for (const name of [hash, `${hash}${THUMB_SUFFIX}`]) files.delete(`${dir}/${name}`)
    },

    writeSegment: async (hash, segment, data) => {
      files.set(`segments/${hash}/${segment}`, data)
      return ''
    },
    getSegmentsHash: async () => null,
    getSegmentsCount: async hash => segmentsOf(hash).length,
    deleteSegments: async hash => segmentsOf(hash).forEach(name => files.delete(name)),
    // The segments go only after the whole file is set, so an error on the way leaves them in
    // place.
    composeSegments: async (hash, dir) => {
      const numbers = orderSegments(segmentsOf(hash).map(name => name.split('/')[2]))
      const segments = numbers.map(number => files.get(`segments/${hash}/${number}`)!)
      files.set(`${dir}/${hash}`, await new Blob(segments).arrayBuffer())
      segmentsOf(hash).forEach(name => files.delete(name))
      return ''
    },
    copyEditorFileToUserFiles: async (name, dir, hash) => {
      const content = files.get(`editor/${name}`)
      // A missing file is reported by the returned message, not by an exception.
      if (!content) return `${name} is not there`
      files.set(`${dir}/${hash}`, content)
      return ''
    },
    writeEditorFileChunk: async (name, blob, isFirst) => {
      // The first chunk replaces what was there; a later one is put behind the content so far, so
      // it needs a first one before it.
      const before = isFirst ? [] : [files.get(`editor/${name}`)!]
      files.set(`editor/${name}`, await new Blob([...before, blob]).arrayBuffer())
      return ''
    },
    getEditorFile: async name => {
      const content = files.get(`editor/${name}`)
      return content ? new Blob([content]) : null
    },
    getEditorFileUrl: async name => {
      const content = files.get(`editor/${name}`)
      return content && createBlobAddress(new Blob([content]))
    },
    // "editor/a.png" splits into "" and "a.png"; a path without "editor/" has no second part, and
    // flatMap drops the empty list.
    getEditorFileNames: async () => [...files.keys()].flatMap(path => path.split('editor/')[1] ?? []),
    deleteEditorFile: async name => void files.delete(`editor/${name}`),
    getFilePath: async () => undefined,
    getExpectedFilePath: async () => undefined,

    deleteUserDir: async () => {
      files.clear()
      avatars.clear()
      return ''
    },
  }
  return { files, api: api as FilesApi }
}

/**
 * Counts on through the whole module, so two databases on one engine do not get the same name.
 */
let count = 0

/** A new, empty database of a user with its search index, on any engine. */
export async function openTestDatabase(sqlite: SQLitePlugin, userId: string) {
  return addFiles(userId, await openDatabases(sqlite))
}

async function openDatabases(sqlite: SQLitePlugin) {
  const connections = new Connections(sqlite)
  const name = `user-${++count}`
  const main = await connections.open({ database: `${name}-main`, upgrade: PRIVATE_DB_SCHEMA.withSearch })
  const jobs = await connections.open({ database: `${name}-jobs`, upgrade: JOBS_DB_SCHEMA })
  return { main, jobs }
}

function addFiles(userId: string, { main, jobs }: Awaited<ReturnType<typeof openDatabases>>) {
  const { files, api } = createMemoryFiles(userId)
  return { db: new PrivateSQL(userId, main, jobs, { files: api, hasSearch: true }), files }
}

/** The tables that hold rows of their own; those behind the search index follow it. */
const OWN_TABLES = `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'
  AND name NOT LIKE 'MessageFts_%'`

/** For many short lives: making a database takes longer than using it, so emptied ones are used again. */
export function createDatabasePool(sqlite: SQLitePlugin) {
  // Connections that are open, empty and used by nobody; the last one given back is taken first.
  const free: Awaited<ReturnType<typeof openDatabases>>[] = []
  return {
    take: async (userId: string) => addFiles(userId, free.pop() ?? (await openDatabases(sqlite))),
    async giveBack({ db }: Awaited<ReturnType<typeof openTestDatabase>>) {
      // The connections are taken out of the PrivateSQL; the caller must not use it any more,
      // since the next user gets the same ones.
      const databases = { main: db.db, jobs: db.jobs.db }
      for (const connection of Object.values(databases)) {
        const { values } = await connection.query({ statement: OWN_TABLES })
        // One transaction for each database: either all its tables are emptied or none.
        await connection.runSet(
          values.map(({ name }) => ({ statement: `DELETE FROM ${name}` })),
          true,
        )
      }
      // Reached only when both are empty: after an error the pair stays out of the pool.
      free.push(databases)
    },
  }
}
