/*
 * Runs a real BridgeWork with a real session and database, while the exchanged folder, the app's
 * file storage and the desktop shell are replaced by maps and fakes in memory. A test drops a
 * file, waits until the queue is empty, and then compares the stored messages with what is left in
 * the folder. These two belong together: a file may leave the folder once it was sent, and has to
 * stay if it was not. Later tests cover a change of user, a restart, the outbox and the notices.
 * The shared variables are filled anew before each test, and some tests replace `bridge` halfway.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { translateText } from 'src/core/language/i18n'
import { AttachmentType } from 'src/core/media/file-types'
import { MessageType } from 'src/core/records/message-enums'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { FilesApiCommon } from 'src/storage/files-api-common'
import type { FilesApi } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import type { DicomMetadata } from 'src/storage/records'
import { NotificationsStore } from '../notifications-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { startBeforeEach, type TestDevice } from '../test-device'
import { BridgeWork, NOTICE_INTERVAL_MS } from './bridge-work'
import { QUEUE_RETRY_INTERVAL_MS } from './queue-store'

let device: TestDevice
let root: RootStore
let session: SessionStore
let bridge: BridgeWork
/** What lies in the exchanged folder and among the app's files, by path. */
const exchange = new Map<string, Blob>()
/**
 * Keys are `editor/name` for files of the editor and `dir/hash` for those that belong to a
 * message.
 */
const stored = new Map<string, Blob>()

const files: Partial<FilesApi> = {
  writeEditorFileChunk: async (name, blob) => (stored.set(`editor/${name}`, blob), ''),
  getEditorFile: async name => stored.get(`editor/${name}`) ?? null,
  getEditorFileUrl: async name => `file:${name}`,
  // Only paths with `editor/` count: 'editor/a.zip' gives 'a.zip', while 'day/hash' has no second
  // part and is dropped by flatMap.
  getEditorFileNames: async () => [...stored.keys()].flatMap(path => path.split('editor/')[1] ?? []),
  deleteEditorFile: async name => void stored.delete(`editor/${name}`),
  copyEditorFileToUserFiles: async (name, dir, hash) => (
    stored.set(`${dir}/${hash}`, stored.get(`editor/${name}`)!), ''
  ),
  isFileExist: async (dir, hash) => stored.has(`${dir}/${hash}`),
}

/**
 * Looks for the inbox's name anywhere in the path and ignores which folder is being watched, so
 * two users with the same folder see the same files.
 */
const list = async (inbox: string) =>
  [...exchange.keys()]
    .filter(path => path.includes(`/${inbox}/`))
    .map(path => ({ path, name: path.split('/').at(-1)!, isDir: false }))
/**
 * The watcher calls in their order, such as 'auto /exchange' and 'no auto /exchange'; one test
 * compares the whole sequence.
 */
const watched: string[] = []
const shell: Partial<DesktopApi> = {
  startDicomBridgeInboxAutoWatcher: async path => (
    watched.push(`auto ${path}`), { pathExist: true, hasPermission: true }
  ),
  startDicomBridgeInboxManualWatcher: async path => (
    watched.push(`manual ${path}`), { pathExist: true, hasPermission: true }
  ),
  stopDicomBridgeInboxAutoWatcher: async path => void watched.push(`no auto ${path}`),
  stopDicomBridgeInboxManualWatcher: async path => void watched.push(`no manual ${path}`),
  getDicomBridgeInboxAutoDirContent: () => list('InboxAuto'),
  getDicomBridgeInboxManualDirContent: () => list('InboxManual'),
  deleteFileByAbsolutePath: async path => void exchange.delete(path),
}

// Has to come before the next hook, which already needs `device` and `root`.
startBeforeEach('shell', (...started) => ([device, root] = started))
beforeEach(async () => {
  exchange.clear()
  stored.clear()
  watched.length = 0
  for (const name of ['DOMParser', 'NodeFilter']) vi.stubGlobal(name, Reflect.get(window, name))
  for (const [name, work] of Object.entries(files)) {
    // `name` is a plain string here, so the cast to one known method is there for the types alone;
    // at run time the method called `name` is replaced.
    vi.spyOn(FilesApiCommon.prototype, name as 'writeFile').mockImplementation(work as FilesApi['writeFile'])
  }
  // Undoes the URL encoding to get back to the key in `exchange`. A name such as '100%_scan' that
  // was not encoded would make decodeURIComponent throw, so the bridge has to encode its paths.
  vi.spyOn(MediaService, 'getBlobFromUrl').mockImplementation(
    async url => exchange.get(decodeURIComponent(url.replace('file://', ''))) ?? null,
  )
  vi.spyOn(MediaService, 'getMimeTypeFromBlob').mockResolvedValue('text/plain')
  // The hash follows from the content: the same text counts as the same file, and 'the next
  // patient' under an old name as a new one.
  vi.spyOn(MediaService, 'getContentHash').mockImplementation(async blob => `hash of ${await blob.text()}`)
  vi.spyOn(MediaService, 'getThumbnail').mockResolvedValue(null)
  vi.spyOn(console, 'error').mockReturnValue()
  session = await device.signIn(root, 'anna')
  const { db, userId } = session
  // Signing in may leave messages in the user's own chat; they go, so that readSent returns what
  // the test itself caused.
  for (const { id } of await db.Message.read.page(userId, userId, 99, 0)) await db.Message.delete([id])
  await db.BridgeSending.createDelete([], (await db.BridgeSending.read.all()).keys())
  // Must precede `new BridgeWork`, which takes `desktopApi` once in its constructor. Tests that
  // change a method later do so on this same object, so the running bridge notices.
  Object.assign(root, { desktopApi: { ...root.desktopApi, ...shell } })
  const settings = session.userSettingsStore
  settings.setDicomBridgeStoragePath('/exchange')
  settings.setDicomBridgeInboxAutoImport(true)
  settings.setDicomBridgeInboxManualSelfImport(false)
  settings.setDicomBridgeInboxManualForwardEnabled(false)
  // Faults go to the user as notes to oneself unless a test takes this receiver away; then they
  // appear on the screen.
  settings.setNotificationsReceiverUserId(session.userId)
  // Comes after the settings, because the constructor starts watching and reading the inboxes at
  // once. The pause of 0 keeps the tests from waiting between two looks at a file.
  bridge = new BridgeWork(session, 0)
})
// Reads the variable when the test is over, so it ends the bridge a test has put in place of the
// first one.
afterEach(() => bridge.destroy())

const idOf = (user: string) => device.server.idOf(user)

/** Another program has put a file into an inbox. */
function drop(fileName: string, text = fileName, type: 'InboxAuto' | 'InboxManual' = 'InboxAuto') {
  const path = `/exchange/${type}/${fileName}`
  exchange.set(path, new Blob([text]))
  bridge.addToMessageQueue(fileName, { type, fileName, path })
}
/** Looks for what failed before, so many minutes later. */
function passMinutes(minutes: number) {
  // Without fake timers this shifts Date alone: timers go on in real time, and useRealTimers later
  // brings the true date back. The argument counts retry intervals.
  vi.setSystemTime(Date.now() + minutes * QUEUE_RETRY_INTERVAL_MS)
  bridge._messageQueueStore.retryFailedQueueItems()
}

/**
 * An empty queue does not mean success: what failed has left oQueue too, and waits in `metadata`
 * for its next attempt. Tests therefore check the messages and the folder afterwards.
 */
const settle = () =>
  vi.waitUntil(() => !bridge._messageQueueStore.oQueue.length && !session.communicationStore.oIsCreatingMessage, 10_000)

/** What was sent to each, and the texts of notes to oneself, oldest first. */
async function readSent() {
  // The page comes newest first, hence the reverse below.
  const { db, userId } = session
  const messages = await db.Message.read.page(userId, userId, 50, 0)
  const rows = messages.reverse().filter(({ id }) => !id.startsWith('SI-'))
  return Promise.all(
    rows.map(async ({ id, eHtml = '' }) => {
      const receivers = await db.MessageReceiver.read.byMessageId(id)
      const names = (await db.File.read.byMessageId(id)).map(({ name }) => name)
      // Closing paragraph tags become spaces, or the lines of a notice would run together:
      // '<p>a</p><p>b</p>' gives 'a b'. Entities stay as they are, which lets a test see whether a
      // name was escaped.
      const text = eHtml.replace(/<\/p>/g, ' ').replace(/<[^>]*>/g, '')
      // A message with files is shown by their names and its text is ignored. A note to oneself
      // has no receiver rows, so its first entry is falsy; the tests filter by that.
      return [receivers.map(({ contactId }) => contactId).join(), names.join() || text.replace(/\s+/g, ' ').trim()]
    }),
  )
}

it('a file goes to those whom its name gives, and leaves the inbox; what is being written stays', async () => {
  // A half-written message to somebody else is open in the editor, and sending in the background
  // must change neither its text nor its receivers.
  const { editorStore, selectionStore, contactsStore } = session
  await selectionStore.activateContactMode(await contactsStore.getShortContact(idOf('clara')))
  editorStore.restore('<p>Dear Clara</p>', new Map())
  // The name holds characters with a meaning in URLs, and one id twice; that person is to appear
  // once among the receivers.
  const name = `100%_scan?_QLID#${idOf('ben')}QLID#${idOf('clara')}QLID#${idOf('ben')}.zip`
  drop(name)
  await settle()
  expect(await readSent()).toEqual([[`${idOf('ben')},${idOf('clara')}`, name]])
  expect([...exchange.keys()]).toEqual([])
  expect([editorStore.oContent, [...selectionStore.oParticipants.keys()]]).toEqual([
    '<p>Dear Clara</p>',
    [idOf('clara')],
  ])
})

it.each([
  ['scan_', '002'],
  ['scan.zip', '003'],
  ['scan_QLID#1234.zip', '004'],
])('%s stays where it is, and one notice says why', async (name, code) => {
  drop(name)
  await settle()
  // The file still lies in the inbox, so this look finds it again, and no second notice may
  // follow.
  await bridge.checkInboxes()
  await settle()
  const sent = await readSent()
  const reason = translateText(`flash.errors.dicom_bridge_${code}`)
  expect(sent[0]).toEqual(['', `DICOM bridge error File name: ${name} Error: DICOM_BRIDGE_${code} ${reason}`])
  expect(sent.filter(([, text]) => text.includes(code))).toHaveLength(1)
  expect([...exchange.keys()]).toEqual([`/exchange/InboxAuto/${name}`])
})

it('an empty file stays too, and interrupts nobody', async () => {
  const errors = vi.spyOn(BaseStore, 'emitError')
  drop(`scan_QLID#${idOf('ben')}.zip`, '')
  await settle()
  expect([(await readSent()).map(([, text]) => text.includes('007')), exchange.size]).toEqual([[true], 1])
  // A receiver of notices is set, so the fault goes out as a message and nothing pops up on the
  // screen.
  expect(errors).not.toHaveBeenCalled()
})

it.each([
  ['beside somebody else', ['ben'], ['005']],
  ['alone', [], ['005', '006']],
])('an id that nobody has, %s, is told of', async (_, others, codes) => {
  // The check digit makes the id well formed, so it gets past the test of its form and fails when
  // the person is looked up.
  const ids = [appendCheckDigit('100000000000099'), ...others.map(idOf)]
  const name = `scan_${ids.map(id => `QLID#${id}`).join('')}.zip`
  drop(name)
  await settle()
  const sent = await readSent()
  // The order in which the notices are stored does not matter here, so the codes are sorted. Rows
  // without a code, such as the sent file, drop out.
  expect(sent.flatMap(([, text]) => /DICOM_BRIDGE_(\d+)/.exec(text)?.[1] ?? []).sort()).toEqual(codes)
  expect(sent.filter(([receiver]) => receiver)).toEqual(others.map(user => [idOf(user), name]))
  // One receiver who exists is enough for the file to be sent and removed; with none it stays, and
  // 006 is told besides 005.
  expect(exchange.size).toBe(others.length ? 0 : 1)
})

it('what is still being written, or lacks its end, waits until it is whole', async () => {
  const name = `scan_QLID#${idOf('ben')}.zip`
  // Each look at the size takes the next number. 5 followed by 9 is a file that is still growing;
  // from then on the size rests at 9, so the next attempt has to be stopped by the content
  // instead.
  const sizes = [5, 9, 9, 9]
  vi.spyOn(MediaService, 'getFileSizeFromUrl').mockImplementation(async () => sizes.shift() ?? 9)
  drop(name)
  await settle()
  expect(await readSent()).toEqual([])
  // Starts like a ZIP archive but has no closing directory, as when copying broke off. The steady
  // size alone must not let it through.
  exchange.set(`/exchange/InboxAuto/${name}`, new Blob(['PK\x03\x04 half an archive']))
  passMinutes(1)
  await settle()
  expect((await readSent()).filter(([receiver]) => receiver)).toEqual([])
  exchange.set(`/exchange/InboxAuto/${name}`, new Blob(['whole']))
  passMinutes(2)
  vi.useRealTimers()
  await settle()
  expect([(await readSent()).filter(([receiver]) => receiver), exchange.size]).toEqual([[[idOf('ben'), name]], 0])
})

it('a file whose message can’t be stored is kept; the next attempt sends it once', async () => {
  // Fails a single time; after that the spy calls the real method, so the retry can store the
  // message.
  vi.spyOn(session.db.Message, 'holdContents').mockRejectedValueOnce(new Error('The disk is full'))
  const name = `scan_QLID#${idOf('ben')}.zip`
  drop(name)
  await settle()
  expect([...exchange.keys()]).toHaveLength(1)
  expect((await readSent()).filter(([receiver]) => receiver)).toEqual([])
  passMinutes(1)
  vi.useRealTimers()
  await settle()
  expect((await readSent()).filter(([receiver]) => receiver)).toEqual([[idOf('ben'), name]])
  expect([...exchange.keys()]).toEqual([])
})

it('ended before the file was deleted, the app does not send it again; a new one of the name it does', async () => {
  const name = `scan_QLID#${idOf('ben')}.zip`
  const path = `/exchange/InboxAuto/${name}`
  // The promise never settles, which leaves the bridge between sending and deleting, as if the app
  // had ended just there.
  const remove = vi.spyOn(root.desktopApi!, 'deleteFileByAbsolutePath').mockReturnValue(new Promise(() => {}))
  drop(name)
  // Once deletion has been asked for, the message is already stored; destroying the bridge earlier
  // would test something else.
  await vi.waitUntil(() => remove.mock.calls.length)
  bridge.destroy()
  remove.mockRestore()
  bridge = new BridgeWork(session, 0)
  // Nothing is dropped again: the new bridge reads the inbox at its start, recognises the file as
  // sent and merely deletes it.
  await vi.waitUntil(() => !exchange.size)
  await settle()
  expect(await readSent()).toEqual([[idOf('ben'), name]])
  // Same path, other content. A memory of sent files that went by the path alone would swallow
  // this one.
  drop(name, 'the next patient')
  await settle()
  expect([await readSent(), exchange.has(path)]).toEqual([Array(2).fill([idOf('ben'), name]), false])
})

it('an image that takes the name of one being sent is sent as well', async () => {
  const name = `scan_QLID#${idOf('ben')}.zip`
  const { communicationStore } = session
  const send = communicationStore.sendUnattended
  vi.spyOn(communicationStore, 'sendUnattended').mockImplementationOnce(async qmail => {
    // Swaps the content after the bridge has read the file but before it deletes it. Deleting by
    // path without another look would lose the new image.
    exchange.set(`/exchange/InboxAuto/${name}`, new Blob(['the next patient']))
    return send(qmail)
  })
  drop(name)
  await settle()
  // One message has gone out, and the file still there is the newer one; the retry below sends it.
  expect([await readSent(), exchange.size]).toEqual([[[idOf('ben'), name]], 1])
  passMinutes(1)
  vi.useRealTimers()
  await settle()
  expect([await readSent(), exchange.size]).toEqual([Array(2).fill([idOf('ben'), name]), 0])
})

it('what is kept and forwarded is kept once, however often forwarding fails', async () => {
  const { userSettingsStore: settings, contactsStore } = session
  settings.setDicomBridgeInboxManualSelfImport(true)
  settings.setDicomBridgeInboxManualForwardUserIds([idOf('ben'), '', '', '', ''])
  settings.setDicomBridgeInboxManualForwardEnabled(true)
  // Taken before the spy is set, so that the loop can put the real lookup back.
  const { getShortContact } = contactsStore
  const find = vi.spyOn(contactsStore, 'getShortContact').mockRejectedValue(new Error('no connection'))
  drop('scan.dcm', 'scan', 'InboxManual')
  await settle()
  // The first attempt and the retries of rounds 1 and 2 meet the failing lookup; before round 3 it
  // works again. Keeping a copy comes first and succeeds, so a retry that began from the start
  // would leave several copies.
  for (let minute = 1; minute < 4; minute++) {
    if (minute === 3) find.mockImplementation(getShortContact)
    passMinutes(5)
    await settle()
  }
  vi.useRealTimers()
  // Leaves out the notices about the failures, which are messages to oneself as well.
  const sent = (await readSent()).filter(([, text]) => text === 'scan.dcm')
  expect([sent, exchange.size]).toEqual([
    [
      ['', 'scan.dcm'],
      [idOf('ben'), 'scan.dcm'],
    ],
    0,
  ])
})

it('only the user in front sends, and only what lies in the own folder', async () => {
  await vi.waitUntil(() => watched.length)
  const name = `scan_QLID#${idOf('clara')}.zip`
  // '/elsewhere' is not below '/exchange', so the message is refused before it gets into the
  // queue.
  bridge.addToMessageQueue(name, { type: 'InboxAuto', fileName: name, path: `/elsewhere/InboxAuto/${name}` })
  expect(bridge._messageQueueStore.metadata.size).toBe(0)
  // Signing in brings ben to the front, so the first user's inbox folders become null and her
  // watcher has to stop.
  const ben = await device.signIn(root, 'ben')
  ben.userSettingsStore.setDicomBridgeStoragePath('/exchange')
  ben.userSettingsStore.setDicomBridgeInboxAutoImport(true)
  const others = new BridgeWork(ben)
  // The order counts: both users have the same folder, and the first one's stop must come before
  // the second one's start.
  await vi.waitFor(() => expect(watched).toEqual(['auto /exchange', 'no auto /exchange', 'auto /exchange']), 3000)
  drop(name)
  expect(bridge._messageQueueStore.metadata.size).toBe(0)
  others.destroy()
  // The fourth entry is the stop for the destroyed bridge. Waiting for it keeps that call from
  // reaching into the next test.
  await vi.waitUntil(() => watched.length === 4)
})

it('a file that is being sent when another user comes to the front is sent once, by who began', async () => {
  const ben = await device.signIn(root, 'ben')
  ben.userSettingsStore.setDicomBridgeStoragePath('/exchange')
  ben.userSettingsStore.setDicomBridgeInboxAutoImport(true)
  // Signing ben in has put him in front; the first user has to be there again for her bridge to
  // send.
  root.sessionsStore.setActiveSessionId(session.userId)
  const sendAsBen = vi.spyOn(ben.communicationStore, 'sendUnattended')
  const name = `scan_QLID#${idOf('clara')}.zip`
  // Set when sending begins. Calling it lets the held message go on, so the change of user falls
  // in the middle of sending.
  let goOn!: () => void
  const { communicationStore } = session
  const send = communicationStore.sendUnattended
  const begun = vi.spyOn(communicationStore, 'sendUnattended').mockImplementationOnce(async qmail => {
    await new Promise<void>(resolve => (goOn = resolve))
    return send(qmail)
  })
  drop(name)
  await vi.waitUntil(() => begun.mock.calls.length)
  root.sessionsStore.setActiveSessionId(ben.userId)
  const others = new BridgeWork(ben, 0)
  await others.checkInboxes()
  // The file is in the first user's hands, so the other bridge waits for it to be released and
  // does not queue it.
  expect(others._messageQueueStore.metadata.size).toBe(0)
  goOn()
  await vi.waitUntil(() => !exchange.size)
  // Looks once more after the file has gone, to show that the wait left nothing behind for ben to
  // send.
  await others.checkInboxes()
  await vi.waitUntil(() => !others._messageQueueStore.oQueue.length)
  others.destroy()
  expect([begun.mock.calls.length, sendAsBen.mock.calls.length]).toEqual([1, 0])
})

it('a file that was sent but could not be deleted is not sent again by the next user', async () => {
  const ben = await device.signIn(root, 'ben')
  ben.userSettingsStore.setDicomBridgeStoragePath('/exchange')
  ben.userSettingsStore.setDicomBridgeInboxAutoImport(true)
  root.sessionsStore.setActiveSessionId(session.userId)
  const sendAsBen = vi.spyOn(ben.communicationStore, 'sendUnattended')
  // Answers with an error and leaves the file in the folder, as when another program holds it
  // open.
  const remove = vi.spyOn(root.desktopApi!, 'deleteFileByAbsolutePath').mockResolvedValue('EBUSY')
  const name = `scan_QLID#${idOf('clara')}.zip`
  drop(name)
  await settle()
  expect([(await readSent())[0], remove.mock.calls.length]).toEqual([[idOf('clara'), name], 1])
  root.sessionsStore.setActiveSessionId(ben.userId)
  const others = new BridgeWork(ben, 0)
  // Returns the calls so far, not those of this look: 0 after the old file, 1 after the new one.
  const sendNext = async () => {
    await others.checkInboxes()
    await vi.waitUntil(() => !others._messageQueueStore.oQueue.length)
    return sendAsBen.mock.calls.length
  }
  expect(await sendNext()).toBe(0)
  // New content under the same path is a new image, so now the second user does send.
  exchange.set(`/exchange/InboxAuto/${name}`, new Blob(['the next patient']))
  expect(await sendNext()).toBe(1)
  others.destroy()
})

it('a file that somebody has taken away is no fault', async () => {
  drop(`scan_QLID#${idOf('ben')}.zip`)
  // Empties the folder after the file was queued but before it is read. The item then counts as
  // done: no notice, and nothing left to retry.
  exchange.clear()
  await settle()
  expect([await readSent(), bridge._messageQueueStore.metadata.size]).toEqual([[], 0])
})

it('without a receiver of notices the screen tells once what was not sent', async () => {
  session.userSettingsStore.setNotificationsReceiverUserId('')
  const errors = vi.spyOn(BaseStore, 'emitError').mockClear().mockReturnValue()
  drop('scan.zip')
  await settle()
  await bridge.checkInboxes()
  await settle()
  const reason = translateText('flash.errors.dicom_bridge_003')
  // Other parts of the app may report errors through the same method, so only those of the bridge
  // are kept.
  const told = errors.mock.calls.flatMap(([{ message, options }]) =>
    message.includes('dicom_bridge') ? [options] : [],
  )
  expect(told).toEqual([{ name: 'scan.zip', reason }])
})

it('many files with the same fault make one notice on the screen', async () => {
  session.userSettingsStore.setNotificationsReceiverUserId('')
  // An earlier spy would swallow the errors; here they have to reach the real NotificationsStore.
  vi.spyOn(BaseStore, 'emitError').mockRestore()
  const notices = new NotificationsStore()
  for (const name of ['a.dcm', 'b.dcm', 'c.dcm']) drop(name)
  await settle()
  const shown = [...notices.errors.values()].flat().map(({ options }) => options?.name)
  notices.destroy()
  // The notices share an id made of the user and the fault, so each replaces the one before:
  // 'a.dcm', then 'b.dcm (+1)', then 'c.dcm (+2)'.
  expect(shown).toEqual(['c.dcm (+2)'])
})

it('what was not passed on for somebody is told when they are in front', async () => {
  session.userSettingsStore.setNotificationsReceiverUserId('')
  const ben = await device.signIn(root, 'ben')
  const errors = vi.spyOn(BaseStore, 'emitError').mockClear().mockReturnValue()
  const listNames = () => errors.mock.calls.flatMap(([{ options }]) => options?.name ?? [])
  // Goes straight into the queue, past the lookup in addOutboxFileToQueue. No such message exists,
  // so passing it on fails.
  bridge._outboxFilesQueueStore.addToQueue('m/h', { messageId: 'm', hash: 'h', name: 'Weber_Hanna.dcm' })
  await vi.waitUntil(() => !bridge._outboxFilesQueueStore.oQueue.length)
  expect([root.sessionsStore.cActiveSession === ben, listNames()]).toEqual([true, []])
  root.sessionsStore.setActiveSessionId(session.userId)
  // Needs no waiting: MobX runs the pending `when` as soon as the active session changes.
  expect(listNames()).toEqual(['Weber_Hanna.dcm'])
})

it('images for the outbox are tried until they are through, and told of once', async () => {
  session.userSettingsStore.setNotificationsReceiverUserId('')
  const errors = vi.spyOn(BaseStore, 'emitError').mockClear().mockReturnValue()
  const queue = bridge._outboxFilesQueueStore
  queue.addToQueue('m/h', { messageId: 'm', hash: 'h', name: 'ct.dcm' })
  // Twelve failures in a row, each awaited by its count, show that this queue does not give an
  // image up.
  for (let attempt = 1; attempt < 13; attempt++) {
    await vi.waitUntil(() => queue.metadata.get('m/h')?.failedAttemptsCount === attempt)
    // This look also clears the memory of told faults for names that are gone. The image is in no
    // inbox, so it is remembered only because names waiting for the outbox count too; otherwise it
    // would be told of again and again.
    await bridge.checkInboxes()
    vi.setSystemTime(Date.now() + 10 * QUEUE_RETRY_INTERVAL_MS)
    queue.retryFailedQueueItems()
  }
  vi.useRealTimers()
  expect(errors.mock.calls.flatMap(([{ options }]) => options?.name ?? [])).toEqual(['ct.dcm'])
})

it('images for the outbox wait until the folder is there again, also over a start; without exports nothing waits', async () => {
  const { db, userSettingsStore: settings } = session
  const message = {
    type: MessageType.Editor,
    senderId: idOf('ben'),
    createdAt: 1,
    savedAt: 1,
    draft: false,
    read: true,
  }
  const file = {
    name: 'ct.dcm',
    size: 1,
    type: 'application/dicom',
    thumb: 0,
    attachmentType: AttachmentType.MedicalImage,
  }
  const dicomMetadata = {
    studyId: '1',
    seriesId: '1',
    seriesLength: 1,
    modality: 'CT',
    sopClassId: '1',
  } as DicomMetadata
  // Id, message id and hash are the same word, so the queue key, made of message and hash, reads
  // 'kept/kept'.
  const files = ['kept', 'deleted'].map(id => ({ ...file, id, messageId: id, hash: id, dir: 'day', dicomMetadata }))
  for (const file of files) await db.Message.create([], { ...message, id: file.id }, [], [file])
  const copied: string[] = []
  const copy = vi.fn<(path: string) => Promise<string>>()
  Object.assign(root.desktopApi!, { dicomBridgeCopyFileToOutboxAuto: copy })
  // The path is simply the hash, which makes `copied` list the hashes that went out.
  vi.spyOn(FilesApiCommon.prototype, 'getFilePath').mockImplementation(async (_, hash) => hash)
  const countWaiting = async () => (await db.BridgeSending.read.all()).size
  // A new bridge on the same session starts with empty queues in memory; what it still knows comes
  // from the database.
  const restart = () => {
    bridge.destroy()
    bridge = new BridgeWork(session, 0)
  }
  // Has to be on before files are added, as addOutboxFileToQueue ignores them while the export is
  // inactive.
  settings.setDicomBridgeAutoExport(true)
  copy.mockResolvedValue('ENOENT')
  for (const { hash, messageId } of files) await bridge.addOutboxFileToQueue(hash, messageId)
  // An image whose message was deleted while it waited must not be taken up after the restart.
  await db.Message.delete(['deleted'])
  restart()
  await expect.poll(() => [...bridge._outboxFilesQueueStore.metadata.keys()]).toEqual(['kept/kept'])
  copy.mockImplementation(async path => (copied.push(path), ''))
  restart()
  // The row in the database goes once the copy has succeeded, so a later start does not copy the
  // image again.
  await expect.poll(countWaiting).toBe(0)
  expect(copied).toEqual(['kept'])

  // Noting the image fails once; it has to reach the queue and the folder nevertheless, hence a
  // second 'kept'.
  const note = vi.spyOn(db.BridgeSending, 'createDelete').mockRejectedValueOnce(new Error('disk full'))
  await bridge.addOutboxFileToQueue('kept', 'kept')
  await expect.poll(() => copied).toEqual(['kept', 'kept'])
  note.mockRestore()

  copy.mockResolvedValue('ENOENT')
  await bridge.addOutboxFileToQueue('kept', 'kept')
  settings.setDicomBridgeStoragePath(null)
  // Without a folder the queue in memory is emptied, but the row has to stay. Reading three times
  // gives a deletion that was wrongly begun the time to show.
  for (let i = 0; i < 3; i++) expect(await countWaiting()).toBe(1)
  // A new folder makes the export active again, and the kept row is read back into the queue.
  settings.setDicomBridgeStoragePath('/elsewhere')
  await expect.poll(() => bridge._outboxFilesQueueStore.metadata.size).toBe(1)
  // Switching the export off, unlike losing the folder, means nobody wants the images any more, so
  // the rows go.
  settings.setDicomBridgeAutoExport(false)
  await expect.poll(countWaiting).toBe(0)
})

it('the own id among others drops nobody, wherever it stands', async () => {
  const name = `scan_QLID#${session.userId}QLID#${idOf('ben')}.zip`
  drop(name)
  await settle()
  // One row in all: the file goes to ben, with no copy for oneself and no notice of a fault.
  expect([await readSent(), exchange.size]).toEqual([[[idOf('ben'), name]], 0])
})

it('received images are told of to whom the user has chosen, names as text', async () => {
  session.userSettingsStore.setDicomBridgeMessageNotificationsUserId(idOf('clara'))
  // An empty object will do, since the bridge merely asks whether there is metadata at all.
  const dicomMetadata = {} as never
  const [image, letter] = [{ name: '<b>scan</b>.dcm', dicomMetadata }, { name: 'letter.pdf' }]
  // Of these three calls the first has no image and the second comes from the user, so both are
  // ignored. The third has an image, and its notice names the letter beside it too.
  bridge.addReceiveNotificationToQueue({ senderId: idOf('ben'), files: [letter] })
  bridge.addReceiveNotificationToQueue({ senderId: session.userId, files: [image] })
  bridge.addReceiveNotificationToQueue({ senderId: idOf('ben'), files: [image, letter] })
  await settle()
  // The escaped brackets prove that the name went in as text: real tags would have been stripped
  // by readSent, leaving 'scan.dcm'.
  expect(await readSent()).toEqual([
    [idOf('clara'), 'New DICOM files received Sender: Adler, Ben File names: &lt;b&gt;scan&lt;/b&gt;.dcm letter.pdf'],
  ])
})

it('however much somebody sends, one notice in some minutes tells of it, with a few names', async () => {
  session.userSettingsStore.setDicomBridgeMessageNotificationsUserId(session.userId)
  const receive = (user: string, ...names: string[]) =>
    bridge.addReceiveNotificationToQueue({
      senderId: idOf(user),
      files: names.map(name => ({ name, dicomMetadata: {} as DicomMetadata })),
    })
  const readNotices = async () => {
    await settle()
    return (await readSent()).map(([, text]) => text.split('File names: ')[1])
  }
  // Must come before the first call of `receive`, which starts the timer of the interval. Only the
  // timeouts are faked, and they still move with real time, so settle can finish.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  receive('ben', 'first')
  receive('clara', 'x'.repeat(500))
  // Ben's first notice is out, so these 12 images are gathered. Clara's went out at once, because
  // each sender has an interval of their own.
  for (let i = 1; i <= 6; i++) receive('ben', `${i} a`, `${i} b`)
  expect(await readNotices()).toEqual(['first', 'x'.repeat(100)])
  // Both timers fire: ben's has 12 images to tell of, clara's has none and sends nothing.
  vi.advanceTimersByTime(NOTICE_INTERVAL_MS)
  const names = [1, 2, 3, 4, 5].flatMap(i => [`${i} a`, `${i} b`])
  // Rounds 1 to 5 fill the ten names, and round 6 is left as 12 - 10 = '2 more'. The slice skips
  // the two notices checked above.
  expect((await readNotices()).slice(2)).toEqual([[...names, '2 more'].join(' ')])
  vi.useRealTimers()
})
