/*
 * Plays the native side of a phone: calls from the page reach plugin objects in this Node process,
 * and their results or error messages travel back. One map from absolute path to content is the
 * disk. The file-system plugin, the chunk server and the functions that serve files to the web
 * view share it, so what one writes the others find. The shared `disk` flag makes writes fail for
 * lack of room. `attach` must run before the app loads, and `close` ends the server and removes
 * the database directory.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { createPhonePlugin, type PhoneSystem } from '../shell/sqlite/test-phone-plugin.ts'

const LIBRARY = '/data/user/0/app/files'
/**
 * `convertFileSrc` puts this before a file's path; `serve` and `serveTo` take it off again.
 */
const FILE_MARKER = '/_capacitor_file_'

/** `null` is a directory. */
type Files = Map<string, Buffer | null>
type Options = Record<string, any>

/**
 * With an encoding the data is plain text, otherwise base64, bare or as a data URL: of
 * `data:text/plain;base64,SGk=` only `SGk=` is decoded, giving "Hi".
 */
function decode(data: string, encoding?: string) {
  return encoding ? Buffer.from(data) : Buffer.from(data.includes(',') ? data.split(',')[1] : data, 'base64')
}

/** The file-system plugin as phones have it: it fails where the native one fails. */
function createFilesystem(files: Files, disk: { isFull: boolean }) {
  const at = (path: string) =>
    path.startsWith('file://') ? decodeURI(path.replace('file://', '')) : posix.join(LIBRARY, path)
  // Throws for a missing path and gives `null` for a directory. Callers may test the result for
  // truth, since even an empty Buffer is truthy.
  const find = (path: string) => {
    if (!files.has(path)) throw new Error('File does not exist.')
    return files.get(path) ?? null
  }
  // Direct children only: the map is flat, so a directory's entries are the keys whose parent it
  // is.
  const entriesOf = (path: string) => [...files.keys()].filter(key => posix.dirname(key) === path)
  const infoOf = (path: string) => {
    const content = find(path)
    return { name: posix.basename(path), type: content ? 'file' : 'directory', size: content?.length ?? 4096 }
  }
  // Walks upwards from the path and stops at the library folder, which exists from the start.
  // Directories that are there already are simply set to `null` again.
  const makeDirectory = (path: string) => {
    for (let parent = path; parent.length > LIBRARY.length; parent = posix.dirname(parent)) {
      if (files.get(parent)) throw new Error('Parent is a file')
      files.set(parent, null)
    }
  }
  const write = (path: string, content: Buffer, recursive?: boolean) => {
    if (recursive) makeDirectory(posix.dirname(path))
    // Only `null` passes: a missing parent gives `undefined`, and a file gives its Buffer.
    if (files.get(posix.dirname(path)) !== null) throw new Error('Parent folder does not exist.')
    if (files.get(path) === null) throw new Error('Is a directory')
    // A full disk refuses growth only: 10 bytes may be replaced by 8, but not by 12, and a new
    // file must be empty.
    if (disk.isFull && content.length > (files.get(path)?.length ?? 0)) throw new Error('No space left on device')
    files.set(path, content)
    return { uri: `file://${path}` }
  }
  // Without this entry, the first write directly into the library folder would find no parent.
  files.set(LIBRARY, null)

  return {
    writeFile: ({ path, data, encoding, recursive }: Options) => write(at(path), decode(data, encoding), recursive),
    appendFile({ path, data, encoding }: Options) {
      // A missing file starts out empty. A directory does so too, but `write` then refuses it.
      const before = files.get(at(path)) ?? Buffer.alloc(0)
      write(at(path), Buffer.concat([before, decode(data, encoding)]))
    },
    readFile({ path, encoding }: Options) {
      const content = find(at(path))
      if (!content) throw new Error('Is a directory')
      return { data: content.toString(encoding ? 'utf8' : 'base64') }
    },
    readdir({ path }: Options) {
      if (find(at(path))) throw new Error('Is a file')
      return { files: entriesOf(at(path)).map(infoOf) }
    },
    mkdir({ path }: Options) {
      if (files.has(at(path))) throw new Error('Directory exists')
      makeDirectory(at(path))
    },
    rmdir({ path, recursive }: Options) {
      if (find(at(path))) throw new Error('Is a file')
      if (!recursive && entriesOf(at(path)).length) throw new Error('Folder is not empty')
      // The slash protects neighbours: removing `/a/b` takes `/a/b/c` along but leaves `/a/bc`. A
      // Map allows deleting keys while they are iterated.
      for (const key of files.keys()) if (key === at(path) || key.startsWith(`${at(path)}/`)) files.delete(key)
    },
    deleteFile({ path }: Options) {
      find(at(path))
      files.delete(at(path))
    },
    stat: ({ path }: Options) => infoOf(at(path)),
    // Encoded to match `at`, which decodes: `my file.txt` goes out with `my%20file.txt` and is
    // found again.
    getUri: ({ path }: Options) => ({ uri: `file://${encodeURI(at(path))}` }),
    rename({ from, to }: Options) {
      if (files.has(at(to))) throw new Error('Target exists')
      // Writing comes before deleting, so a refused write leaves the source where it was.
      write(at(to), find(at(from))!)
      files.delete(at(from))
    },
  }
}

/** The app's own local server for large files, on a port of its own. */
async function startChunkServer(files: Files, disk: { isFull: boolean }, log: { method: string; bytes: number }[]) {
  // The page learns this token from the answer of `FileChunk.startServer` and must send it
  // unchanged with each request but the preflight.
  const authToken = randomUUID()
  const server = createServer((request, response) => {
    void (async () => {
      response.setHeader('Access-Control-Allow-Origin', '*')
      response.setHeader('Access-Control-Allow-Headers', 'authorization, content-type')
      response.setHeader('Access-Control-Allow-Methods', 'GET, PUT')
      // A browser sends its preflight without the authorization header, so this has to be answered
      // before the token is checked.
      if (request.method === 'OPTIONS') return response.writeHead(204).end()
      const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost')
      const path = decodeURIComponent(pathname)
      const content = files.get(path)
      if (request.headers.authorization !== authToken) return response.writeHead(401).end()
      // The server creates no files: a PUT needs one that exists already, though it may be empty.
      // Directories count as missing here.
      if (!content) return response.writeHead(404).end('No such file')
      if (request.method === 'PUT') {
        const added = await buffer(request)
        // Logged before the check for room, so a refused piece also appears in `transfers`.
        log.push({ method: 'PUT', bytes: added.length })
        if (disk.isFull) return response.writeHead(507).end('No space left on device')
        // The file is read again because it may have grown while the body arrived; appending to
        // `content` could lose a piece.
        files.set(path, Buffer.concat([files.get(path) ?? Buffer.alloc(0), added]))
        return response.writeHead(204).end()
      }
      const offset = Number(searchParams.get('o'))
      // With `o=4` and `l=3`, bytes 4 to 6 are sent. Near the end the piece is shorter, and beyond
      // it empty, still with status 200.
      const piece = content.subarray(offset, offset + Number(searchParams.get('l')))
      log.push({ method: 'GET', bytes: piece.length })
      return response.writeHead(200).end(piece)
    })()
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const info = {
    version: 2,
    platform: 'android',
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    authToken,
    chunkSize: 104857600,
    encryptionType: 'none',
    ready: true,
  }
  return { info, server }
}

/**
 * The same object is returned at each call, which does no harm as the page receives only a
 * serialized copy.
 */
const answer =
  (result: object = {}) =>
  () =>
    result

/** What else the app asks of a phone, answered as by one whose user agrees to everything. */
const OTHER_PLUGINS = {
  PushNotifications: {
    getToken: answer({ success: true, token: '', oldToken: '' }),
    requestPermissions: answer({ receive: 'granted' }),
    ...Object.fromEntries(
      ['clearNotifications', 'tokenUpdatedOnBackend', 'updateTranslations', 'updateLanguage', 'updateApiUrl']
        .concat('updateSocketUrl', 'updateDeviceId')
        .map(name => [name, answer()]),
    ),
  },
  BackgroundMode: { isEnabled: answer({ enabled: true }) },
  StatusBar: { setStyle: answer(), setBackgroundColor: answer() },
  NavigationBar: { setColor: answer() },
  KeepAwake: { keepAwake: answer(), allowSleep: answer() },
  Haptics: { impact: answer() },
  NativeAudio: Object.fromEntries(
    ['configure', 'preload', 'play', 'loop', 'stop', 'setVolume'].map(name => [name, answer()]),
  ),
  /** The phone's own requests, which know no origin. */
  CapacitorHttp: {
    // Runs in Node, where the browser's cross-origin rules do not apply. The data always comes
    // back as text, even if it is JSON, and an HTTP error is an ordinary answer with its status.
    async request({ method, url, headers, data }: Options) {
      const body = data === undefined || data === null ? undefined : JSON.stringify(data)
      const response = await fetch(url, { method, headers, body })
      return { status: response.status, headers: Object.fromEntries(response.headers), data: await response.text() }
    },
  },
}

/**
 * A phone around a page: the native bridge with files in memory and a real chunk server. It shows that the app's side
 * of the bridge works, not that a phone does.
 */
export async function createPhone(system: PhoneSystem = 'android') {
  const files: Files = new Map()
  // An object rather than a plain boolean, so that `setFull` reaches everyone who was handed it.
  const disk = { isFull: false }
  const transfers: { method: string; bytes: number }[] = []
  const chunks = await startChunkServer(files, disk, transfers)
  // Unlike the other files, the databases lie on the real disk, in a directory for this phone
  // alone.
  const directory = mkdtempSync(join(tmpdir(), 'phone-'))
  const sqlite = createPhonePlugin({ system, directory })
  /** The link by which the system starts the app. */
  let link: string | null = null
  const plugins: Record<string, Record<string, (options: Options) => unknown>> = {
    ...OTHER_PLUGINS,
    CapacitorSQLite: { ...sqlite.plugin } as unknown as Record<string, (options: Options) => unknown>,
    Filesystem: createFilesystem(files, disk),
    FileChunk: { startServer: () => chunks.info },
    App: {
      getState: () => ({ isActive: true }),
      // Hands the link out once; a later start gets `null` and does not follow it again.
      takeLink() {
        const url = link
        link = null
        return { url }
      },
    },
    NativeUtils: {
      // Nothing is copied: each item succeeds if its file is in the map and the disk has room.
      downloadFiles: ({ files: items }) => ({
        results: items.map(({ filePath }: Options) => ({
          success: !disk.isFull && files.has(decodeURI(filePath.replace('file://', ''))),
          reason: disk.isFull ? 'No space left on device' : 'No such file',
        })),
        folderName: 'Download',
      }),
    },
  }

  return {
    /** What went through the chunk server, in order. */
    transfers,
    /** The disk takes nothing more, or has room again. */
    setFull: (isFull: boolean) => (disk.isFull = isFull),
    /** The next start of the app is by this link. */
    tapLink: (url: string) => (link = url),

    /** Before the page opens. */
    async attach(page: Page) {
      // The exposed function outlasts navigation, so the same phone, with its files and logins,
      // serves the next start of the app too.
      await page.exposeFunction('callNative', async (plugin: string, method: string, options: Options) => {
        try {
          // Methods that return nothing, such as `mkdir`, answer with an empty object.
          return { result: (await plugins[plugin][method](options ?? {})) ?? {} }
        } catch (error) {
          // Errors travel as plain text, and `nativePromise` throws them anew in the page. A call
          // to an unknown plugin or method ends here as well.
          return { message: (error as Error).message }
        }
      })
      // Capacitor builds its plugins from these headers: `promise` methods go through
      // `nativePromise`, `callback` methods through `nativeCallback`. A method without an entry is
      // not known to the app as native.
      const headers = Object.entries(plugins).map(([name, methods]) => ({
        name,
        methods: [
          ...Object.keys(methods).map(method => ({ name: method, rtype: 'promise' })),
          ...['addListener', 'removeListener'].map(method => ({ name: method, rtype: 'callback' })),
        ],
      }))
      // Runs in every new document before the page's own scripts. The function is sent as source,
      // so it can use nothing from around it but what is passed as its argument.
      await page.addInitScript(
        ({ headers, marker, system }) => {
          const page = globalThis as any
          // Capacitor tells the system by which of these two objects exists.
          if (system === 'android') page.androidBridge = {}
          else page.webkit = { messageHandlers: { bridge: {} } }
          page.Capacitor = {
            PluginHeaders: headers,
            convertFileSrc: (uri: string) => location.origin + marker + uri.replace('file://', ''),
            async nativePromise(plugin: string, method: string, options: object) {
              const { result, message } = await page.callNative(plugin, method, options)
              if (message !== undefined) throw new Error(message)
              return result
            },
            // Only a listener for `appUrlOpen` is ever called, and only if a link is waiting.
            // Others just receive an id.
            nativeCallback(_plugin: string, method: string, { eventName }: any, listener: (event: object) => void) {
              // The system keeps the link that has started the app until somebody listens.
              if (method === 'addListener' && eventName === 'appUrlOpen')
                page.callNative('App', 'takeLink').then(({ result }: any) => result.url && listener(result))
              return crypto.randomUUID()
            },
          }
        },
        { headers, marker: FILE_MARKER, system },
      )
    },

    /**
     * Serves the files under the web view's own addresses as an iPhone does those without an ending: as a page, without a
     * size, and always as a whole.
     */
    serve(request: IncomingMessage, response: ServerResponse): boolean {
      // False leaves the request to the caller, which lets this method serve as the handler of
      // `servePageModule`.
      if (!request.url?.startsWith(FILE_MARKER)) return false
      const content = files.get(decodeURI(request.url.slice(FILE_MARKER.length)))
      response.writeHead(content ? 200 : 404, { 'Content-Type': 'text/html' })
      response.flushHeaders() // the size would follow from what comes at once
      response.end(content)
      return true
    },

    /** The same where the page comes from a server that knows nothing of it. */
    serveTo: (page: Page) =>
      page.route(`**${FILE_MARKER}/**`, route => {
        const content = files.get(decodeURI(new URL(route.request().url()).pathname.slice(FILE_MARKER.length)))
        return route.fulfill({ status: content ? 200 : 404, contentType: 'text/html', body: content ?? '' })
      }),

    close() {
      // The databases are ended before the directory that holds them is removed.
      sqlite.end()
      rmSync(directory, { recursive: true })
      chunks.server.closeAllConnections()
      chunks.server.close()
    },
  }
}
