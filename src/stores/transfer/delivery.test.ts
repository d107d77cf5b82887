/*
 * Exchanges messages and files between simulated devices of three users and checks what arrives,
 * what is stored and which frames crossed the line. One storage engine serves the whole run, while
 * a new TestWorld on top of it starts before each test and ends after it. The usual course is that
 * devices start, one of them writes, the world settles, and only then are files, database rows and
 * recorded frames compared. Tests steer the timing through world.network.carry, which sees a frame
 * before it gets through and decides when, or whether, to call pass. Others kill devices, replace
 * single methods or send hand-made messages with forge.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ListType } from 'src/core/records/record-enums'
import { MessageType } from 'src/core/records/message-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { MediaService } from 'src/storage/media-service'
import { ERR_UNREADABLE, ZipService } from 'src/storage/zip-service'
import { MessageFileViewModel } from '../chat/message-file-view-model'
import { getChatSource } from '../viewer/sources/chat-sources'
import { Hindrance } from '../jobs/channel-rules'
import { bindId } from '../communication/bound-ids'
import { DATA_CHANNEL_SLICE_SIZE, FILE_SEGMENT_SIZE, type PeerMessage, PeerMessageType } from './peer-messages'
import { JobSender } from './job-sender'
import { checkLeftFiles } from './left-files'
import { makeFile, type TestDevice, TestWorld } from './test-delivery'
import { forge, makePayload } from './test-forgery'
import { makeImage, makeSeries } from './test-series'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']
const HOUR = 3_600_000

/**
 * The type is taken from what the start method of the first engine resolves to, so it follows that
 * engine without being named here.
 */
let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  world = new TestWorld(engine.sqlite)
})
afterEach(() => world.end())

/**
 * All devices are added before the first one is started, so none starts in a world that still
 * lacks the others. The result keeps the order of the ids, which the callers rely on when they
 * take it apart; the same id given twice makes two devices of one user.
 */
const start = async (...userIds: string[]) => {
  const devices: TestDevice[] = []
  for (const userId of userIds) devices.push(await world.addDevice(userId))
  for (const device of devices) await device.start()
  return devices
}
/**
 * Binary frames carry file bytes and have no type, so they yield an empty array, which flatMap
 * drops. What remains is in the order of sending and covers everything since frames was last
 * emptied.
 */
const sentTypes = () =>
  world.network.frames.flatMap(({ data }) => (typeof data === 'string' ? (JSON.parse(data) as PeerMessage).type : []))
const segmentsOf = (device: TestDevice) => [...device.stored.files.keys()].filter(name => name.startsWith('segments'))

it('files of every size arrive, the same content only once', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  // These are the edges of segmenting: nothing at all, a single byte, exactly one full segment,
  // and one byte more, which needs a second segment.
  const sizes = [0, 1, FILE_SEGMENT_SIZE, FILE_SEGMENT_SIZE + 1]
  const files = await Promise.all(sizes.map(size => makeFile(size, size)))
  // The twin keeps the hash and bytes of the one-byte file and differs only in its id, so it needs
  // a record of its own but no transfer.
  const twin = { ...files[1], id: randomUUID() }
  const id = await anna.write([BEN], [...files, twin])
  await world.settle()
  expect(files.map(file => ben.holds(file))).toEqual([true, true, true, true])
  expect(await ben.db.File.read.byMessageId(id)).toHaveLength(5)
  // The four files take 1 + 1 + 1 + 2 segments, so even the empty one has a segment start. The
  // twin adds none, and a second transfer of it would make this six.
  expect(sentTypes().filter(type => type === PeerMessageType.FileSegmentStart)).toHaveLength(5)
})

it('a file is opened while its text is on the way', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const open = vi.spyOn(anna.session.db.files, 'getFileUrl')
  // The confirmation of the text is held back until the sender has asked for the address of the
  // file. A sender that opened the file only after the confirmation would wait for a frame that is
  // itself waiting for the sender, and the delivery would stall.
  world.network.carry = ({ data }, pass) => {
    const isConfirmed = typeof data === 'string' && data.includes(PeerMessageType.Confirm)
    if (isConfirmed) void vi.waitUntil(() => open.mock.calls.length).then(() => pass())
    else pass()
  }
  const file = await makeFile(5, 1)
  await anna.write([BEN], [file])
  await world.settle()
  expect(ben.holds(file)).toBe(true)
  expect(sentTypes().filter(type => type === PeerMessageType.MessageRequest)).toHaveLength(1) // no second try
})

// The numbers in ahead tell how many segments had left beyond the confirmed ones at each segment's
// confirmation. Where one is expected ahead, turns is unlimited, because the wait ends as soon as
// it leaves. Where none is expected, 50 turns bound a wait that would otherwise not end. Speeds 99
// and 100 lie on the two sides of the limit at which the sender changes its behaviour.
it.each([
  {
    name: 'a segment leaves while the one before it is being stored',
    isKnown: true,
    speed: 100,
    ahead: [1, 1, 0],
    turns: Infinity,
  },
  { name: 'on a very quick line one leaves after the other', isKnown: true, speed: 99, ahead: [0, 0, 0], turns: 50 },
  {
    name: 'an earlier version gets one segment at a time',
    isKnown: false,
    speed: 100,
    ahead: [0, 0, 0],
    turns: 50,
  },
])('$name', async ({ isKnown, speed, ahead, turns }) => {
  // The getter is replaced on the prototype, so senders created later in this test report the same
  // speed as well.
  vi.spyOn(JobSender.prototype, 'cSpeed', 'get').mockReturnValue(speed)
  const [anna, ben] = await start(ANNA, BEN)
  await anna.write([BEN], [await makeFile(FILE_SEGMENT_SIZE, 1)]) // shows how quick the line is
  await world.settle()
  // The array is emptied in place, so the counts below begin with the second message and leave out
  // the one that warmed up the line.
  world.network.frames.length = 0
  const count = (type: PeerMessageType) => sentTypes().filter(sent => sent === type).length
  const found: number[] = []
  // Plays a slow disk: the confirmation waits here while the sender has the chance to send more.
  // With three segments, the first confirmation finds 2 started - 1 confirmed = 1 ahead, the
  // second 3 - 2 = 1, and the last 3 - 3 = 0. A sender that waits for each confirmation gives 0
  // every time.
  const storeSlowly = async () => {
    const confirmed = count(PeerMessageType.Confirm) - 1 // the first one is of the text
    const getAhead = () => count(PeerMessageType.FileSegmentStart) - confirmed
    // There is nothing to wait for at the confirmation of the text, nor at that of the last
    // segment, after which no other can follow. Without the second condition the case with
    // unlimited turns would hang at its end.
    const isOver = () => !confirmed || confirmed === ahead.length || getAhead() > 0
    // Each turn gives the event loop a chance to run what the sender has pending; a loop without a
    // real pause would keep it from sending at all.
    for (let turn = 0; turn < turns && !isOver(); turn++) await new Promise(resolve => setImmediate(resolve))
    if (confirmed) found.push(getAhead())
  }
  world.network.carry = ({ data }, pass) => {
    const message = typeof data === 'string' ? (JSON.parse(data) as PeerMessage) : null
    if (message?.type === PeerMessageType.Confirm) void world.track(storeSlowly()).then(() => pass())
    else if (message?.type === PeerMessageType.MessageResponse && !isKnown)
      pass(JSON.stringify({ ...message, takesNext: undefined }))
    else pass()
  }
  // Two full segments and one byte make three segments, one for each number in ahead.
  const file = await makeFile(2 * FILE_SEGMENT_SIZE + 1, 2)
  await anna.write([BEN], [file])
  await world.settle()
  expect([ben.holds(file), found, count(PeerMessageType.MessageRequest)]).toEqual([true, ahead, 1])
})

it('however many files a message has, they are asked about in short frames', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const files = await Promise.all(Array.from({ length: 250 }, (_, i) => makeFile(3, i + 1)))
  // The last ten files go ahead in a message of their own under other ids, so the receiver has
  // their content before the large message asks about it.
  const known = files.slice(-10).map(file => ({ ...file, id: randomUUID() }))
  await anna.write([BEN], known)
  await world.settle()
  const exported: string[] = []
  const addOutboxFileToQueue = (hash: string) => void exported.push(hash)
  // The listener is put in only after the first message has settled, so exported holds nothing but
  // what the large message causes.
  Object.assign(ben.session, { dicomBridgeStore: { addOutboxFileToQueue } })
  const id = await anna.write([BEN], files)
  await world.settle()
  // All 250 hashes are expected, each once. That includes the ten whose bytes were not sent again:
  // a file that was here already is handed on for the new message just like one that has arrived.
  expect(exported.sort()).toEqual(files.map(({ hash }) => hash).sort())
  expect(files.filter(file => !ben.holds(file))).toEqual([])
  expect(await anna.db.MessageReceiver.read.byMessageId(id)).toMatchObject([{ deliverTime: expect.any(Number) }])
  // The quotes in the pattern match the whole type name, so requests and responses are measured
  // and other frames stay out.
  const isAbout = (data: unknown) => typeof data === 'string' && /"Message(Request|Response)"/.test(data)
  const lengths = world.network.frames.flatMap(({ data }) => (isAbout(data) ? (data as string).length : []))
  expect(Math.max(...lengths)).toBeLessThanOrEqual(DATA_CHANNEL_SLICE_SIZE)
  // The frames of both messages are still counted here: 10 segments from the first and 240 from
  // the second make 250.
  expect(sentTypes().filter(type => type === PeerMessageType.FileSegmentStart)).toHaveLength(files.length)
})

it('content goes whole below 16384 bytes, and reads the same in slices', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const send = async (html: string) => {
    world.network.frames.length = 0
    const id = await anna.write([BEN], [], { html })
    await world.settle()
    const messages = world.network.frames.map(({ data }) => JSON.parse(data as string) as PeerMessage)
    const slices = messages.flatMap(message => ('slice' in message ? message.slice : []))
    const whole = messages.find(message => message.type === PeerMessageType.MessageContent)
    // Whole content is turned into JSON again and slices are joined, so the number of bytes is
    // measured on the same text in both cases.
    const text = whole ? JSON.stringify(whole.payload) : slices.join('')
    expect((await ben.read(id))?.eHtml).toBe(html)
    return { bytes: Buffer.byteLength(text), slices: slices.length }
  }
  // The pair takes 4 + 2 = 6 bytes in UTF-8 but only 3 units of string length, so this is 15600
  // bytes at a length of 7800. A limit that was checked against the string length would let far
  // too much through, and a cut in the wrong place would spoil a character.
  const html = '🩺ä'.repeat(2600)
  const { bytes } = await send(html)
  // The first sending measures the payload with everything around the text. An x is one byte in
  // JSON, so adding size - bytes of them brings the payload to exactly the wanted size. This works
  // only while the rest of the payload keeps its length from one message to the next.
  const pad = (size: number) => send(html + 'x'.repeat(size - bytes))
  expect(await pad(DATA_CHANNEL_SLICE_SIZE - 1)).toEqual({ bytes: 16_383, slices: 0 })
  // The limit itself belongs to the sliced side: 16383 bytes go whole, 16384 make one full slice,
  // and three times as much makes three without an empty fourth.
  expect(await pad(DATA_CHANNEL_SLICE_SIZE)).toEqual({ bytes: 16_384, slices: 1 })
  expect(await pad(3 * DATA_CHANNEL_SLICE_SIZE)).toMatchObject({ slices: 3 })
})

it('the viewer and the bridge to other software hear of each file', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const heard: unknown[][] = []
  // Every name becomes a function that notes its own name and its arguments, so one array shows
  // the calls to both stores in their common order.
  const listen = (...names: string[]) =>
    Object.fromEntries(names.map(name => [name, (...values: unknown[]) => heard.push([name, ...values])]))
  Object.assign(ben.session, {
    viewerStore: { _viewerChatSyncStore: listen('handleFileSegmentReceived', 'handleFileReceived') },
    dicomBridgeStore: listen('addReceiveNotificationToQueue', 'addOutboxFileToQueue'),
  })
  const { viewerStore } = ben.session as unknown as { viewerStore: { _viewerChatSyncStore: object } }
  const sets: ReadonlySet<string>[] = []
  const keep = (hashes: ReadonlySet<string>) => sets.push(hashes)
  // These two are kept apart from heard because they pass sets. The sets are held by reference and
  // measured only after the run, when both must be empty, whatever they contained during the
  // transfer.
  Object.assign(viewerStore._viewerChatSyncStore, {
    handleFilesReceivingStarted: keep,
    handleFilesReceivingStopped: keep,
  })
  const file = await makeFile(FILE_SEGMENT_SIZE + 1, 1)
  await anna.write([BEN], [file])
  await world.settle()
  // The file has two segments, yet only number 0 is told as a segment. The last one completes the
  // file and is told as a received file instead, and the export comes after that.
  expect(heard).toEqual([
    ['addReceiveNotificationToQueue', { senderId: ANNA, files: [expect.objectContaining({ hash: file.hash })] }],
    ['handleFileSegmentReceived', file.hash, 0],
    ['handleFileReceived', file.hash],
    ['addOutboxFileToQueue', file.hash, expect.any(String)],
  ])
  expect(sets.map(({ size }) => size)).toEqual([0, 0])
})

it('a file that is here stays for the message that is about to come, though the older one is deleted', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const file = await makeFile(20, 1, 'thumb')
  const older = await anna.write([BEN], [file])
  await world.settle()
  world.network.carry = ({ data }, pass) => {
    const isContent = typeof data === 'string' && data.includes(PeerMessageType.MessageContent)
    // The receiver has already answered that it has the file, so the sender will not send it.
    // Deleting the older message at this very moment takes away the only stored record that uses
    // the file, and the new message is not stored yet. If the file went too, nothing would bring
    // it back.
    if (isContent) void ben.session.communicationStore.deleteMessage(older, false).then(() => pass())
    else pass()
  }
  const id = await anna.write([BEN], [{ ...file, id: randomUUID() }])
  await world.settle()
  expect(await ben.read(older)).toBeNull()
  expect(await ben.db.File.read.byMessageId(id)).toHaveLength(1)
  expect(ben.holds(file)).toBe(true)
  await ben.session.communicationStore.deleteMessage(id, false)
  // The claim of the newer message ends with its deletion: once no message uses the file, it has
  // to leave the disk.
  expect(ben.stored.files.size).toBe(0)
})

it('two people bring the same file at once: it is there, whole, for both messages', async () => {
  const [anna, clara, ben] = await start(ANNA, CLARA, BEN)
  const file = await makeFile(3 * FILE_SEGMENT_SIZE, 1, 'thumb')
  const ids = [await anna.write([BEN], [file]), await clara.write([BEN], [{ ...file, id: randomUUID() }])]
  await world.settle()
  expect(ben.holds(file)).toBe(true)
  expect(segmentsOf(ben)).toEqual([])
  const records = await Promise.all(ids.map(id => ben.db.File.read.byMessageId(id)))
  // Both records have to point to a directory that begins with four digits and a hyphen, whichever
  // of the two deliveries finished the file. A record without one would leave its message with no
  // way to the file.
  expect(records.flat().map(({ dir }) => dir)).toEqual(Array(2).fill(expect.stringMatching(/^\d{4}-/)))
})

it.each([
  ['of somebody else', { senderId: CLARA }],
  ['of the user', { senderId: BEN }],
  ['a note of the user', { id: 'SI-11111111-1111-4111-8111-111111111111' }],
  ['a request for access', { type: MessageType.ComAccess }],
  [
    'a link to itself',
    { id: '11111111-1111-4111-8111-111111111111', linkedId: '11111111-1111-4111-8111-111111111111' },
  ],
])('content in the name or form %s is not stored', async (_, message) => {
  const [anna, ben] = await start(ANNA, BEN)
  // The functions of forge send single protocol messages by hand, which lets a test send content
  // that is not made by write.
  const { ask, say } = forge(world, anna, ben)
  const payload = makePayload(message)
  await ask(payload.message.id)
  await say(PeerMessageType.MessageContent, { payload })
  // The request is answered as usual, so it is the content that draws the refusal. The comparison
  // covers all frames, which also rules out a confirmation.
  expect(sentTypes()).toEqual(['MessageRequest', 'MessageResponse', 'MessageContent', 'Refusal'])
  expect(await ben.db.Message.read.hasAnyRow()).toBe(false)
})

// The replaced getSegmentsHash either has no result, or has one that differs from the name of the
// file. The wrong bytes at the end must be noticed in both cases.
it.each([
  ['read again', async () => null],
  ['known already', async () => 'another name'],
])('only what a request lacks is taken, in its order and size; the content is %s', async (_, getSegmentsHash) => {
  const [anna, ben] = await start(ANNA, BEN)
  Object.assign(ben.db.files, { getSegmentsHash })
  const { ask, say, sendSegment } = forge(world, anna, ben)
  const file = await makeFile(FILE_SEGMENT_SIZE + 5, 1)
  const other = await makeFile(5, 2)
  const payload = makePayload({}, [file])
  await ask(payload.message.id, [file.hash])
  await say(PeerMessageType.MessageContent, { payload })
  const first = file.bytes.slice(0, FILE_SEGMENT_SIZE)
  // None of these five may leave anything on the disk: a file that was not asked for, segment 1
  // before segment 0, number 7 of a file that has only 0 and 1, a segment 0 that is five bytes too
  // long, and one announced with twenty times the size of a segment.
  await sendSegment(other.hash, 0, other.bytes)
  await sendSegment(file.hash, 1, file.bytes.slice(FILE_SEGMENT_SIZE))
  await sendSegment(file.hash, 7, first)
  await sendSegment(file.hash, 0, file.bytes)
  await sendSegment(file.hash, 0, new Uint8Array(20 * FILE_SEGMENT_SIZE), false)
  expect(ben.stored.files.size).toBe(0)

  await sendSegment(file.hash, 0, first, false)
  // Five zero bytes have the right number and the right length for the last segment, so only the
  // hash of the whole content can tell that they are wrong.
  await sendSegment(file.hash, 1, new Uint8Array(5))
  expect(ben.stored.files.size).toBe(0) // other bytes than the name tells: all of it goes
  // One confirmation is for the text and one for the correct first segment. The last segment gets
  // none, so the sender can not take the file for delivered.
  expect(sentTypes().filter(type => type === PeerMessageType.Confirm)).toHaveLength(2)
})

it('a file that can not be read back for a moment is no forgery: it is not sent again', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  // The method is taken out before it is replaced, because the replacement calls it from the
  // second time on.
  const { getFileUrl } = ben.db.files
  let isBusy = true
  Object.assign(ben.db.files, {
    getFileUrl: async (dir: string, hash: string) => {
      if (!isBusy) return getFileUrl(dir, hash)
      isBusy = false
      return undefined
    },
  })
  const file = await makeFile(FILE_SEGMENT_SIZE + 5, 1)
  await anna.write([BEN], [file])
  await world.settle()
  // That isBusy is false proves that the failure was met. Otherwise the test would pass without
  // having tried anything.
  expect([isBusy, ben.holds(file)]).toEqual([false, true])
  expect(sentTypes().filter(type => type === PeerMessageType.FileSegmentStart)).toHaveLength(2)
})

// Each entry gives back the mock that it has set to fail once, so the test can see that it was
// called. The functions run only inside the test, after the devices have started; run earlier, the
// single failure could be used up elsewhere.
it.each([
  ['can not be opened', () => vi.mocked(ZipService.readFromURL).mockRejectedValueOnce(new Error(ERR_UNREADABLE))],
  ['has images that take too long', () => vi.spyOn(MediaService, 'getSha256FromBlob').mockResolvedValueOnce(null)],
  [
    'has an image larger than the memory',
    () =>
      vi.spyOn(MediaService, 'getSha256FromBlob').mockRejectedValueOnce(new Error('Array buffer allocation failed')),
  ],
  ['is not fetched', () => vi.mocked(ZipService.readFromURL).mockRejectedValueOnce(new TypeError('Failed to fetch'))],
  [
    'the disk does not give back',
    () => vi.mocked(ZipService.readFromURL).mockRejectedValueOnce(new DOMException('', 'NotReadableError')),
  ],
])('an archive that %s for a moment is no forgery: it is not sent again, but exported', async (_, fail) => {
  const [anna, ben] = await start(ANNA, BEN)
  const addOutboxFileToQueue = vi.fn()
  Object.assign(ben.session, { dicomBridgeStore: { addOutboxFileToQueue } })
  const archive = await makeSeries('study', [makeImage('first')])
  const failing = fail()
  // The mock may have been called before, so the number is noted first and only an increase counts
  // as proof that the check ran into the failure.
  const calls = failing.mock.calls.length
  const id = await anna.write([BEN], [archive])
  await world.settle()
  expect([failing.mock.calls.length > calls, ben.holds(archive)]).toEqual([true, true])
  expect(addOutboxFileToQueue.mock.calls).toEqual([[archive.hash, expect.stringContaining(id)]])
  expect(sentTypes().filter(type => type === PeerMessageType.FileSegmentStart)).toHaveLength(1)
})

it('an archive that its reader can not check is not here, until the check comes to an end', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const archive = await makeSeries('study', [makeImage('first')])
  const digest = vi.spyOn(MediaService, 'getSha256FromBlob').mockResolvedValue(null)
  const id = await anna.write([BEN], [archive])
  // A second call shows that the check was tried again after the first had given no result.
  await world.until(() => digest.mock.calls.length > 1)
  await world.rest()
  const [record] = await ben.db.File.read.byMessageId(id)
  const file = new MessageFileViewModel(0, record, {} as HTMLElement, ben.session)
  // The end of the receiving is led to this view model, so it learns of the finished check as an
  // open chat would.
  Object.assign(ben.session.chatStore, { handleFileReceivingStopped: file.handleReceivingStopped })
  // Asks in three ways whether the file is here: by the view model's flag, by its directory, and
  // by whether the viewer gets a source for it. All three have to agree, though the bytes are on
  // the disk the whole time.
  const look = async () => {
    await file.initialize()
    return [file.oExist, file.oDir !== null, !!(await getChatSource(ben.session.db, record, 1)).srcs[0]]
  }
  expect([ben.holds(archive), await look()]).toEqual([true, [false, false, false]])
  const arrive = vi.spyOn(ben.session.communicationStore.incomingFiles, 'onArrival' as never)

  digest.mockRestore()
  // mockRestore puts the original function back, so the world has to follow it anew before it can
  // settle. The bracket notation reaches a member that TypeScript would not allow with a dot.
  world['follow'](MediaService, 'getSha256FromBlob', MediaService.getSha256FromBlob)
  await world.settle()
  await vi.waitUntil(() => file.oExist)
  expect(await look()).toEqual([true, true, true])
  expect(arrive).toHaveBeenCalled() // mails may wait for it
})

it.each(['sent', 'quoted'])(
  'studies of a message that was %s, and could not be checked, are on all own devices after the next start, though nobody sends them again',
  async way => {
    const [anna, ben, phone] = [await world.addDevice(ANNA), await world.addDevice(BEN), await world.addDevice(BEN)]
    // The phone gets its copies from this device, so the archive can reach it only after the
    // device itself counts the file as here.
    ben.roles = { copies: [phone.deviceId] }
    for (const device of [anna, ben, phone]) await device.start()
    const archive = await makeSeries('study', [makeImage('first')])
    const isQuoted = way === 'quoted'
    const id = randomUUID()
    const payload = makePayload({ id }, [archive], isQuoted)
    const carrier = makePayload({ linkedId: id })
    // A quoted message is asked for only after a message that links to it. The carrier has that
    // link, and it is announced again on the second connection.
    const carry = async ({ ask }: ReturnType<typeof forge>) => isQuoted && ask(carrier.message.id)
    const first = forge(world, anna, ben)
    await carry(first)
    if (isQuoted) await first.say(PeerMessageType.MessageContent, { payload: carrier })
    await first.ask(id, [archive.hash], isQuoted)
    await first.say(PeerMessageType.MessageContent, { payload })
    await world.settle()
    expect([!!(await phone.read(id)), phone.holds(archive)]).toEqual([true, false]) // its copy has ended
    const digest = vi.spyOn(MediaService, 'getSha256FromBlob').mockResolvedValue(null)
    // On a second connection the archive follows as a single segment. By then the text is stored
    // and has been copied to the phone, so no running job is left that would take the file along.
    const later = forge(world, anna, ben)
    await carry(later)
    await later.ask(id, [archive.hash], isQuoted)
    await later.sendSegment(archive.hash, 0, archive.bytes)
    await world.until(() => digest.mock.calls.length > 0)
    await world.rest()
    // The sender stays off from here on. Whatever the receiver and its phone get later must come
    // from the bytes that are on the disk already.
    anna.kill()
    ben.kill()
    digest.mockRestore()
    world['follow'](MediaService, 'getSha256FromBlob', MediaService.getSha256FromBlob)
    await ben.start()
    const [addOutboxFileToQueue, handleFileReceivingStopped] = [vi.fn(), vi.fn()]
    // The listeners are set after the restart, on the session that checkLeftFiles is given.
    Object.assign(ben.session, { dicomBridgeStore: { addOutboxFileToQueue } })
    Object.assign(ben.session.chatStore, { handleFileReceivingStopped })
    const { db } = ben.session
    const isHere = async () => db.hasFile((await db.File.read.byMessageId(id))[0])
    // The bytes have outlived the restart, but the record does not count them as here, because
    // their check had no result.
    expect([ben.holds(archive), await isHere()]).toEqual([true, false])
    await checkLeftFiles(ben.session)
    expect(await isHere()).toBe(true)
    expect(handleFileReceivingStopped).toHaveBeenCalledWith(archive.hash)
    expect(addOutboxFileToQueue).toHaveBeenCalledWith(archive.hash, id)
    await world.until(() => phone.holds(archive))
  },
)

it('an archive of images is known by its images', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const archive = await makeSeries('study', ['first', 'second', 'third'].map(makeImage))
  // The same bytes under a name that does not fit them. Its images are intact, so only the
  // comparison of their hash with the name can expose it.
  const forged = { ...archive, id: randomUUID(), hash: 'f'.repeat(64) }
  await anna.write([BEN], [archive, forged])
  const hasRefused = () =>
    vi.mocked(console.error).mock.calls.some(([, reason]) => String(reason).includes(forged.hash))
  await world.until(hasRefused)
  expect([ben.holds(archive), ben.holds(forged)]).toEqual([true, false])
})

it('what could not be checked before the app ended is checked after its next start', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const forged = { ...(await makeSeries('study', [makeImage('first')])), hash: 'f'.repeat(64) }
  // The device ends just as it is about to delete the wrong file, which leaves the file on the
  // disk without a verdict that lasts.
  ben.onDiskStep = ({ name }) => {
    if (name === 'deleteFile') ben.kill()
  }
  await anna.write([BEN], [forged])
  await world.until(() => !ben.isRunning)
  expect(ben.holds(forged)).toBe(true)
  // Without this the hook would end the device again at the next deletion, and the file would
  // stay.
  ben.onDiskStep = () => undefined
  await ben.start()
  await world.until(() => !ben.holds(forged))
})

it('what others quote is no message: the own one of its author stands beside it', async () => {
  const [anna, clara, ben] = await start(ANNA, CLARA, BEN)
  // Clara's own message is held back until the quotation is stored. This order makes the plain id
  // taken before its author delivers.
  clara.session.jobsManagerStore.updateBusy(true)
  const id = await clara.write([BEN], [], { html: 'What Clara wrote' })
  const { ask, say } = forge(world, anna, ben)
  const carrier = makePayload({ linkedId: id })
  await ask(carrier.message.id)
  await say(PeerMessageType.MessageContent, { payload: carrier })
  // Neither a quotation that nothing links to nor a request on another connection may make the
  // receiver forget the link that the carrier has brought.
  await ask(randomUUID(), [], true) // nothing links to this one
  await forge(world, anna, ben).ask(randomUUID()) // another message comes in between
  await ask(id, [], true)
  // Anna may bring a text with Clara as its sender here because it comes as a quotation. It is
  // stored as a child and so is not taken for a message from Clara.
  await say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: CLARA }, [], true) })
  expect(await ben.read(id)).toMatchObject({ eHtml: 'forged', child: true, read: false })

  clara.session.jobsManagerStore.updateBusy(false)
  await world.settle()
  const own = { eHtml: 'What Clara wrote', senderId: CLARA, read: false, child: false }
  // The plain id belongs to the quotation, so the real message is stored under an id bound to its
  // sender and overwrites nothing.
  expect(await ben.read(bindId(CLARA, id))).toMatchObject(own)
})

it('the other own devices have it too, read or unread as here', async () => {
  const anna = await world.addDevice(ANNA)
  const [desk, phone, tablet] = [await world.addDevice(BEN), await world.addDevice(BEN), await world.addDevice(BEN)]
  // The desk is the centre: it copies to the phone and the tablet, and those two copy only to the
  // desk. A change made on the phone therefore needs two steps to reach the tablet, from phone to
  // desk and from desk to tablet.
  desk.roles = { copies: [phone.deviceId, tablet.deviceId], transmitter: desk.deviceId }
  phone.roles = tablet.roles = { copies: [desk.deviceId], transmitter: desk.deviceId }
  for (const device of [anna, desk, phone, tablet]) await device.start()
  const file = await makeFile(20, 1)
  const [read, unread] = [await anna.write([BEN], [file]), await anna.write([BEN])]
  await world.settle()
  expect(phone.holds(file)).toBe(true)
  expect(await phone.read(read)).toMatchObject({ senderId: ANNA, read: false })
  world.network.frames.length = 0
  await phone.session.communicationStore.updateMessageRead(read, true)
  await world.settle()
  for (const device of [desk, phone, tablet]) {
    expect([(await device.read(read))?.read, (await device.read(unread))?.read]).toEqual([true, false])
  }
  // The transmitting device passes it on; nobody sends it back.
  expect(sentTypes().filter(type => type === PeerMessageType.MessageStatus)).toHaveLength(2)
  // Both messages are announced once, on the desk. The copies on the other two devices arrive
  // without an announcement.
  expect([desk, phone, tablet].map(({ announced }) => announced.length)).toEqual([2, 0, 0])
})

it('who was away for a day gets it once, though the sender was started anew', async () => {
  const anna = await world.addDevice(ANNA)
  const ben = await world.addDevice(BEN)
  await anna.start()
  const file = await makeFile(20, 1)
  const id = await anna.write([BEN], [file])
  // Ben's device exists but has not been started, so the delivery stays open. The restart of the
  // sender falls in the middle of the 24 hours, and its job has to survive that.
  await world.pass(12 * HOUR)
  anna.kill()
  await anna.start()
  await world.pass(12 * HOUR)
  await ben.start()
  await world.settle()
  expect(ben.holds(file)).toBe(true)
  expect(ben.announced).toHaveLength(1)
  // Exact equality holds only if the clock stands still between the delivery and this line.
  expect((await anna.db.MessageReceiver.read.byMessageId(id))[0].deliverTime).toBe(Date.now())
})

it('another own device delivers, with what reaches it late and with the linked message, to the addressee only', async () => {
  const phone = await world.addDevice(ANNA)
  const desk = await world.addDevice(ANNA)
  const [ben, clara] = [await world.addDevice(BEN), await world.addDevice(CLARA)]
  phone.roles = desk.roles = { transmitter: desk.deviceId }
  for (const device of [phone, desk, ben]) await device.start()
  const [file, linkedFile] = [await makeFile(2 * FILE_SEGMENT_SIZE, 1, 'thumb'), await makeFile(9, 2)]
  const linkedId = await phone.write([CLARA], [linkedFile])
  // Clara starts after the job for her has been dropped, so her empty database at the end shows
  // that the linked message went to Ben alone.
  await phone.forgetJobs(linkedId)
  await clara.start()

  // The file stays on its way until Ben has the text.
  const late: (() => void)[] = []
  let isHeldUp = true
  world.network.carry = ({ data, to }, pass) => {
    const isSegment = typeof data === 'string' && data.includes(PeerMessageType.FileSegmentStart)
    // Once a frame is held back, every later one for the same end waits as well. Otherwise the
    // bytes could overtake the segment start that announces them.
    if (isHeldUp && to.owner.deviceId === phone.deviceId && (isSegment || late.length)) late.push(pass)
    else pass()
  }
  const delivered: boolean[] = []
  // Notes at the moment of the report whether Ben has both files. A look at the end alone would
  // miss a report that came too early.
  desk.onDelivered = () => delivered.push(ben.holds(file) && ben.holds(linkedFile))
  const id = await phone.write([BEN], [file], { linkedId })
  await world.until(() => ben.announced.length > 0)
  // The flag falls before the held frames are let go, so frames that are carried meanwhile pass
  // directly and do not join the array that is being walked through.
  isHeldUp = false
  for (const pass of late) pass()
  await world.settle()

  expect([ben.holds(file), ben.holds(linkedFile)]).toEqual([true, true])
  expect(delivered).not.toContain(false)
  expect(await ben.read(linkedId)).toMatchObject({ child: true, senderId: ANNA })
  expect((await phone.db.MessageReceiver.read.byMessageId(id))[0]).toMatchObject({ deliverTime: expect.any(Number) })
  expect(await clara.db.Message.read.hasAnyRow()).toBe(false)
})

it('a delivery that is tried again has failed on no other own device any more', async () => {
  const [phone, tablet] = [await world.addDevice(ANNA), await world.addDevice(ANNA)]
  phone.roles = { copies: [tablet.deviceId] }
  for (const device of [phone, tablet]) await device.start()
  // Ben has no device in this world, so the job can not finish and is still there to be failed and
  // created again.
  const id = await phone.write([BEN])
  const readStatus = async () => (await tablet.db.MessageReceiver.read.byMessageId(id))[0].deliverStatus
  const { failAllJobs, recreateAllFailedJobs } = phone.session.jobsManagerStore
  await world.until(() => phone.jobsCount === 1)
  failAllJobs()
  await world.settle()
  expect(await readStatus()).toBe('Failed')
  recreateAllFailedJobs()
  await world.until(() => phone.jobsCount === 1)
  expect(await readStatus()).toBeUndefined()
})

it('nothing counts as being received once its sender has gone', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const told: string[] = []
  Object.assign(ben.session.chatStore, {
    handleFileSegmentReceived: () => told.push('progress'),
    handleFileReceivingStopped: () => told.push('end'),
  })
  // The first progress is told before the sender is killed, so it goes while a later segment is
  // being written. One progress must then be followed by exactly one end and nothing more.
  ben.onDiskStep = ({ name }) => {
    if (name === 'writeSegment' && told.length) anna.kill()
  }
  await anna.write([BEN], [await makeFile(4 * FILE_SEGMENT_SIZE, 1)]) // the last one has not left yet
  await world.until(() => !anna.isRunning)
  await world.rest()
  expect(told).toEqual(['progress', 'end'])
})

it('a file of which its reader has all segments, but which was never put together, is not taken for delivered', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const file = await makeFile(2 * FILE_SEGMENT_SIZE, 1)
  // For a file of two segments, 2 as the next one means that 0 and 1 are there and nothing is
  // missing. The answer is given once, so a sender that does not take it for a delivery gets the
  // real one when it asks again.
  vi.spyOn(ben.session.communicationStore.incomingFiles, 'getNextSegment').mockResolvedValueOnce(2)
  await anna.write([BEN], [file])
  await world.settle()
  expect(ben.holds(file)).toBe(true)
})

it('what was deleted during its delivery does not come back', async () => {
  const [anna, ben] = await start(ANNA, BEN)
  const file = await makeFile(3 * FILE_SEGMENT_SIZE, 1)
  // Frames from number 100 on are lost, not delayed, because pass is not called for them. This
  // stops the delivery with some segments stored and the file unfinished.
  world.network.carry = ({ number }, pass) => number < 100 && pass()
  const id = await anna.write([BEN], [file])
  await world.until(() => segmentsOf(ben).length > 0)
  await ben.session.communicationStore.deleteMessage(id, false)
  // With the line open again the sender can go on with its job, and this is where a deleted
  // message could return.
  world.network.carry = (_, pass) => pass()
  await world.settle()
  expect(await ben.read(id)).toBeNull()
  expect(ben.stored.files.size).toBe(0)
})

it('messages that link in a circle are deleted, and that ends', async () => {
  const [ben] = await start(BEN)
  const ids = [randomUUID(), randomUUID()]
  for (const [i, id] of ids.entries()) {
    // The rows are written directly into the database, each linking to the other through ids[1 -
    // i]. A deletion that follows links without noticing where it has been would not end.
    const message = { id, type: MessageType.Editor, senderId: ANNA, createdAt: 1, savedAt: 1, draft: false, read: true }
    await ben.db.Message.create([], { ...message, linkedId: ids[1 - i] }, [])
  }
  await ben.session.communicationStore.deleteMessage(ids[0], true)
  expect(await Promise.all(ids.map(ben.read))).toEqual([null, null])
})

it('an old failure is no news of a message that has come through', async () => {
  const [anna] = await start(ANNA)
  const id = await anna.write([BEN, CLARA])
  const { updateMessageReceiversStatuses, updateMessageReceiversDelegated } = anna.session.communicationStore
  // A number is the time of delivery, null leaves the receiver open, and false reports a failure.
  // The failure that follows may touch only Clara, since Ben has a time already.
  await updateMessageReceiversStatuses(id, { [BEN]: 1000, [CLARA]: null })
  await updateMessageReceiversStatuses(id, { [BEN]: false, [CLARA]: false })
  expect(await anna.db.MessageReceiver.read.byMessageId(id)).toMatchObject([
    { contactId: BEN, deliverTime: 1000 },
    { contactId: CLARA, deliverStatus: 'Failed' },
  ])
  // The receiver of a mail is found by address and has no contact id, so the same rule is tried a
  // second time on that path.
  const [mail, email] = [{ ...(await anna.db.Message.read.single(id))!, id: 'mail' }, 'ben@example.org']
  await anna.db.Message.create([], mail, [{ messageId: mail.id, listType: ListType.To, email }])
  await updateMessageReceiversStatuses(mail.id, { [email]: 1000 })
  await updateMessageReceiversStatuses(mail.id, { [email]: false })
  expect(await anna.db.MessageReceiver.read.byMessageId(mail.id)).toMatchObject([{ email, deliverTime: 1000 }])
  expect((await anna.db.MessageReceiver.read.byMessageId(mail.id))[0].deliverStatus).toBeUndefined()
  // Passing the message on to another device may not wipe out what is known: Ben stays without a
  // status and Clara stays failed.
  await updateMessageReceiversDelegated(id)
  const statuses = (await anna.db.MessageReceiver.read.byMessageId(id)).map(({ deliverStatus }) => deliverStatus)
  expect(statuses).toEqual([undefined, 'Failed'])
})

it('who forwards a message before its file has come sends the file later; until then it is not delivered', async () => {
  const [anna, ben, clara] = await start(ANNA, BEN, CLARA)
  const file = await makeFile(20, 1, 'thumb')
  let hasForwarded = false
  let id = ''
  world.network.carry = ({ data, from }, pass) => {
    const isFile = from.owner.userId === BEN && typeof data === 'string' && data.includes('FileSegmentStart')
    // The first segment start is swallowed, which leaves Ben with the text but not the file. The
    // flag is set before the forwarding begins, so frames sent meanwhile pass and the forwarded
    // message can get through.
    if (!isFile || hasForwarded) return pass()
    world.network.cut()
    hasForwarded = true
    anna.kill()
    void ben.db.Message.read.idsByChat(ANNA).then(async ([quoted]) => {
      id = await ben.write([CLARA], [], { linkedId: quoted.id })
    })
  }
  await anna.write([BEN], [file])
  await world.until(() => clara.announced.length > 0)
  await world.pass(1000)
  const [{ deliverTime }] = await ben.db.MessageReceiver.read.byMessageId(id)
  // Clara has read the text by now, but the message may not count as delivered while the file it
  // quotes is missing on the way to her.
  expect([deliverTime, clara.holds(file)]).toEqual([undefined, false])
  expect(ben.session.jobsManagerStore.pendingChannels.get(CLARA)?.cHindrance).toBe(Hindrance.Incomplete)
  await anna.start()
  await world.settle()
  expect(clara.holds(file)).toBe(true)
  expect(await ben.db.MessageReceiver.read.byMessageId(id)).toMatchObject([{ deliverTime: expect.any(Number) }])
})

it('who answers somebody before their file has come brings it to the device on which they read the answer', async () => {
  const [anna, phone, ben] = await start(ANNA, ANNA, BEN)
  const file = await makeFile(20, 1)
  let hasAnswered = false
  let id = ''
  world.network.carry = ({ data, from }, pass) => {
    const isFile = from.owner.userId === BEN && typeof data === 'string' && data.includes('FileSegmentStart')
    if (!isFile || hasAnswered) return pass()
    hasAnswered = true
    // The device that has the file goes off, so the answer reaches the other device of the same
    // user, which does not have it.
    anna.kill()
    void ben.db.Message.read.idsByChat(ANNA).then(async ([quoted]) => {
      id = await ben.write([ANNA], [], { linkedId: quoted.id })
    })
  }
  await anna.write([BEN], [file])
  await world.until(() => phone.announced.length > 0)
  await world.pass(1000)
  const readTime = async () => (await ben.db.MessageReceiver.read.byMessageId(id))[0].deliverTime
  expect([await readTime(), phone.holds(file)]).toEqual([undefined, false])
  anna.kill()
  phone.kill()
  // Only the device with the file is back at first, so Ben gets it from there. It is gone again
  // before the rest is awaited, which leaves Ben as the one who can bring the file to the phone.
  await anna.start()
  await world.until(() => ben.holds(file))
  await phone.start()
  anna.kill()
  await world.settle()
  expect([await readTime(), phone.holds(file)]).toEqual([expect.any(Number), true])
})

it.each(['there', 'away'])(
  'an answer that was read counts as delivered though a file of its reader never comes, who is %s at last',
  async place => {
    const [anna, phone, ben] = await start(ANNA, ANNA, BEN)
    let id = ''
    world.network.carry = ({ data, from }, pass) => {
      const isFile = from.owner.userId === BEN && typeof data === 'string' && data.includes('FileSegmentStart')
      if (!isFile || id) return pass()
      // Any text that is not empty closes the hook at once. The real id comes only when the answer
      // has been written, and until then further segments would start more answers.
      id = 'being written'
      anna.kill()
      void ben.db.Message.read.idsByChat(ANNA).then(async ([quoted]) => {
        id = await ben.write([ANNA], [], { linkedId: quoted.id })
      })
    }
    await anna.write([BEN], [await makeFile(20, 1)])
    await world.until(() => phone.announced.length > 0)
    await world.pass(1000)
    const read = async () => (await ben.db.MessageReceiver.read.byMessageId(id))[0]
    expect((await read()).deliverTime).toBeUndefined()
    // The waiting has to end in both cases, with the reader connected and with the reader gone.
    if (place === 'away') phone.kill()
    // Setting the time moves the clock by three days without running the timers in between. The
    // quarter of an hour that passes afterwards lets due timers run and see how old the message
    // is.
    vi.setSystemTime(Date.now() + 72 * HOUR)
    await world.pass(HOUR / 4)
    await world.rest()
    // The text was read long ago, so the missing file no longer keeps the message open after this
    // time.
    expect(await read()).toMatchObject({ deliverTime: expect.any(Number) })
  },
)
