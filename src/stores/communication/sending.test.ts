/*
 * Takes messages from the composer through the outbox, the database, the mail and back, with a
 * test back end and a disk held in memory. Before each test the disk is emptied, the file calls
 * are replaced and a user signs in. Most tests then open a chat, write, send, wait until
 * everything has settled and read what was stored. Sending resolves once a message is queued, not
 * once it is stored, so whoever looks at the database has to wait first. A restart puts a new root
 * and session in place, while disk and database stay as the last run left them.
 */
import { runInAction } from 'mobx'
import { beforeEach, expect, it, vi } from 'vitest'
import { describeDevice } from '../../../server/test-client'
import { RestApi } from 'src/api/rest-api'
import { AttachmentType, THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { JobType } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { BaseSQL } from 'src/storage/base-sql'
import { DatabaseService } from 'src/storage/database-service'
import { AppFiles, type FilesApi } from 'src/storage/files-api'
import { FilesApiCommon } from 'src/storage/files-api-common'
import { MediaService } from 'src/storage/media-service'
import type { DicomMetadata } from 'src/storage/records'
import type { SQLStatement } from 'src/storage/sql-connection'
import { parseHtml } from '../editor/draft-html'
import type { FileInput } from '../editor/file-input'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { startBeforeEach, type TestDevice } from '../test-device'
import { UNKNOWN_TIME } from '../transfer/peer-messages'
import { QmailStage } from './outbox'
import { SELF_MESSAGE_PREFIX } from './qmail-rows'
import { deleteStrayFiles } from './stray-files'
import { getTodayFilesDirName } from './qmail-contents'
import { getTextDigest } from './bound-ids'

// What it takes away, browsers show.
vi.mock('../chat/clean-content', async importOriginal => ({
  ...(await importOriginal<object>()),
  createContentElement: async (html: string) => parseHtml(html),
}))

/**
 * The helpers read these three when they are called, because a restart replaces root and session.
 * A test that has destructured the session before a restart still holds the stores of the run that
 * ended.
 */
let device: TestDevice
let root: RootStore
let session: SessionStore
/** What lies on the disk, by path. It outlives the app. */
const disk = new Map<string, Blob>()

/**
 * Composer files lie under `editor/<name>`, stored ones under `<dir>/<hash>`. The setup below
 * replaces exactly the methods that are listed here.
 */
const files: Partial<FilesApi> = {
  getEditorFile: async name => disk.get(`editor/${name}`) ?? null,
  // The url is new with each call, so a file can't be recognised by a url it had before, for
  // example in the run before a restart.
  getEditorFileUrl: async name => (disk.has(`editor/${name}`) ? `file:${crypto.randomUUID()}/${name}` : undefined),
  // A path outside the composer's folder has no second part after the split; its empty array
  // vanishes in flatMap.
  getEditorFileNames: async () => [...disk.keys()].flatMap(path => path.split('editor/')[1] ?? []),
  deleteEditorFile: async name => void disk.delete(`editor/${name}`),
  // Copies and doesn't move: the composer's file stays until it is deleted on its own, which some
  // tests wait for.
  copyEditorFileToUserFiles: async (name, dir, hash) => (disk.set(`${dir}/${hash}`, disk.get(`editor/${name}`)!), ''),
  writeFile: async (dir, hash, blob) => (disk.set(`${dir}/${hash}`, blob), ''),
  getFileUrl: async (dir, hash) => (disk.has(`${dir}/${hash}`) ? `file:${dir}/${hash}` : undefined),
  isFileExist: async (dir, hash) => disk.has(`${dir}/${hash}`),
  deleteFile: async (dir, ...hashes) => {
    // The thumbnail lies beside its file under the same hash plus suffix and goes with it, so a
    // test can expect an empty disk after the last message is deleted.
    for (const hash of hashes) for (const name of [hash, hash + THUMB_SUFFIX]) disk.delete(`${dir}/${name}`)
  },
}

// Has to stand above the next hook, which already needs the device and the root.
startBeforeEach('shell', (...started) => ([device, root] = started))
beforeEach(async () => {
  disk.clear()
  for (const name of ['DOMParser', 'Node', 'NodeFilter']) vi.stubGlobal(name, Reflect.get(window, name))
  for (const [name, work] of Object.entries(files)) {
    // Replaced on the prototype, so that instances made by a restart use the same disk. The cast
    // picks one method name for the type checker only; the real name comes from the loop.
    vi.spyOn(FilesApiCommon.prototype, name as 'writeFile').mockImplementation(work as FilesApi['writeFile'])
  }
  vi.spyOn(MediaService, 'getBase64FromBlob').mockResolvedValue('data:image/png;base64,')
  await DatabaseService.deletePrivateDb(device.server.idOf('anna')) // what was not sent would come back
  session = await device.signIn(root, 'anna')
})

async function openChat(user: string) {
  const { contactsStore, selectionStore } = session
  await selectionStore.activateContactMode(await contactsStore.getShortContact(device.server.idOf(user)))
}

const SERIES: DicomMetadata = {
  ...{ studyId: '1', seriesId: '2', seriesLength: 1, modality: 'CT', sopClassId: '3' },
  sopClassType: SopClassType.Default,
}

/** Puts a text and a file with a thumbnail into the composer; `series` makes it a series of images with this key. */
function write(text: string, hash?: string, series?: string) {
  const id = crypto.randomUUID()
  const blob = new Blob(['content'])
  const thumb = { blob: new Blob(['small']), url: `file:${id}${THUMB_SUFFIX}` }
  disk.set(`editor/${id}`, blob).set(`editor/${id}${THUMB_SUFFIX}`, thumb.blob)
  // Without a given hash each file gets its own. A test passes the hash of an earlier file to make
  // two messages share one.
  const file: FileInput = { id, name: 'scan.png', size: 7, mimeType: 'image/png', hash: hash ?? `hash of ${id}`, thumb }
  if (series) file.dicomMetadata = SERIES
  const url = series ?? `file:${id}`
  const tile = document.createElement('span')
  // The tile and the map entry below have to carry the same url, since the map finds the file of a
  // tile by it. With a series, its key takes the place of the url in both.
  Object.assign(tile.dataset, { url, fileId: id, hasThumbnail: 'true', ...(series && { dicom: 'true' }) })
  session.editorStore.restore(`<p>${text} ${tile.outerHTML}</p>`, new Map([[url, file]]))
  return file
}

/**
 * Resolves to true when the message was taken over and to false when it was refused, for instance
 * because a question has to be answered first.
 */
const send = () => session.communicationStore.queueOutgoingQmailCreation()
/** Until everything is sent or given back. */
const settle = () =>
  vi.waitUntil(() => {
    const { oIsInitialized, oIsCreatingMessage, cUnsentQmails, returned } = session.communicationStore
    // Returned messages still count as unsent, so the two numbers meet when nothing else is left:
    // one returned and one still being mailed give 2 against 1, and the wait goes on. Right after
    // a start both could be 0 before the messages of the last run are known, hence the check of
    // the initialization.
    return oIsInitialized && !oIsCreatingMessage && cUnsentQmails.length === returned.cStored.length
  }, 10_000)
/** To Ben; Clara's chat is open by the time it turns out that the message can't be stored. */
async function sendInVain(text: string) {
  let goOn = () => {}
  const gate = new Promise<void>(resolve => (goOn = resolve))
  // Only the first copy is held and then comes to nothing. Later copies work as usual, so the
  // message can be sent again in the same test.
  vi.spyOn(FilesApiCommon.prototype, 'copyEditorFileToUserFiles').mockImplementationOnce(async () => {
    await gate
    return '' // nothing arrives
  })
  await openChat('ben')
  write(text)
  await send()
  // Has to happen before the copy is let go. With Ben's chat still open, the composer would take
  // the message back at once instead of leaving it among the returned ones.
  await openChat('clara')
  goOn()
  await settle()
}
const restart = async () => {
  root = await device.start()
  // The start resolves before there is necessarily an active session, so it is waited for.
  session = await vi.waitUntil(() => root.sessionsStore.cActiveSession, 10_000)
}
/**
 * For calls whose answer the current run is not to see; a restart leaves them hanging.
 */
const never = () => new Promise<never>(() => undefined)

/** Texts with their receivers, newest first, and what was stored of each. */
async function readMessages() {
  const { db, userId } = session
  const messages = await db.Message.read.page(userId, userId, 20, 0)
  return Promise.all(
    messages.map(async ({ id, eHtml = '' }) => ({
      id,
      text: eHtml.replace(/<[^>]*>/g, '').trim(),
      receivers: await db.MessageReceiver.read.byMessageId(id),
      files: await db.File.read.byMessageId(id),
    })),
  )
}
/**
 * Reads the current root, so after a restart it gives what the new run has reported.
 */
const reported = () => [...root.notificationsStore.errors.values()].flat().map(({ message }) => message)

it('an answer is stored with the name of the text that it was written under', async () => {
  await openChat('ben')
  write('5 mg?')
  await send()
  await settle()
  const [{ id, files }] = await readMessages()
  const question = (await session.db.Message.read.single(id))!
  session.chatStore.linkMessage(question)
  write('Agreed')
  await send()
  await settle()
  // Question and answer are both stored in the same database, so the question is taken out by its
  // id.
  const answers = (await readMessages()).filter(message => message.id !== id)
  // The digest is computed here from the stored question and its files, and has to equal what the
  // sending code has saved with the answer.
  const linked = { senderId: session.userId, digest: await getTextDigest(question, files) }
  expect(await session.db.Message.read.single(answers[0].id)).toMatchObject({ linkedId: id, linked })
})

it('whoever answers while a file is still checked has seen its preview', async () => {
  vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(new Blob(['small']))
  await openChat('ben')
  write('Please look')
  await send()
  await settle()
  const [{ id, files }] = await readMessages()
  const { communicationStore, db } = session
  // Taken before the file is marked as unchecked. If that mark went into the name of the text, the
  // second name would differ and an answer would seem to belong to another text.
  const seen = await communicationStore.messageIds.nameText(id)
  await db.uncheckedFiles.set(files[0], true)
  expect(await communicationStore.messageIds.nameText(id)).toEqual(seen)
})

it('two presses send one message, to whom it was written for, whatever is clicked next', async () => {
  await openChat('ben')
  const { hash, id } = write('For Ben')
  // Nothing is awaited between the presses, so the second one comes while the first is still at
  // work. The chat and the text change before either result is looked at, which shows that
  // receivers and content are taken at the press.
  const presses = [send(), send()]
  await openChat('clara')
  session.editorStore.restore('<p>For Clara</p>', new Map())
  expect(await Promise.all(presses)).toEqual([true, false])
  await settle()

  const [message, ...others] = await readMessages()
  expect(others).toEqual([])
  expect(message).toMatchObject({ text: 'For Ben', receivers: [{ contactId: device.server.idOf('ben') }] })
  const [{ dir, hash: storedHash }] = message.files
  expect(storedHash).toBe(hash)
  // The composer's copy is removed separately from storing the message, so settling alone doesn't
  // guarantee that it is gone.
  await vi.waitUntil(() => !disk.has(`editor/${id}`))
  // Compares the whole disk: a second copy of the file or a leftover in the composer's folder
  // would fail here.
  expect(new Set(disk.keys())).toEqual(new Set([`${dir}/${hash}`, `${dir}/${hash}${THUMB_SUFFIX}`]))
  expect(session.editorStore.oContent).toBe('<p>For Clara</p>')
  // A job without a message id would show up as false, so this also proves that there is exactly
  // one job.
  expect((await session.db.jobs.Job.read.all()).map(job => 'messageId' in job && job.messageId)).toEqual([message.id])
})

it('whoever sends while a file is still being read is told once that the message has not gone', async () => {
  await openChat('ben')
  write('With a photo')
  const { editorStore } = session
  // Only the getter is replaced. Once it is restored, the same text can be sent without being
  // written again.
  const isLoading = vi.spyOn(editorStore, 'cHasLoadingTasks', 'get').mockReturnValue(true)
  expect([await send(), await send()]).toEqual([false, false])
  expect(reported().filter(message => message === 'flash.warnings.not_sent_yet')).toHaveLength(1)
  isLoading.mockRestore()
  expect(await send()).toBe(true)
  await settle()
  expect(await readMessages()).toHaveLength(1)
})

it('a message keeps its file though an older one with the same file is deleted while it is stored', async () => {
  await openChat('ben')
  const { hash } = write('Older')
  await send()
  await settle()
  const [older] = await readMessages()
  const { Job } = session.db.jobs
  // Taken before the spy is set, so the replacement below can still reach the real method.
  const { createDeleteMultiple } = Job
  // Deletes the older message in the middle of storing the newer one. The replacement works once,
  // so if the deletion itself saves jobs, it reaches the real method and doesn't start over.
  vi.spyOn(Job, 'createDeleteMultiple').mockImplementationOnce(async (...jobs) => {
    await session.communicationStore.deleteMessage(older.id, false)
    return createDeleteMultiple(...jobs)
  })
  // The same hash makes both messages share one file on the disk. Deleting the older one must not
  // take it away from the newer.
  write('Newer', hash)
  await send()
  await settle()
  const [newer, ...others] = await readMessages()
  expect([newer.text, others]).toEqual(['Newer', []])
  const { dir } = newer.files[0]
  await vi.waitUntil(() => ![...disk.keys()].some(path => path.startsWith('editor/')))
  expect([...disk.keys()]).toEqual([`${dir}/${hash}`, `${dir}/${hash}${THUMB_SUFFIX}`])
  await session.communicationStore.deleteMessage(newer.id, false)
  // With the last message that uses the file gone, the file and its thumbnail have to go too;
  // otherwise the protection tested above would keep files forever.
  await vi.waitUntil(() => !disk.size)
})

it('a file that can not be stored stops the message; the composer has it back where nothing gets mixed up', async () => {
  // Stays in force until the working copy is put back further down, so the message fails for as
  // long as the test needs it to.
  const copy = vi.spyOn(FilesApiCommon.prototype, 'copyEditorFileToUserFiles').mockResolvedValue('') // nothing arrives
  await openChat('clara') // who is known from then on: her chat opens before the message fails
  await openChat('ben')
  const { hash } = write('For Ben')
  await send()
  // The message fails while another chat is open. Its addressees differ from those chosen, so the
  // composer has to stay empty.
  await openChat('clara')
  await settle()
  expect(reported()).toContain('flash.errors.file_not_attached')
  expect(await readMessages()).toEqual([])
  expect(await session.db.jobs.Job.read.all()).toEqual([])
  expect(session.editorStore.cIsEmpty).toBe(true)

  await openChat('ben')
  // Choosing the same addressee again makes the message returnable, and the reaction to that fills
  // the composer without any further call.
  await vi.waitUntil(() => !session.editorStore.cIsEmpty)
  copy.mockImplementation(files.copyEditorFileToUserFiles!)
  expect(await send()).toBe(true)
  await settle()
  // The same hash shows that the file came back together with the text.
  expect(await readMessages()).toMatchObject([{ text: 'For Ben', files: [{ hash }] }])
})

it('what the composer has back for one person does not land in the chat that is opened meanwhile', async () => {
  vi.spyOn(FilesApiCommon.prototype, 'copyEditorFileToUserFiles').mockResolvedValue('') // nothing arrives
  const { contactsStore, selectionStore, editorStore } = session
  // Both contacts are looked up beforehand, so the chats can be switched below without the lookup
  // that is held there.
  const [ben, clara] = await Promise.all(
    ['ben', 'clara'].map(user => contactsStore.getShortContact(device.server.idOf(user))),
  )
  await selectionStore.activateContactMode(ben)
  write('For Ben')
  await Promise.all([send(), selectionStore.activateContactMode(clara)])
  await settle()

  const { getShortContact } = contactsStore
  let answer = () => {}
  const gate = new Promise<void>(resolve => (answer = resolve))
  // Holds the lookup that giving the message back begins with. The chat changes during it, so the
  // message is no longer returnable when the answer comes, and the second check in giveBack has to
  // stop it.
  const look = vi.spyOn(contactsStore, 'getShortContact').mockImplementation(async id => {
    await gate
    return getShortContact(id)
  })
  await selectionStore.activateContactMode(ben)
  expect(look).toHaveBeenCalled()
  await selectionStore.activateContactMode(clara)
  answer()
  await Promise.all(look.mock.results.map(({ value }) => value))
  // The lookups have been answered, but the code that waits for them may still have to run. One
  // turn of the timer lets it finish; without it the composer could look empty merely because it
  // is too early.
  await new Promise(resolve => setTimeout(resolve))
  expect(editorStore.cIsEmpty).toBe(true)
  // Being returnable went from this message to nothing and now back again. That change sets off
  // the reaction anew, so the attempt that was dropped doesn't lose the message.
  await selectionStore.activateContactMode(ben)
  await vi.waitUntil(() => !editorStore.cIsEmpty)
})

it.each([
  { status: 200, delivery: { deliverTime: expect.any(Number) } },
  { status: 200, isFull: true, delivery: { deliverTime: expect.any(Number) } },
  { status: 503, delivery: { deliverStatus: 'Failed' } },
  { status: 504, delivery: { deliverStatus: 'Unknown' } },
])('mail receivers have the message only when the back end says $status', async ({ status, isFull, delivery }) => {
  if (isFull) {
    // Spoils only the notice for the back end. The mail has left all the same, so this row expects
    // the same delivery as the plain 200.
    vi.spyOn(session.db.QmailNotice, 'createDelete').mockRejectedValue(new Error('The disk is full'))
  }
  if (status !== 200) await device.answer('v2/qmails/bulk_send', status)
  await openChat('ben')
  session.selectionStore.addEmailParticipant(ListType.Cc, 'doctor@example.org')
  write('For two')
  await send()
  await settle()
  const [{ receivers }] = await readMessages()
  // The mail address comes first. The answer about the mail says nothing of Ben, so his record
  // must not get a delivery time from it.
  expect(receivers).toEqual([
    expect.objectContaining({ email: 'doctor@example.org', ...delivery }),
    expect.not.objectContaining({ deliverTime: expect.anything() }),
  ])
  // After 503 the mail counts as failed, and that is reported. After 504 nobody knows whether it
  // has left, so it must not be called unsent.
  expect(reported().includes('flash.errors.email_not_sent')).toBe(status === 503)
})

it.each([
  ['before its rows', undefined],
  ['after its rows', undefined],
  ['before its rows', 'ROE, "J&J"@02 Jan 1970@F||1||2'],
])('a message survives the end of the app %s, once, with its file or series %s', async (moment, series) => {
  const { db } = session
  await openChat('ben')
  session.selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
  // The series key in the last row has quotes and an ampersand, which are escaped in the tile's
  // HTML. After the restart it still has to match the key under which the file is found.
  const { hash } = write('Keep me', undefined, series)
  const reached = new Promise<void>(resolve => {
    // Tells the test that the point is reached and then holds the run there for good, as if the
    // app had ended at this very call.
    const stop = () => {
      resolve()
      return never()
    }
    // Creating the message is the last moment without its rows. The first read of its receivers
    // comes when they are written, so that case checks that the next run doesn't store them twice.
    if (moment === 'before its rows') vi.spyOn(db.Message, 'create').mockImplementation(stop)
    else vi.spyOn(db.MessageReceiver.read, 'byMessageId').mockImplementation(stop)
  })
  await send()
  await reached
  await restart()
  await settle()
  const messages = await readMessages()
  expect(messages).toMatchObject([{ text: 'Keep me', files: [{ hash }] }])
  // The mail is made up for by the new run, so its receiver has a time; Ben's copy is still a
  // waiting job.
  expect(messages[0].receivers.map(({ deliverTime }) => Boolean(deliverTime))).toEqual([true, false])
  expect(await session.db.jobs.Job.read.all()).toHaveLength(1)
})

it.each([503, 422])('the back end hears of a message though it answers %d before the app ends', async status => {
  // The back end counts on across requests, so the test works with the difference from here.
  const heard = await device.countRequests('v2/events/new_qmail')
  const count = async () => (await device.countRequests('v2/events/new_qmail')) - heard
  const isWaiting = async () => (await session.db.QmailNotice.read.all()).size > 0
  await device.answer('v2/events/new_qmail', status)
  await openChat('ben')
  write('For Ben')
  await send()
  await settle()
  await vi.waitUntil(async () => (await count()) === 1)
  // An answer with an error leaves the notice stored; that is what the next run goes by.
  expect(await isWaiting()).toBe(true)
  // The first restart repeats the notice and the second has to find nothing left. With the failed
  // attempt that makes 1 + 1 = 2 requests; a third would mean that the notice wasn't cleared.
  for (let i = 0; i < 2; i++) {
    await restart()
    await vi.waitUntil(async () => !(await isWaiting()))
    await settle()
  }
  expect(await count()).toBe(2)
})

const countMails = () => device.countRequests('v2/qmails/bulk_send')

/** Sends a message to a mail address and to Ben; answers once the mail is being made, which never ends. */
async function sendWithHeldMail() {
  // The message is stored by then, but its mail isn't finished. Tests can delete the message, send
  // another one or end the app in exactly this state.
  const make = vi.spyOn(session.communicationStore._communicationEmailStore, 'compose').mockImplementation(never)
  await openChat('ben')
  session.selectionStore.addEmailParticipant(ListType.Cc, 'doctor@example.org')
  write('By mail')
  await send()
  await vi.waitUntil(() => make.mock.calls.length)
}

it('a message that was deleted while its mail was on its way is never sent', async () => {
  const mails = await countMails()
  await sendWithHeldMail()
  const [{ id }] = await readMessages()
  await session.communicationStore.deleteMessage(id, false)
  // The outbox entry has to go together with the message. If it stayed, the next start would find
  // it and send the mail of a deleted message.
  expect((await session.db.OutgoingQmail.read.all()).size).toBe(0)
  await restart()
  await settle()
  expect([await readMessages(), await session.db.jobs.Job.read.all(), await countMails()]).toEqual([[], [], mails])
})

it('a mail on its way holds up no other message, and leaves once though the app ends meanwhile', async () => {
  const mails = await countMails()
  await sendWithHeldMail()
  await openChat('clara')
  write('For Clara')
  await send()
  // Settling would not end here, since the first mail hangs. So the test waits for the two stored
  // messages themselves.
  await vi.waitUntil(async () => (await readMessages()).length === 2)
  await restart()
  await settle()
  expect((await readMessages()).map(({ text }) => text).sort()).toEqual(['By mail', 'For Clara'])
  // The mail was still being made when the run ended, so nothing had left. The new run makes it
  // afresh, and it has to arrive once, not twice.
  expect((await countMails()) - mails).toBe(1)
})

it.each([
  ['the app ends', never, restart],
  ['the line breaks', async () => ({ success: false as const, errors: [] }), () => undefined],
])('when %s before the back end answers, nobody claims to know what became of the mail', async (_, answer, end) => {
  // This method belongs to a class that outlives the single test, so calls counted earlier are
  // cleared first and the method is restored at the end.
  const post = vi.spyOn(RestApi, 'sendMessageOnEmail').mockClear().mockImplementation(answer)
  await openChat('ben')
  session.selectionStore.addEmailParticipant(ListType.Cc, 'doctor@example.org')
  write('By mail')
  await send()
  await vi.waitUntil(() => post.mock.calls.length)
  await end()
  await settle()
  // The first request may have arrived although no answer came. Sending again could deliver the
  // mail twice, so it has to stay at one, even after a restart.
  expect(post).toHaveBeenCalledOnce()
  post.mockRestore()
  expect((await readMessages())[0].receivers[0]).toMatchObject({ deliverStatus: 'Unknown' })
  expect(reported()).toContain('flash.errors.email_unanswered')
})

/** What is passed on lacks its file; answers what brings that. */
async function mailWithoutFile() {
  vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(new Blob(['images']))
  const { db, chatStore, selectionStore } = session
  const [id, fileId] = [crypto.randomUUID(), crypto.randomUUID()]
  // The empty folder says that the file is known but not yet on the disk. The function returned
  // below fills it in.
  const file = { id: fileId, messageId: id, hash: fileId, name: 'ct.zip', size: 6, dir: '', type: 'application/zip' }
  const times = { createdAt: 1, savedAt: 1 }
  const finding = { id, type: MessageType.Editor, senderId: device.server.idOf('clara'), draft: false, read: true }
  const eHtml = `<p><span data-file="${fileId}"></span></p>`
  const record = { ...file, attachmentType: AttachmentType.Zip, thumb: ThumbKind.None }
  await db.Message.create([], { ...finding, ...times, eHtml }, [], [record])

  selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
  chatStore.linkMessage((await db.Message.read.single(id))!)
  write('Please look')
  // Watches the mail's search for the file. Waiting for its result makes sure that the mail has
  // looked in vain; a file brought too early would be found at the first look, and the waiting
  // would go untested.
  const look = vi.spyOn(db.uncheckedFiles, 'findDir')
  await send()
  await vi.waitUntil(() => look.mock.results.length) // the message is stored, and its mail begins
  await Promise.all(look.mock.results.map(({ value }) => value))
  look.mockRestore()
  return async () => {
    // The content is put on the disk before the database names its folder, so nobody can find a
    // record that points to a missing file.
    disk.set(`2030-01-01/${fileId}`, new Blob(['images']))
    await db.File.update.dir(record, '2030-01-01')
    return { ...record, dir: '2030-01-01' }
  }
}

/**
 * Calls the handler for arrived files directly, through brackets because it isn't public. The
 * session is read at the call, so it is the current one.
 */
const lookAgain = async () => session.communicationStore.incomingFiles['onArrival']()

it.each([
  ['runs', lookAgain],
  ['is closed', restart],
])('a mail waits for the files of what it passes on, also when they arrive while the app %s', async (_, goOn) => {
  const post = vi.spyOn(RestApi, 'sendMessageOnEmail').mockClear()
  const bringFile = await mailWithoutFile()
  // Brings the file without telling anyone. The mail goes on only through what follows: the call
  // for arrived files or the next start.
  await bringFile()
  await goOn()
  await settle()
  // One mail with both files, the own one first and then the one of the message passed on. A mail
  // that had left too early would lack the second or add another call.
  expect(post.mock.calls.map(([{ attachments }]) => attachments.map(({ name }) => name))).toEqual([
    ['scan.png', 'ct.zip'],
  ])
  post.mockRestore()
})

it('what is passed on leaves neither by mail nor by copy before it is checked', async () => {
  const post = vi.spyOn(RestApi, 'sendMessageOnEmail').mockClear()
  const bringFile = await mailWithoutFile()
  const file = await bringFile()
  const { uncheckedFiles } = session.db
  // Marked before the mail is told to look again, so the file is on the disk and the mark alone
  // holds it back.
  await uncheckedFiles.set(file, true)
  const look = vi.spyOn(uncheckedFiles, 'findDir')
  await lookAgain()
  await vi.waitUntil(() => look.mock.results.length)
  const read = vi.mocked(MediaService.getBlobFromUrl).mockClear()
  // Counts how often the content was read during the attempt to take the file over: 0 while it is
  // unchecked, 1 afterwards.
  const copy = async () => {
    await session.editorStore._editorFilesStore.takeOver({ id: file.id, name: file.name })
    return read.mock.calls.length
  }
  expect([await copy(), post.mock.calls]).toEqual([0, []])

  await uncheckedFiles.set(file, false)
  await lookAgain()
  await settle()
  expect(post).toHaveBeenCalledOnce()
  // Drops the reads made up to here, so that the 1 below belongs to the copy alone.
  read.mockClear()
  expect(await copy()).toBe(1)
  post.mockRestore()
})

it('a mail that still waits does not leave once its message was deleted on another own device', async () => {
  const post = vi.spyOn(RestApi, 'sendMessageOnEmail').mockClear()
  const bringFile = await mailWithoutFile()
  const [{ id }] = await readMessages()
  const statuses = { 'doctor@example.org': UNKNOWN_TIME }
  await session.communicationStore.updateReceivedMessageStatuses(id, undefined, statuses, 'desk')
  await bringFile()
  // The file is there and the mail is told to go on, so nothing but the news from the other device
  // can keep it from leaving.
  await lookAgain()
  await settle()
  expect(post).not.toHaveBeenCalled()
  expect((await readMessages())[0].receivers).toMatchObject([{ deliverStatus: 'Failed' }])
  post.mockRestore()
})

it('what was reported as not sent leaves only when somebody sends it again', async () => {
  await sendInVain('Give 50 mg')
  await restart()
  // Another chat than the one it was written for: the message must neither leave nor enter the
  // composer, but has to be still there after the restart.
  await openChat('clara')
  await settle()
  expect(await readMessages()).toEqual([])
  expect(session.communicationStore.returned.cStored).toHaveLength(1)

  await openChat('ben')
  await vi.waitUntil(() => !session.editorStore.cIsEmpty)
  // Taken back into the composer, the message is still kept in the outbox. Otherwise the end of
  // the app would lose it at this point.
  await restart() // what the composer has back is still there
  await vi.waitUntil(() => !session.editorStore.cIsEmpty)
  expect(await send()).toBe(true)
  await settle()
  expect(await readMessages()).toMatchObject([{ text: 'Give 50 mg' }])
  expect((await session.db.OutgoingQmail.read.all()).size).toBe(0)
})

it('that a message was not sent is stored before anybody reads it', async () => {
  const { communicationStore, db } = session
  const told: number[] = []
  const { createDelete } = db.OutgoingQmail
  vi.spyOn(db.Message, 'create').mockRejectedValueOnce(new Error('The disk has failed'))
  vi.spyOn(db.OutgoingQmail, 'createDelete').mockImplementation((added, gone) => {
    // Notes how many returned messages can be seen at the moment when this state is written. A 1
    // would mean that the user was told before it was saved, and an end of the app in between
    // would have the message sent after all.
    if (JSON.stringify(added).includes(QmailStage.Returned)) told.push(communicationStore.returned.cStored.length)
    return createDelete(added, gone)
  })
  await openChat('ben')
  write('Give 50 mg')
  await Promise.all([send(), openChat('clara')])
  await settle()
  expect(told).toEqual([0])
})

it('a message that was just sent outlives the end of the app though the disk has refused it once', async () => {
  const { db } = session
  // Keeps the message out of the database for the whole first run. So its survival depends on the
  // outbox entry alone, whose first write is refused in the next line.
  vi.spyOn(db.Message, 'create').mockImplementation(never)
  vi.spyOn(db.OutgoingQmail, 'createDelete').mockRejectedValueOnce(new Error('The disk has failed'))
  await openChat('ben')
  write('For Ben')
  await send()
  // The entry can be there only through a later attempt, since the first was refused. Ending the
  // app earlier would test nothing.
  await vi.waitUntil(async () => (await db.OutgoingQmail.read.all()).size)
  await restart()
  await settle()
  expect(await readMessages()).toMatchObject([{ text: 'For Ben' }])
})

it('what was not sent for want of room does not leave by itself after the next start', async () => {
  const { db } = session
  const { createDelete } = db.OutgoingQmail
  let isFull = true
  vi.spyOn(db.Message, 'create').mockRejectedValueOnce(new Error('The disk is full'))
  const save = vi.spyOn(db.OutgoingQmail, 'createDelete').mockImplementation(async (added, gone) => {
    // Refuses just the entry that says the message was returned; the earlier one, which says that
    // it is to be sent, gets through. If the app ended in that state, the next start would send a
    // message that was reported as not sent.
    if (isFull && JSON.stringify(added).includes(QmailStage.Returned)) throw new Error('The disk is full')
    return createDelete(added, gone)
  })
  const isReturned = () => vi.waitUntil(() => session.communicationStore.returned.cStored.length)
  await openChat('ben')
  write('Give 50 mg')
  // Only these two timers are replaced, so the test can skip the delay before the next attempt
  // while the rest goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await send()
  await isReturned()
  isFull = false
  // Counted after the room is back and before time moves on, so any further call is the repeated
  // attempt.
  const before = save.mock.calls.length
  await vi.advanceTimersByTimeAsync(30_000)
  await vi.waitUntil(() => save.mock.calls.length > before)
  vi.useRealTimers()
  await restart()
  await isReturned()
  // Storing messages works again by now. That the list is still empty shows that the returned
  // state was saved and is respected.
  expect(await readMessages()).toEqual([])
})

it('what has become of a mail is noted later where the disk refuses it', async () => {
  const { db } = session
  // Refuses the first note of the outcome only. The mail itself has left, so the note has to be
  // repeated and not the mail.
  const note = vi.spyOn(db.MessageReceiver.update, 'emails').mockRejectedValueOnce(new Error('The disk has failed'))
  session.selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
  write('By mail')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await send()
  await vi.waitUntil(() => note.mock.calls.length)
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  await settle()
  expect((await readMessages())[0].receivers[0]).toMatchObject({ deliverTime: expect.any(Number) })
})

it('a mail leaves though the disk refuses for a while to say to whom', async () => {
  const { read } = session.db.MessageReceiver
  const look = vi.spyOn(read, 'byMessageId').mockRejectedValue(new Error('The disk has failed'))
  session.selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
  write('By mail')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await send()
  await vi.waitUntil(() => session.communicationStore.cUnsentQmails[0]?.stage === QmailStage.Mailing)
  // Moves no time but lets pending work run, so the lookup of the receivers fails at least once
  // before the disk works again.
  await vi.advanceTimersByTimeAsync(0)
  look.mockRestore()
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  await settle()
  expect((await readMessages())[0].receivers[0]).toMatchObject({ deliverTime: expect.any(Number) })
})

it.each([
  { line: 'there is no connection', isOpen: false },
  { line: 'the line hangs', isOpen: true },
])('while $line, no message waits for what the back end says of its addressees', async ({ isOpen }) => {
  await openChat('ben')
  const ask = vi.spyOn(session.contactsStore, 'getRemoteDeletedContactsIds').mockImplementation(never)
  vi.spyOn(session._root.socketApi, 'oIsConnected', 'get').mockReturnValue(isOpen)
  write('For Ben')
  // Without a connection the message must not wait at all, so this row runs in real time and no
  // clock helps it along.
  if (isOpen) vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await send()
  if (isOpen) {
    await vi.waitUntil(() => ask.mock.calls.length > 0)
    // With a hanging line the question is asked, and the message goes on without an answer after
    // at most three seconds.
    vi.advanceTimersByTime(3000)
    vi.useRealTimers()
  }
  await vi.waitFor(async () => expect(await readMessages()).toMatchObject([{ text: 'For Ben' }]))
})

it('whose account is gone is told also where the back end says so only after the message has left', async () => {
  await openChat('ben')
  const id = device.server.idOf('ben')
  let tell = (_ids: string[]) => {}
  const ask = vi.spyOn(session.contactsStore, 'getRemoteDeletedContactsIds')
  // Hands the resolver to the test, which can then let the back end answer at a moment of its
  // choice.
  ask.mockImplementation(() => new Promise(resolve => (tell = resolve)))
  write('For Ben')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await send()
  await vi.waitUntil(() => ask.mock.calls.length > 0)
  vi.advanceTimersByTime(3000)
  vi.useRealTimers()
  // The message has to be stored before the answer is given; otherwise this would be the ordinary
  // case in which the answer comes in time.
  await vi.waitFor(async () => expect(await readMessages()).toMatchObject([{ text: 'For Ben' }]))
  tell([id])
  await vi.waitFor(() => expect(session.chatStore.oDeletedUsersModal).toMatchObject([{ id }]))
})

it('a mail leaves only once it is stored that the back end may have it', async () => {
  const { db } = session
  const { createDelete } = db.OutgoingQmail
  const post = vi.spyOn(RestApi, 'sendMessageOnEmail').mockClear().mockImplementation(never)
  let refusals = 0
  vi.spyOn(db.OutgoingQmail, 'createDelete').mockImplementation(async (added, gone) => {
    // Refuses each entry that says the back end may have the mail. All others are saved, so the
    // message itself gets as far as its mail.
    if (!JSON.stringify(added).includes(QmailStage.Unanswered)) return createDelete(added, gone)
    refusals++
    throw new Error('The disk is full')
  })
  session.selectionStore.addEmailParticipant(ListType.To, 'doctor@example.org')
  write('By mail')
  await send()
  // A second refusal means that the first has been dealt with and the attempt repeated, so a mail
  // sent in spite of it would have shown up.
  await vi.waitUntil(() => refusals > 1)
  const [{ id }] = await readMessages()
  for (let i = 0; i < 3; i++) await db.Message.read.single(id) // whatever has asked the database before is answered
  expect(post).not.toHaveBeenCalled()
  post.mockRestore()
  const mails = await countMails()
  await restart()
  await settle()
  // The outbox still says that the mail has not left, because the later state could not be saved.
  // So the new run may send it without risking a second copy.
  expect((await countMails()) - mails).toBe(1)
})

it('what was not sent comes back where somebody asks for it, once the composer may be cleared', async () => {
  await sendInVain('For Ben')
  const { communicationStore, editorStore, selectionStore } = session
  editorStore.restore('<p>For Clara</p>', new Map())
  const { returned } = communicationStore
  // First the user declines: Clara's chat and the text have to stay. Then the user agrees: Ben is
  // chosen, and the emptied composer takes the message back.
  for (const answer of [false, true]) {
    // Not awaited yet, because it hangs on the question that is answered two lines below.
    const opening = returned.open(returned.oQmails[0])
    await vi.waitUntil(() => editorStore.oResetWarningCb)
    editorStore.oResetWarningCb!(answer)
    await opening
    expect([...selectionStore.oParticipants.keys()]).toEqual([device.server.idOf(answer ? 'ben' : 'clara')])
  }
  await vi.waitUntil(() => editorStore.oContent.includes('For Ben'))
  expect(returned.oQmails).toEqual([])
  editorStore.reset()
})

it('what was not sent takes nothing along that somebody is passing on', async () => {
  await openChat('clara')
  write('About Clara')
  await send()
  await settle()
  const [{ id }] = await readMessages()
  await sendInVain('For Ben')
  const { chatStore, communicationStore, db, editorStore, selectionStore } = session
  const { returned } = communicationStore
  const [qmail] = returned.oQmails
  const passedOn = (await db.Message.read.single(id))!

  selectionStore.activateBlankMode()
  // The blank mode makes the message returnable for a moment, as nobody is chosen and the composer
  // is empty, so giving it back begins. The linked message ends that before the lookup is
  // answered, and the check after the lookup has to notice.
  chatStore.linkMessage(passedOn)
  // Goes through the same lookup that giving back began with, so that one has had its answer by
  // the time this resolves.
  await returned.getParticipants(qmail.selectionData)
  await db.Message.read.single(id) // the database answers in turn: by now it would be back
  expect([returned.oQmails, editorStore.cIsEmpty, selectionStore.cParticipantsCount]).toEqual([[qmail], true, 0])

  await returned.open(qmail)
  await vi.waitUntil(() => editorStore.oContent.includes('For Ben'))
  // Opening drops the link that belonged to the other message. This one was written without a
  // quotation, so it must not get one.
  expect(chatStore.oLinkedMessage).toBeNull()
  editorStore.reset()
})

it('what is passed on goes to others than those who were chosen for it only after a question', async () => {
  await openChat('ben')
  write('A finding')
  await send()
  await settle()
  const [{ id }] = await readMessages()
  const { chatStore, db, draftAddressees, selectionStore } = session
  selectionStore.activateBlankMode()
  chatStore.linkMessage((await db.Message.read.single(id))!)
  await openChat('ben')
  await openChat('clara') // by the notice of her message
  write('Yes, at ten')
  // Ben was chosen for what is passed on, and then the chat changed without the user meaning it.
  // The message stays where it is and the user is asked.
  expect([await send(), draftAddressees!.oIsAsked]).toEqual([false, true])
  // Back with the person chosen for it, the same message needs no answer to the question and goes.
  await openChat('ben')
  expect(await send()).toBe(true)
  await settle()
})

it('what is sent right after the start outlives the end of the app', async () => {
  // Puts the store back into the state in which the messages of the last run are not read yet.
  // What is sent then must reach the outbox all the same, since the restart follows at once.
  runInAction(() => (session.communicationStore.oIsInitialized = false))
  await openChat('ben')
  write('Yes, 5 mg')
  await send()
  await restart()
  await settle()
  expect(await readMessages()).toMatchObject([{ text: 'Yes, 5 mg' }])
})

/** The back end doesn't name the user's devices yet; only their first phone gets copies. Reads what it is to hear of. */
async function signInWithPhone(username: string) {
  const phone = describeDevice({ browserName: null })
  await device.server.getToken(username, phone)
  // The phone is known to the back end, but the session can't learn of it until a test restores
  // this method.
  const ask = vi.spyOn(RestApi, 'getDevices').mockResolvedValue({ success: false, code: 503, errors: [] })
  session = await device.signIn(root, username)
  const readNews = async () =>
    (await session.db.jobs.Job.read.all()).flatMap(job =>
      'deviceId' in job && job.deviceId === phone.device_id && 'messageId' in job ? [[job.type, job.messageId]] : [],
    )
  return { ask, readNews }
}

/** Without an author, the user has written it in an earlier run. */
async function storeMessage(author?: string): Promise<string> {
  const senderId = author && device.server.idOf(author)
  const message = { id: crypto.randomUUID(), type: MessageType.Editor, senderId }
  await session.db.Message.create([], { ...message, createdAt: 1, savedAt: 1, draft: false, read: false }, [])
  return message.id
}

it('what is sent, read or delivered before the back end has named the own devices reaches them, though the app ends first', async () => {
  const { ask, readNews } = await signInWithPhone('clara')
  await openChat('ben')
  write('5 mg')
  await send()
  await settle()
  const [{ id }] = await readMessages()
  const [read, unread, delivered] = [await storeMessage('ben'), await storeMessage('ben'), await storeMessage()]
  const { communicationStore, jobsManagerStore } = session
  await communicationStore.updateMessageRead(read, true)
  await communicationStore.updateMessageRead(unread, false)
  // The message counts as delivered through a job that is saved and then finished, as after a real
  // transfer.
  const [job] = jobsManagerStore.getSendJobs(delivered, [device.server.idOf('ben')])
  await jobsManagerStore.savePendingJobs([job])
  await jobsManagerStore.finishJob(job, false)
  // No device is known yet, so there is nobody to make jobs for. What happened has to be kept
  // elsewhere until then.
  expect(await readNews()).toEqual([])
  ask.mockRestore()
  await restart()
  const news = [
    [JobType.SyncQmailToInternalDevice, id],
    ...[read, unread, delivered].map(messageId => [JobType.SyncQmailStatusesToInternalDevice, messageId]),
  ]
  // Four pairs are expected, one for the sent message and three for the changed states. Sets are
  // compared because the order of the jobs doesn't matter.
  await vi.waitFor(async () => expect(new Set(await readNews())).toEqual(new Set(news)))
})

it('what is sent or read before the back end has named the own devices reaches them all the same', async () => {
  const { ask, readNews } = await signInWithPhone('dora.winter')
  const { devicesStore } = session
  for (const text of ['Deleted', 'Kept']) {
    await openChat('ben')
    write(text)
    await send()
    await settle()
    // The first message is gone before the device is named, so no job for it may turn up in the
    // comparison at the end.
    if (text === 'Deleted') await session.communicationStore.deleteMessage((await readMessages())[0].id, false)
  }
  const received = await storeMessage('clara')
  await session.communicationStore.updateMessageRead(received, true)
  expect(devicesStore!.oDevices.size).toBe(0)
  ask.mockRestore()
  // The devices become known in the running session here, without a restart.
  await devicesStore!.getDevices()
  const [{ id }] = await readMessages()
  const news = [
    [JobType.SyncQmailToInternalDevice, id],
    [JobType.SyncQmailStatusesToInternalDevice, received],
  ]
  await vi.waitFor(async () => expect(new Set(await readNews())).toEqual(new Set(news)))
})

it('what nobody writes is stored in turn, and what somebody writes meanwhile once', async () => {
  const { communicationStore, db } = session
  const { create } = db.Message
  let running = 0
  const counts: number[] = []
  vi.spyOn(db.Message, 'create').mockImplementation(async (...parts) => {
    // Notes how many messages are being stored at this moment, this one included. Three in turn
    // give 1, 1, 1; two that overlap would give a 2.
    counts.push(++running)
    await create(...parts)
    running--
  })
  const selectionData = communicationStore.getSelectionData([])
  const notices = ['First', 'Second'].map(content =>
    communicationStore.sendUnattended({
      ...{ id: crypto.randomUUID(), content, urlToFileInput: new Map(), selectionData, invitation: false },
    }),
  )
  await openChat('ben')
  write('Written')
  await send()
  expect(await Promise.all(notices)).toEqual([true, true])
  await settle()
  expect(counts).toEqual([1, 1, 1])
})

it('a note to oneself is stored with both halves, or comes back', async () => {
  const { db, editorStore, selectionStore } = session
  // Bound, because the replacement calls it as a plain function and it would lose its object.
  const run = db.executeTransaction.bind(db)
  const isHalf = ({ values }: SQLStatement) => values?.some(value => String(value).startsWith(SELF_MESSAGE_PREFIX))
  const refusal = vi
    .spyOn(db, 'executeTransaction')
    .mockImplementation((name, statements) =>
      statements.some(isHalf) ? Promise.reject(new Error('The disk is full')) : run(name, statements),
    )
  selectionStore.activateSelfMode()
  write('Note')
  await send()
  // Depending on whether the composer could take it at once, the note is back there or still among
  // the returned ones; either will do.
  await vi.waitUntil(() => !editorStore.cIsEmpty || session.communicationStore.returned.oQmails.length)
  expect(await readMessages()).toEqual([])
  refusal.mockRestore()
  selectionStore.activateSelfMode()
  await vi.waitUntil(() => !editorStore.cIsEmpty)
  await send()
  await settle()
  // Two entries from one note: these are its two halves, not two attempts.
  expect((await readMessages()).map(({ text }) => text)).toEqual(['Note', 'Note'])
})

it('the files of messages that can not be read at the start stay for the next one', async () => {
  await openChat('ben')
  // Keeps the message waiting in the outbox, so the next run has to read it from there.
  runInAction(() => (session.communicationStore.oIsInitialized = false))
  const { hash } = write('Keep me')
  await send()
  const { executeQuery } = BaseSQL.prototype
  // A function with its own `this`, so that other queries still run on the connection they were
  // meant for. Replaced on the prototype, it also reaches the connection that the restart opens.
  const read = vi.spyOn(BaseSQL.prototype, 'executeQuery').mockImplementation(function (this: BaseSQL, ...query) {
    const isOutbox = query[0].includes('OutgoingQmail')
    return isOutbox ? Promise.reject(new Error('The disk has failed')) : executeQuery.apply(this, query)
  })
  await restart()
  await vi.waitUntil(() => session.communicationStore.oIsInitialized)
  read.mockRestore()
  // The outbox could not be read, so it isn't known which files are still needed. Clearing must
  // leave them alone even though the store counts as initialized.
  await session.editorStore._editorFilesStore.clearTrash()
  await restart()
  await settle()
  expect(await readMessages()).toMatchObject([{ text: 'Keep me', files: [{ hash }] }])
})

it('what belongs to no message is deleted, but nothing of one that is just being stored', async () => {
  await openChat('ben')
  write('Older')
  await send()
  await settle()
  const { Message } = session.db
  const { create } = Message
  let goOn = () => {}
  const gate = new Promise<void>(resolve => (goOn = resolve))
  const store = vi.spyOn(Message, 'create').mockImplementationOnce(async (...parts) => {
    await gate
    return create(...parts)
  })
  const { hash } = write('Newer')
  await send()
  // The newer message now hangs right before its rows are written: no record names its file yet,
  // which makes it look like a stray one.
  await vi.waitUntil(() => store.mock.calls.length)

  disk.set('2020-01-01/stray', new Blob())
  const folder = (name: string, path: string) => ({ name, path, isDir: true })
  // Builds the folders from the disk map, one level per call: the user, `files`, the day folders
  // and at last the files themselves. The composer's files are left out.
  vi.spyOn(AppFiles, 'getDirContent').mockImplementation(async (path = '') => {
    const names = [...disk.keys()].filter(name => !name.startsWith('editor/')).map(name => name.split('/'))
    if (!path) return [folder(session.userId, 'user')]
    if (path === 'user') return [folder('files', 'files')]
    if (path === 'files') return [...new Set(names.map(([dir]) => dir))].map(dir => folder(dir, dir))
    return names.flatMap(([dir, name]) => (dir === path ? { name, path: `${dir}/${name}`, isDir: false } : []))
  })
  await deleteStrayFiles(session.db, session.communicationStore.incomingFiles)
  // Checks that the search works at all; without it the test would pass even if nothing were ever
  // deleted.
  expect([...disk.keys()].filter(path => path.endsWith('stray'))).toEqual([])
  goOn()
  await settle()
  const [{ files: stored }] = await readMessages()
  // The file is still under the folder that the message names, though the search ran before that
  // name was stored.
  expect([stored[0].hash, disk.has(`${stored[0].dir}/${hash}`)]).toEqual([hash, true])
})

it('files stay until it is known which messages the last run has left', async () => {
  const { communicationStore, editorStore } = session
  disk.set('editor/waiting', new Blob())
  runInAction(() => (communicationStore.oIsInitialized = false))
  await editorStore._editorFilesStore.clearTrash()
  expect(disk.has('editor/waiting')).toBe(true)
  runInAction(() => (communicationStore.oIsInitialized = true))
  await editorStore._editorFilesStore.clearTrash()
  expect(disk.has('editor/waiting')).toBe(false)
})

it('a file that was cut out can come back for as long as its letter is there', async () => {
  const { editorStore } = session
  const { id } = write('Draft')
  const { urlToFileInput, clearTrash } = editorStore._editorFilesStore
  // The same files, but a text without the tile: this is how the draft looks after the file was
  // cut out. The draft still knows the file, so clearing must spare it, or pasting it back would
  // find nothing.
  editorStore.restore('<p>Draft</p>', urlToFileInput)
  await clearTrash()
  expect(disk.has(`editor/${id}`)).toBe(true)
  editorStore.reset()
  await vi.waitUntil(() => !disk.has(`editor/${id}`))
})

it('more than ten people who see each other are asked about once', async () => {
  await openChat('ben')
  // The ids are compared as text: 5 to 9 go to To, while 0 to 4 and also 10 go to Cc, because "10"
  // sorts before "4". That makes 5 and 6, so neither list exceeds ten alone and only the sum of 11
  // does.
  const participants = Array.from({ length: 11 }, (_, i) => String(i)).map(
    id =>
      [id, { type: 'Contact', id, contact: { id }, listType: id > '4' ? ListType.To : ListType.Cc, order: 1 }] as const,
  )
  session.selectionStore.setParticipants(new Map(participants) as never)
  write('For many')
  expect(await send()).toBe(false)
  expect(session.communicationStore.oToListWarning).toBe(true)
  // The refused message has to stay in the composer, because the second press is the user's answer
  // and sends the same text.
  expect(session.editorStore.cIsEmpty).toBe(false)
  expect(await send()).toBe(true)
  expect(session.communicationStore.oToListWarning).toBe(false)
  await settle()
})

it('what somebody else has sent is no copy of the own file: the same images can be packed differently', async () => {
  const { communicationStore } = session
  const senderId = device.server.idOf('ben')
  // Today's folder is where an own file would go as well, so the received file already occupies
  // the path that the first message would use.
  const [hash, received, dir] = ['hash', crypto.randomUUID(), getTodayFilesDirName()]
  const file = { id: crypto.randomUUID(), messageId: received, hash, dir, name: 'scan', size: 3, type: 'image/png' }
  await communicationStore.saveMessage(
    { id: received, type: MessageType.Editor, senderId, createdAt: 1, savedAt: 1, draft: false, read: true },
    [],
    [],
    [{ ...file, attachmentType: AttachmentType.Image, thumb: ThumbKind.None }],
  )
  disk.set(`${dir}/${hash}`, new Blob(['old']))
  await openChat('ben')
  for (const text of ['First', 'Second']) {
    write(text, hash)
    await send()
    await settle()
  }
  // The received message has no text and falls out here; the two own ones are left, newest first.
  const [second, first] = (await readMessages()).filter(({ text }) => text)
  expect(first.files[0].dir).not.toBe(dir)
  // The second message may share the file of the first, because both are the user's own.
  expect(second.files[0].dir).toBe(first.files[0].dir)
  // The received file still has its 3 bytes ("old"), and the own one lies elsewhere with its 7
  // ("content"). Equal sizes would mean that one has replaced the other.
  expect([disk.get(`${dir}/${hash}`)?.size, disk.get(`${first.files[0].dir}/${hash}`)?.size]).toEqual([3, 7])
})
