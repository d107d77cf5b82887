/*
 * Runs the real shell without a window on a small test page, and checks what that page, its frames
 * and other programs can get from it. Requests go either through the storage object of the page,
 * as the app sends them, or through invoke, which passes any channel and payload straight to the
 * bridge. Results are then compared with the files on disk, the recorded calls and the links
 * handed to the system. All tests share one data directory and one shell variable, so they depend
 * on their order, and those that restart the shell leave a new one for the next.
 */
import { execFileSync } from 'node:child_process'
import { statSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DesktopBridge } from 'src/core/desktop/desktop-bridge'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Shell, startShell } from '../shell/start.ts'
import type { Storage } from './files-page.ts'
import { servePageModule } from './page-module.ts'
import { outcomeOf, still } from './waiting.ts'

/**
 * These two exist in the page only. Functions given to evaluate run there and see no variables of
 * this module, which is why user, day and folder are handed over as arguments.
 */
declare const storage: Storage
declare const quorlDesktop: DesktopBridge

const USER = '1000000000000001'
const DAY = '2026-12-31'

let dataDir: string
/**
 * What the folder dialog answers next; undefined stands for a dialog that was cancelled.
 */
let chosen: string | undefined
let site: Awaited<ReturnType<typeof servePageModule>>
let shell: Shell

/**
 * Grows over the whole run and is never emptied. The test of refused requests expects it empty, so
 * it has to come before the one that opens a link.
 */
const opened: string[] = []
/**
 * Uses the same data directory each time, so that calling it again after a close is a restart with
 * everything kept.
 */
const start = async () => {
  shell = await startShell({
    url: site.url,
    dataDir,
    headless: true,
    chooseFolder: async () => chosen,
    openExternal: url => opened.push(url),
    downloadsDir: join(dataDir, 'downloads'),
  })
  // The page sets its storage object while it loads, and a test that came sooner would find
  // nothing.
  await shell.page.waitForFunction(() => 'storage' in globalThis)
}

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'quorl-shell-'))
  site = await servePageModule('e2e/files-page.ts')
  await start()
  await shell.page.evaluate(user => storage.AppFiles.createUserDir(user), USER)
})
afterAll(async () => {
  // Either may be lacking if the preparation failed halfway, and the directory has to go all the
  // same.
  await shell?.close()
  site?.close()
  await rm(dataDir, { recursive: true, force: true })
})

/**
 * Turns a rejection into an object with its message, so that a test can tell the two ways of
 * refusing apart: some channels answer with a text, others reject.
 */
const invoke = (channel: string, payload?: unknown) =>
  shell.page.evaluate(
    async ([channel, payload]) =>
      quorlDesktop.invoke(channel as string, payload).then(
        answer => ({ answer }),
        error => ({ error: error.message }),
      ),
    [channel, payload],
  )

/** What another program on this device gets from the shell's port. */
function knock(path: string, headers: Record<string, string>) {
  const port = Number(new URL(shell.address).port)
  return new Promise<number | undefined>((resolve, reject) => {
    // Always connects to this device, whatever the host header says, so the two can differ. The
    // path is sent as it stands, without the tidying of dots that an address parser would do.
    request({ port, host: '127.0.0.1', path, headers }, response => {
      // The body is not needed, but has to be drained for the connection to become free.
      response.resume()
      resolve(response.statusCode)
    })
      .on('error', reject)
      .end()
  })
}

test('a stored file answers requests for a part of it, to the page alone', async () => {
  const seen = await shell.page.evaluate(
    async ([user, day]) => {
      const files = storage.createFilesApi(user)
      await files.writeFile(day, 'text', new Blob(['0123456789']))
      await files.writeFile(day, 'svg', new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>']))
      const url = (await files.getFileUrl(day, 'text'))!
      const answers = []
      // The file has ten bytes, numbered 0 to 9, and both ends of a range count: 2-4 gives 234. An
      // end of 99 is cut to 9, -2 means the last two, and a start of 10 lies behind the end, which
      // is answered with 416. The empty one sends no header and gets the whole file.
      for (const Range of ['bytes=2-4', 'bytes=7-', 'bytes=-2', 'bytes=5-99', 'bytes=10-', '']) {
        const response = await fetch(url, { headers: Range ? { Range } : {} })
        answers.push([response.status, response.headers.get('content-range'), await response.text()])
      }
      const svg = await fetch((await files.getFileUrl(day, 'svg'))!)
      return { url, answers, type: svg.headers.get('content-type'), policy: svg.headers.get('content-security-policy') }
    },
    [USER, DAY],
  )
  expect(seen.answers).toEqual([
    [206, 'bytes 2-4/10', '234'],
    [206, 'bytes 7-9/10', '789'],
    [206, 'bytes 8-9/10', '89'],
    [206, 'bytes 5-9/10', '56789'],
    [416, 'bytes */10', ''],
    [200, null, '0123456789'],
  ])
  // An SVG can carry scripts. A sandbox policy without exceptions keeps them from running when the
  // file is opened as a document.
  expect([seen.type, seen.policy]).toEqual(['image/svg+xml', expect.stringMatching(/^sandbox;/)])

  const { pathname, host } = new URL(seen.url)
  // Exchanges just the eight characters behind desktop-files/ and leaves the rest of the path as
  // it was.
  const wrong = pathname.replace(/(?<=desktop-files\/)\w{8}/, '00000000')
  // The correct request comes first and passes, so each refusal after it is due to the one thing
  // that was changed.
  expect(await knock(pathname, { host })).toBe(200)
  expect(await knock(wrong, { host })).toBe(403)
  expect(await knock(pathname, { host, 'sec-fetch-site': 'cross-site' })).toBe(403)
  expect(await knock(pathname, { host: 'evil.example' })).toBe(403)
  // Each takes the place of the last part of the path. The dots and slashes are encoded, as plain
  // ones might be resolved before the shell looks at them.
  const outside = ['..%2F..%2Fqdids', '%2e%2e/%2e%2e/x', '?local=/etc/passwd']
  for (const path of outside) expect(await knock(pathname.replace(/text$/, path), { host })).toBe(404)
})

test('the film behind a person is found beside the picture that stands for it', async () => {
  const seen = await shell.page.evaluate(async user => {
    const files = storage.createFilesApi(user)
    for (const name of ['video-1', 'film-1']) await files.writeBackground(name, new Blob([`the ${name}`]))
    const url = await files.getBackgroundUrl('video-1')
    return [await files.getBackgroundNames(), await (await fetch(url!)).text()]
  }, USER)
  // Only the film is listed by name, while the picture can still be fetched by its own.
  expect(seen).toEqual([['film-1'], 'the video-1'])
})

test('of an account that was deleted no file stays, and those of others do', async () => {
  const [leaving, staying] = ['1000000000000002', '1000000000000003']
  await shell.page.evaluate(
    async ([users, day]) => {
      // Both accounts get the same files, so that the count of the second shows what the first had
      // before it was deleted.
      for (const user of users) {
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user)
        const data = new Blob(['x'])
        // One as a local avatar and one as not local, which makes two files.
        for (const local of [true, false]) await files.writeAvatar(local, user, 'data:,x')
        await files.writeBackground('film-1', data)
        await files.writeFile(day, 'scan', data)
        await files.writeSegment('arriving', 0, new ArrayBuffer(1))
        await files.writeEditorFileChunk('draft', data, true)
        await storage.desktopApi.files.writeEditorDicomFile(user, 'patient', 'study', 'series', 'a', new ArrayBuffer(1))
      }
      await storage.createFilesApi(users[0]).deleteUserDir()
    },
    [[leaving, staying], DAY] as const,
  )
  const entries = await readdir(dataDir, { recursive: true, withFileTypes: true })
  // Searches the whole data directory and not only the folders of the accounts, so a file left
  // anywhere under a folder with the number in its path is found.
  const count = (user: string) => entries.filter(entry => entry.isFile() && entry.parentPath.includes(user)).length
  // Seven are two avatars, the background, the stored file, the segment, the draft and the DICOM
  // image.
  expect([count(leaving), count(staying)]).toEqual([0, 7])
})

test('frames and other windows of the page have no bridge', async () => {
  const frame = await shell.page.evaluate(async url => {
    const frame = document.createElement('iframe')
    frame.src = url
    document.body.append(frame)
    // Before it has loaded, the frame holds an empty document, which would have no bridge for
    // another reason.
    await new Promise(resolve => (frame.onload = resolve))
    return 'quorlDesktop' in frame.contentWindow!
  }, site.url)
  const other = await shell.page.context().newPage()
  await other.goto(site.url)
  expect(frame).toBe(false)
  expect(await still(other, () => other.evaluate(() => 'quorlDesktop' in window))).toBe(false)
  await other.close()
})

test('requests past the app’s own checks are refused by the shell', async () => {
  const data = 'x'
  const refused = /^File name not allowed/
  // This channel refuses with a text as its answer and doesn't reject.
  expect((await invoke('WriteAvatar', { userId: '..', local: true, avatarUserId: 'a', data })) as object).toEqual({
    answer: expect.stringMatching(refused),
  })
  // The first two names are found on every plain object, so a simple lookup of channels by name
  // would come upon them. The folder in the last one exists, but nobody has picked it in the
  // dialog.
  for (const [channel, payload] of [
    ['toString', {}],
    ['__proto__', {}],
    ['OpenURL', { url: 'javascript:alert(1)' }],
    ['OpenURL', { url: 'file:///etc/passwd' }],
    ['GetDirContent', { path: '/etc' }],
    ['GetDirContent', { path: '../..' }],
    ['StartDicomBridgeInboxAutoWatcher', { path: tmpdir() }],
  ] as const) {
    expect(await invoke(channel, payload), `${channel} ${JSON.stringify(payload)}`).toEqual({
      error: expect.any(String),
    })
  }
  const precious = join(dataDir, 'precious')
  await writeFile(precious, 'x')
  // A text is the refusal here too; a deletion that succeeds answers undefined, as the inbox test
  // shows. The file has to be there afterwards.
  expect(await invoke('DeleteFileByAbsolutePath', { path: precious })).toEqual({ answer: expect.any(String) })
  expect(await outcomeOf(readFile(precious, 'utf8'))).toBe('x')
  expect(opened).toEqual([])
})

test('window calls are recorded, links go to the system, events reach the page', async () => {
  await shell.page.evaluate(async () => {
    // Has to listen before the shell emits the event further down. The chat is kept on the global
    // object, where a later evaluate can read it.
    storage.desktopApi.on.openChat(chat => Object.assign(globalThis, { chat }))
    await storage.desktopApi.updateUnreadBadge(12, 'icon')
    await storage.desktopApi.updateUnreadBadge(11, 'icon')
    await storage.desktopApi.updateUnreadBadge(3, null)
    await storage.desktopApi.setSharingSource('screen:0')
    await storage.desktopApi.openURL('https://example.org/')
  })
  // The shell records calls from its start on, so only the last five belong to this test.
  expect(shell.calls.slice(-5)).toEqual([
    { channel: 'UpdateUnreadBadge', payload: { count: 12, base64: 'icon' } },
    { channel: 'UpdateUnreadBadge', payload: { count: 11, base64: 'icon' } },
    { channel: 'UpdateUnreadBadge', payload: { count: 3, base64: null } },
    { channel: 'SetScreenCaptureSource', payload: 'screen:0' },
    { channel: 'OpenURL', payload: { url: 'https://example.org/' } },
  ])
  expect(opened).toEqual(['https://example.org/'])
  shell.emit('OpenChat', { channel: USER, chatId: 'x' })
  // Emitting doesn't wait for the page, so the event may arrive a moment later.
  await expect
    .poll(() => shell.page.evaluate(() => (globalThis as { chat?: object }).chat))
    .toEqual({ channel: USER, chatId: 'x' })
  const { metrics } = await shell.page.evaluate(async () => storage.desktopApi.getMetrics())
  // There may be more processes than these two, in any order.
  expect(metrics.map(process => process.type)).toEqual(expect.arrayContaining(['Shell', 'renderer']))
})

test('a download lands in the downloads folder, beside an older one of its name', async () => {
  for (const text of ['old', 'new']) {
    await shell.page.evaluate(text => {
      const link = document.createElement('a')
      link.href = URL.createObjectURL(new Blob([text]))
      link.download = 'picture.jpg'
      link.click()
    }, text)
    const name = text === 'old' ? 'picture.jpg' : 'picture (2).jpg'
    // Waits for each download before the next begins, as the second gets its number only if the
    // first name is taken. A file that isn't there yet reads as empty.
    await expect.poll(() => readFile(join(dataDir, 'downloads', name), 'utf8').catch(() => '')).toBe(text)
  }
})

test('files go to the chosen folder, none over another', async () => {
  chosen = undefined
  expect(await invoke('PreSaveAllFiles', { files: { a: '1' } })).toMatchObject({ answer: { canceled: true } })

  chosen = join(dataDir, 'saved')
  await mkdir(chosen)
  await writeFile(join(chosen, 'scan.dcm'), 'old')
  const seen = await shell.page.evaluate(
    async ([userId, dir]) => {
      const files = storage.createFilesApi(userId)
      for (const hash of ['one', 'two']) await files.writeFile(dir, hash, new Blob([hash]))
      // Maps names to ids, and answers the ids of those names that the folder already has:
      // scan.dcm is there, so id1 comes back, and new.txt is not.
      const target = await storage.desktopApi.files.preSaveAllFiles({ 'scan.dcm': 'id1', 'new.txt': 'id2' })
      // The first replaces the old scan.dcm on the disk. The second has the same name within this
      // one request and becomes scan (2).dcm. The third would leave the folder and the fourth was
      // never stored; each gives an error without holding up the others.
      const errors = await storage.desktopApi.files.saveAllFiles(target.savePath!, [
        { userId, dir, hash: 'one', name: 'scan.dcm' },
        { userId, dir, hash: 'two', name: 'scan.dcm' },
        { userId, dir, hash: 'two', name: '../escaped' },
        { userId, dir, hash: 'missing', name: 'gone' },
      ])
      return { existing: target.existingFileIds, errors }
    },
    [USER, DAY],
  )
  expect(seen).toEqual({
    existing: ['id1'],
    errors: [expect.stringContaining('../escaped'), expect.stringContaining('gone')],
  })
  // No new.txt is here, because it was only asked about and never saved.
  expect((await outcomeOf(readdir(chosen))).sort()).toEqual(['scan (2).dcm', 'scan.dcm'])
  expect(await outcomeOf(readFile(join(chosen, 'scan.dcm'), 'utf8'))).toBe('one')
})

test('a file put into an inbox is reported when complete, read and deleted; exports go to the outbox', async () => {
  chosen = join(dataDir, 'exchange')
  await mkdir(chosen)
  const started = await shell.page.evaluate(async () => {
    const found: object[] = []
    Object.assign(globalThis, { found })
    storage.desktopApi.on.addDicomBridgeInboxAutoFile(file => found.push(file))
    // The folder has to come from the dialog first: the watcher is refused for one that was not
    // picked there.
    const { path } = (await storage.desktopApi.requestSelectFolderDialog())!
    return storage.desktopApi.startDicomBridgeInboxAutoWatcher(path)
  })
  expect(started).toEqual({ pathExist: true, hasPermission: true })

  const path = join(chosen, 'InboxAuto', 'study#1.zip')
  // Grows for two seconds, as if a slow machine were writing it. A report after the first part
  // would show in the content, which has to be xxxx, and a repeated one in the list of found
  // files.
  for (let part = 1; part <= 4; part++) {
    await writeFile(path, 'x', { flag: 'a' })
    await new Promise(resolve => setTimeout(resolve, 500))
  }
  await shell.page.waitForFunction(() => (globalThis as unknown as { found: object[] }).found.length)
  const seen = await shell.page.evaluate(
    async ([user, day, storageLocation]) => {
      const { found } = globalThis as unknown as { found: { fileName: string; path: string }[] }
      // An unescaped number sign would begin the fragment, and the request would ask for a file
      // called study.
      const content = await (await fetch(`file://${found[0].path.replace('#', '%23')}`)).text()
      const files = storage.createFilesApi(user)
      await files.writeFile(day, 'study', new Blob(['image']))
      const stored = (await files.getFilePath(day, 'study'))!
      // These run in the order in which they stand: the inbox is listed after the deletion, and
      // the second copy meets the first one of its name.
      return {
        found,
        content,
        deleted: await storage.desktopApi.deleteFileByAbsolutePath(found[0].path),
        left: await storage.desktopApi.getDicomBridgeInboxAutoDirContent(storageLocation),
        copied: await storage.desktopApi.dicomBridgeCopyFileToOutboxAuto(stored, 'a.dcm', storageLocation),
        sameName: await storage.desktopApi.dicomBridgeCopyFileToOutboxAuto(stored, 'a.dcm', storageLocation),
        escaped: await storage.desktopApi.dicomBridgeCopyFileToOutboxAuto(stored, '../a.dcm', storageLocation),
      }
    },
    [USER, DAY, chosen],
  )
  expect(seen).toEqual({
    found: [{ fileName: 'study#1.zip', path }],
    content: 'xxxx',
    deleted: undefined,
    left: [],
    copied: undefined,
    sameName: undefined,
    escaped: expect.stringContaining('not allowed'),
  })
  // Both copies are there, the later one with a number, and nothing came from the refused name.
  expect((await outcomeOf(readdir(join(chosen, 'OutboxAuto')))).sort()).toEqual(['a (2).dcm', 'a.dcm'])
})

test('after a restart the device id, files, databases and the page’s own storage are there', async () => {
  const database = 'notes'
  const sqlite = (operation: string, argument: object) =>
    invoke('SQLite', { operation, argument: { database, ...argument } })
  // The same upgrade is given again after the restart. The database has version 1 by then, and its
  // table has to be kept with the row in it.
  const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Note (text TEXT)'] }]
  await sqlite('open', { upgrade })
  const set = [{ statement: 'INSERT INTO Note VALUES (?)', values: ['kept'] }]
  expect(await sqlite('executeSet', { set, transaction: true })).toMatchObject({ answer: { changes: { changes: 1 } } })
  await shell.page.evaluate(
    async ([user, day]) => {
      await storage.desktopApi.saveDeviceIdHaystack('hay')
      await storage.createFilesApi(user).writeFile(day, 'lasting', new Blob(['still here']))
      // Such storage belongs to the origin of a page, so this value is found again only if the
      // page comes back under the same one.
      localStorage.setItem('lasting', 'yes')
    },
    [USER, DAY],
  )
  // The old shell has to be gone before a new one opens the same directory.
  await shell.close()
  await start()
  const seen = await shell.page.evaluate(
    async ([user, day]) => [
      await storage.desktopApi.getDeviceIdHaystack(),
      await (await fetch((await storage.createFilesApi(user).getFileUrl(day, 'lasting'))!)).text(),
      localStorage.getItem('lasting'),
    ],
    [USER, DAY],
  )
  expect(seen).toEqual(['hay', 'still here', 'yes'])
  await sqlite('open', { upgrade })
  expect(await sqlite('query', { statement: 'SELECT text FROM Note' })).toEqual({
    answer: { values: [{ text: 'kept' }] },
  })
})

test("the computer's other users can open nothing of it, nor what an older shell left open to them", async () => {
  const findOpen = async () => {
    // Links are left out, since asking for their mode would give that of their target. A file that
    // vanishes between the listing and the question counts as closed.
    const entries = await readdir(dataDir, { recursive: true, withFileTypes: true })
    const paths = entries.filter(entry => !entry.isSymbolicLink()).map(entry => join(entry.parentPath, entry.name))
    // Keeps what gives its group or others any right: 0o600 leaves nothing under the mask 0o077,
    // while 0o644 leaves 0o044.
    return [dataDir, ...paths].filter(path => (statSync(path, { throwIfNoEntry: false })?.mode ?? 0) & 0o077)
  }
  expect(await outcomeOf(findOpen())).toEqual([]) // at no moment
  await shell.close()
  // Opens everything for reading as an older shell might have left it. The capital X lets others
  // enter folders without making plain files executable.
  for (const name of ['profile', 'databases', 'QUORL']) execFileSync('chmod', ['-R', 'a+rX', join(dataDir, name)])
  // Makes sure that the files really were open, and that there were many, or the last check would
  // prove little.
  expect((await outcomeOf(findOpen())).length).toBeGreaterThan(100)
  await start()
  expect(await outcomeOf(findOpen())).toEqual([])
})
