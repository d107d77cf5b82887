/*
 * Lets devices speak under ids, hashes and names that belong to others, and checks what their
 * readers then store and show. Ordinary traffic is written with `write` and carried out by
 * `world.settle`; made-up traffic goes through `forge`, often by way of `bring`, which asks for a
 * message first and sends its content afterwards. Holding a device's jobs decides who speaks
 * first. Results are often read back by sender, because a device may keep a message under another
 * id than the one it was sent with.
 */
import { randomUUID } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { PDF_MIME, ThumbKind } from 'src/core/media/file-types'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType, ListType } from 'src/core/records/record-enums'
import { MessageFileViewModel } from '../chat/message-file-view-model'
import { getTextDigest } from '../communication/bound-ids'
import { MAX_ATTACHMENT_SIZE } from '../communication/size-check'
import { FILE_SEGMENT_SIZE, PeerMessageType } from './peer-messages'
import { makeFile, placeFiles, setUpWorld, type TestDevice, type TestFile, type TestWorld } from './test-delivery'
import { forge, makePayload } from './test-forgery'

/**
 * Ben has two devices here, the others one each, so what reaches `ben` can also be followed to his
 * phone.
 */
const [ANNA, BEN, CLARA, DORA] = ['1000000000000001', '2000000000000002', '3000000000000003', '4000000000000004']
const HOUR = 3_600_000

let world: TestWorld
let anna: TestDevice
let ben: TestDevice
/** Ben's other device. */
let phone: TestDevice
let clara: TestDevice
let dora: TestDevice

setUpWorld(async created => {
  world = created
  const add = (userId: string) => world.addDevice(userId)
  ;[anna, ben, phone, clara, dora] = [
    await add(ANNA),
    await add(BEN),
    await add(BEN),
    await add(CLARA),
    await add(DORA),
  ]
  // Each of Ben's devices copies to the other, and both name `ben` as the transmitter: what the
  // phone writes leaves through him. The roles are set before the devices start, as `restart` does
  // further down.
  ben.roles = { copies: [phone.deviceId], transmitter: ben.deviceId }
  phone.roles = { copies: [ben.deviceId], transmitter: ben.deviceId }
  for (const device of [anna, ben, phone, clara, dora]) await device.start()
})

/** What a device has of one person. */
async function readFrom(device: TestDevice, senderId: string) {
  // A chat holds both sides of a talk, so the user's own messages are filtered out by their
  // sender.
  const ids = await device.db.Message.read.idsByChat(senderId)
  const messages = await Promise.all(ids.map(async ({ id }) => (await device.read(id))!))
  return messages.filter(message => message.senderId === senderId)
}
const textsFrom = async (device: TestDevice, senderId: string) =>
  (await readFrom(device, senderId)).map(({ eHtml }) => eHtml)

/** Anna's message waits at hers while others speak. */
async function hold(write: () => Promise<string>) {
  // The id is known as soon as the message is written, though nothing leaves before `release` is
  // called. That gives a test time to let somebody else use the same id first.
  anna.session.jobsManagerStore.updateBusy(true)
  const id = await write()
  return { id, release: () => anna.session.jobsManagerStore.updateBusy(false) }
}

/**
 * The payloads of one call go over one line to `ben`, in the order given. Files are only named, by
 * hash in the question and by record in the content; their bytes are not sent, so a test that
 * needs them has to call `sendSegment` itself.
 */
async function bring(from: TestDevice, ...payloads: ReturnType<typeof makePayload>[]) {
  const { ask, say } = forge(world, from, ben)
  for (const payload of payloads) {
    await ask(
      payload.message.id,
      payload.files.map(({ hash }) => hash),
      payload.child,
    )
    await say(PeerMessageType.MessageContent, { payload })
  }
}

// Clara's message arrives first under the id that Anna's already has at home. Both must end up
// side by side, which works only if a message is told apart by its sender as well as by its id.
it("a message under the id of somebody else's takes nobody's place, on no device", async () => {
  const { id, release } = await hold(() => anna.write([BEN], [], { html: 'from Anna' }))
  await bring(clara, makePayload({ id, senderId: CLARA, eHtml: 'from Clara' }))
  release()
  await world.settle()
  for (const device of [ben, phone]) {
    expect([await textsFrom(device, ANNA), await textsFrom(device, CLARA)]).toEqual([['from Anna'], ['from Clara']])
  }

  // Read back instead of using `id`, since Ben's device may keep Anna's message under another one.
  const [received] = await readFrom(ben, ANNA)
  await ben.session.communicationStore.updateMessageRead(received.id, true)
  const answerId = await ben.write([ANNA], [], { linkedId: received.id })
  await world.settle()
  // A link is right when it leads to the reader's own record. On the phone that is whatever id the
  // phone gave Anna's message, at Anna's the id she wrote it under, so links have to be translated
  // on the way.
  expect((await phone.read(answerId))?.linkedId).toBe((await readFrom(phone, ANNA))[0].id)
  // The mark of having been read must travel with the sender too, or the phone would set it on
  // Clara's message.
  expect([(await readFrom(phone, ANNA))[0].read, (await readFrom(phone, CLARA))[0].read]).toEqual([true, false])
  expect((await anna.read(answerId))?.linkedId).toBe(id)
  expect(await anna.read(id)).toMatchObject({ eHtml: 'from Anna', child: false })
})

// The deletion has to be remembered for Clara's message and not for the bare id. Remembered by id
// alone it would keep Anna's away; not remembered at all, the second `bring` would put Clara's
// back.
it("who deletes a message still gets somebody else's with the same id, and not the deleted one", async () => {
  const { id, release } = await hold(() => anna.write([BEN], [], { html: 'from Anna' }))
  const forged = makePayload({ id, senderId: CLARA })
  await bring(clara, forged)
  await ben.session.communicationStore.deleteMessage((await readFrom(ben, CLARA))[0].id, false)
  release()
  await world.settle()
  await bring(clara, forged)
  expect([await textsFrom(ben, ANNA), await textsFrom(ben, CLARA)]).toEqual([['from Anna'], []])
})

it('a message from the future is no newer than its arrival', async () => {
  // 1e12 milliseconds are more than 31 years. Kept as told, the message would stand behind
  // everything written until then.
  await bring(clara, makePayload({ senderId: CLARA, createdAt: Date.now() + 1e12 }))
  // Comparing with the exact time works because the clock of the test stands still between arrival
  // and check.
  expect((await readFrom(ben, CLARA))[0].createdAt).toBe(Date.now())
})

it('a file is shown under its name as it is written', async () => {
  const payload = makePayload({ senderId: CLARA }, [await makeFile(5, 1)])
  // U+202E turns the direction of what follows, so this name would be displayed as
  // "report_exe.pdf" though it ends in ".exe". The mark has to be gone from the stored name.
  payload.files[0].name = 'report_\u202efdp.exe'
  await bring(clara, payload)
  const [{ id }] = await readFrom(ben, CLARA)
  expect((await ben.db.File.read.byMessageId(id))[0].name).toBe('report_fdp.exe')
})

it('what one person quotes is not shown as the quotation of another', async () => {
  const id = randomUUID()
  // The carrier goes before the quotation, as a quotation is kept only where a message already
  // links to it. Both people claim that the quoted text is Anna's and use the same id for it.
  const quote = (senderId: string, eHtml: string) => [
    makePayload({ senderId, linkedId: id }),
    makePayload({ id, senderId: ANNA, eHtml }, [], true),
  ]
  await bring(clara, ...quote(CLARA, 'forged'))
  await bring(dora, ...quote(DORA, 'genuine'))
  // Goes from the answer to its quotation through the stored link, so it doesn't matter under
  // which ids the two texts are kept.
  const quotedBy = async (senderId: string) => ben.read((await readFrom(ben, senderId))[0].linkedId!)
  expect([(await quotedBy(CLARA))?.eHtml, (await quotedBy(DORA))?.eHtml]).toEqual(['forged', 'genuine'])
})

it.each(['nothing', 'something else'])('a quotation is not kept where the message links to %s', async link => {
  const id = randomUUID()
  const carrier = makePayload({ senderId: CLARA, linkedId: link === 'nothing' ? undefined : randomUUID() })
  const quotation = makePayload({ id, senderId: ANNA }, [], true)
  // The quotation is tried twice: here before its carrier is known, and below once more on a new
  // line when the carrier is there. Neither time does the carrier link to it.
  await bring(clara, quotation, carrier)
  const { ask, say } = forge(world, clara, ben)
  await ask(carrier.message.id)
  await ask(id, [], true)
  await say(PeerMessageType.MessageContent, { payload: quotation })
  // The carrier itself must have arrived, otherwise the missing quotation would prove nothing.
  expect([!!(await ben.read(carrier.message.id)), await ben.read(id)]).toEqual([true, null])
})

it.each(['before', 'afterwards'])('what was agreed to stands under it, whatever its author says %s', async time => {
  // Only Dora gets the 5 mg from Clara. Ben is told 50 mg under the same id, either before or
  // after he hears Dora's answer.
  const id = await clara.write([DORA], [], { html: '5 mg' })
  await world.settle()
  const lie = () => bring(clara, makePayload({ id, senderId: CLARA, eHtml: '50 mg' }))
  if (time === 'before') await lie()
  await dora.write([BEN], [], { html: 'Agreed', linkedId: id })
  await world.settle()
  if (time === 'afterwards') await lie()
  await world.settle()
  for (const device of [ben, phone]) {
    const [answer] = await readFrom(device, DORA)
    // Two things are checked at once: the answer leads to the text that Dora saw, and that text
    // doesn't turn up among Clara's messages to Ben, where only the 50 mg stand.
    expect([(await device.read(answer.linkedId!))?.eHtml, await textsFrom(device, CLARA)]).toEqual(['5 mg', ['50 mg']])
  }
})

it('who deletes the text that they have agreed to, before their answer leaves, agrees to no other one', async () => {
  const id = await clara.write([DORA], [], { html: '5 mg' })
  await world.settle()
  await bring(clara, makePayload({ id, senderId: CLARA, eHtml: '50 mg' }))
  // Dora's jobs are held so that the deletion falls between writing the answer and sending it. By
  // then her device can no longer supply the quoted text.
  dora.session.jobsManagerStore.updateBusy(true)
  await dora.write([BEN, CLARA], [], { html: 'Agreed', linkedId: id })
  await dora.session.communicationStore.deleteMessage(id, false)
  dora.session.jobsManagerStore.updateBusy(false)
  await world.settle()
  const readLinked = async (device: TestDevice) => device.read((await readFrom(device, DORA))[0].linkedId!)
  // Ben knows only the 50 mg under this id, so his link has to lead nowhere rather than to them.
  // Clara still has her own 5 mg, which is what was agreed to, so there the link works.
  expect([await readLinked(ben), (await readLinked(clara))?.eHtml]).toEqual([null, '5 mg'])
})

it.each([
  { before: [], afterwards: ['50 mg'] },
  { before: ['Hello', '50 mg'], afterwards: [] },
])('an agreement whose text is still to come stands over no other one (%j)', async ({ before, afterwards }) => {
  const id = randomUUID()
  // Asks with a digest of the text, which `bring` doesn't give, so that Ben can tell the texts
  // under one id apart before their content comes.
  const tell = async (eHtml: string) => {
    const { say } = forge(world, clara, ben)
    const request = { delegation: false, child: false, messageId: id, filesHashes: [] }
    await say(PeerMessageType.MessageRequest, { ...request, digest: await getTextDigest({ eHtml }, []) })
    await say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: CLARA, eHtml }) })
  }
  for (const text of before) await tell(text)
  const carrier = makePayload({ senderId: DORA, eHtml: 'Agreed', linkedId: id })
  // The carrier names the author and the digest of the text that was meant. That text, 5 mg, is
  // never sent, so whatever else Clara tells under the id, before or later, must not fill the gap.
  carrier.linked = { senderId: CLARA, digest: await getTextDigest({ eHtml: '5 mg' }, []) }
  await bring(dora, carrier)
  for (const text of afterwards) await tell(text)
  const [{ linkedId }] = await readFrom(ben, DORA)
  expect(await ben.read(linkedId!)).toBeNull()
  // The other texts must still arrive as ordinary messages. Sets are compared because their order
  // says nothing here.
  expect(new Set(await textsFrom(ben, CLARA))).toEqual(new Set([...before, ...afterwards]))
})

// Each row departs from the file of the agreement in one respect: its bytes, its type or its name.
// A comparison of the words alone would miss all three, and one of the hashes would miss the last
// two.
it.each([
  ['no other file', () => makeFile(5, 2)],
  ['no other reading of the file', async () => ({ ...(await makeFile(5, 1)), type: PDF_MIME })],
  ['no other name of the file', async () => ({ ...(await makeFile(5, 1)), name: '50 mg' })],
])('under an agreement to a file stands %s that its author has sent with the same words', async (_, makeOther) => {
  const file = await makeFile(5, 1)
  const html = `May he have this? <span data-file="${file.id}"></span>`
  const id = await clara.write([DORA], [file], { html })
  await world.settle()
  // The id of the agreed file is put back, so that the placeholder in the text fits and the words
  // are the same to the letter.
  await bring(clara, makePayload({ id, senderId: CLARA, eHtml: html }, [{ ...(await makeOther()), id: file.id }]))
  await dora.write([BEN], [], { html: 'Agreed', linkedId: id })
  await world.settle()
  for (const device of [ben, phone]) {
    const [answer] = await readFrom(device, DORA)
    const files = await device.db.File.read.byMessageId(answer.linkedId!)
    expect(files).toMatchObject([{ hash: file.hash, type: file.type, name: 'file' }])
  }
})

// In the first row the preview that Clara sends to Ben is the one Dora answered, and the tile
// shows it under a blob address. In the second it differs, so the address stays empty and the tile
// says that the file looks other.
it.each([
  ['the preview that was answered', '5 mg', 'blob:'],
  ['no other one that its author has sent', '50 mg', ''],
])('under an agreement to a file stands %s', async (_, other, address) => {
  // The bytes of the two files are equal and so is their hash; only the previews differ. The check
  // therefore can't rest on the hash of the file.
  const [file, told] = [await makeFile(5, 1, '5 mg'), await makeFile(5, 1, other)]
  const html = placeFiles('May he have this?', [file])
  const id = await clara.write([DORA], [file], { html })
  await world.settle()
  const payload = makePayload({ id, senderId: CLARA, eHtml: html }, [{ ...told, id: file.id }])
  // Announces that a preview belongs to the file.
  payload.files[0].thumb = ThumbKind.Thumb
  const { ask, say, sendSegment } = forge(world, clara, ben)
  await ask(id, [`${file.hash}-thumb`, file.hash])
  await say(PeerMessageType.MessageContent, { payload })
  // Ben gets preview and file straight from Clara before Dora's answer reaches him, so what he has
  // stored is not what Dora saw in the second row.
  await sendSegment(`${file.hash}-thumb`, 0, new TextEncoder().encode(other))
  await sendSegment(file.hash, 0, file.bytes)
  await world.settle()
  await dora.write([BEN], [], { html: 'Agreed', linkedId: id })
  await world.settle()

  const [{ linkedId, linked }] = await readFrom(ben, DORA)
  expect(linkedId).toBe(id)
  const [record] = await ben.db.File.read.byMessageId(id)
  // What the preview looked like to Dora comes with her answer as `linked.looks`. The tile needs
  // it to notice a difference, as the stored record belongs to Clara's message and knows nothing
  // of the agreement.
  const tile = new MessageFileViewModel(0, record, {} as HTMLElement, ben.session, linked?.looks)
  await tile.initialize()
  expect([tile.oThumbnail?.slice(0, 5) ?? '', tile.oLooksOther]).toEqual([address, !address])
})

it('an own device that was told something else delivers what the user has agreed to', async () => {
  const id = randomUUID()
  const own = [ben, phone].map(({ session }) => session.jobsManagerStore)
  // While both are held, neither device can tell the other what it has heard. Each then has a text
  // of its own under the same id when the answer is written.
  for (const jobs of own) jobs.updateBusy(true)
  await bring(clara, makePayload({ id, senderId: CLARA, eHtml: '50 mg' }))
  const toPhone = forge(world, clara, phone)
  await toPhone.ask(id)
  await toPhone.say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: CLARA, eHtml: '5 mg' }) })
  // Written on the phone, which shows 5 mg, but delivered by `ben`, who holds 50 mg. The phone has
  // to hand over the quoted text too, or Dora would get the wrong one.
  const answerId = await phone.write([DORA], [], { html: 'Agreed', linkedId: id })
  for (const jobs of own) jobs.updateBusy(false)
  await world.settle()
  for (const device of [ben, phone, dora]) {
    const answer = await device.read(answerId)
    expect((await device.read(answer!.linkedId!))?.eHtml).toBe('5 mg')
  }
})

// The numbers in `order` are places in `own`, 0 for `ben` and 1 for the phone; the last value is
// the time in milliseconds that passes after each release. With 0 both are let go before anything
// else happens.
it.each([
  ['at the same time', [0, 1], 0],
  ['one after the other', [0, 1], 60_000],
  ['the other way round', [1, 0], 60_000],
])(
  'two answers to texts that somebody tells under one id each stand under their own, sent %s',
  async (_, order, wait) => {
    const id = randomUUID()
    const own = [ben, phone].map(({ session }) => session.jobsManagerStore)
    for (const jobs of own) jobs.updateBusy(true)
    await bring(clara, makePayload({ id, senderId: CLARA, eHtml: '50 mg' }))
    const toPhone = forge(world, clara, phone)
    await toPhone.ask(id)
    await toPhone.say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: CLARA, eHtml: '5 mg' }) })
    // The refusal belongs to the 50 mg that `ben` was told, the consent to the 5 mg on the phone.
    // Should the links be mixed up on any device, the user would seem to have agreed to what they
    // refused.
    const refusalId = await ben.write([DORA], [], { html: 'Never', linkedId: id })
    const consentId = await phone.write([DORA], [], { html: 'Agreed', linkedId: id })
    for (const i of order) {
      // Only now may this device speak. In the last row the phone goes first, so the text of the
      // transmitter gets no advantage from being there earlier.
      own[i].updateBusy(false)
      if (wait) await world.pass(wait)
    }
    await world.settle()
    for (const device of [ben, phone, dora]) {
      const answers = await Promise.all([refusalId, consentId].map(device.read))
      const texts = await Promise.all(answers.map(async answer => (await device.read(answer!.linkedId!))?.eHtml))
      expect(texts).toEqual(['50 mg', '5 mg'])
    }
  },
)

// Three states in which Ben may be before the changes begin: he has Anna's message itself, he
// knows nothing of it, or the carrier has already told him by digest which text it means.
it.each([
  ['that its reader has', true, undefined],
  ['that its reader knows from there only', false, undefined],
  ['that they have named before', false, '5 mg'],
])('nobody changes later what they have quoted of a text %s', async (_, isHeld, named) => {
  const id = isHeld ? await anna.write([BEN], [], { html: '5 mg' }) : randomUUID()
  await world.settle()
  const nameText = async (eHtml: string) => ({ senderId: ANNA, digest: await getTextDigest({ eHtml }, []) })
  const carrier = makePayload({ senderId: CLARA, linkedId: id })
  if (named) carrier.linked = await nameText(named)
  await bring(clara, carrier)
  const shown = new Set<string | undefined>()
  // Each round takes a new line and names author and digest of the text it brings, so a round is
  // correct in itself and can be refused only by comparing it with what came earlier.
  for (const eHtml of ['50 mg', '5 mg', '50 mg']) {
    const { ask, say } = forge(world, clara, ben)
    await ask(carrier.message.id)
    const request = { delegation: false, child: true, messageId: id, filesHashes: [], ...(await nameText(eHtml)) }
    await say(PeerMessageType.MessageRequest, request)
    await say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: ANNA, eHtml }, [], true) })
    const [{ linkedId }] = await readFrom(ben, CLARA)
    shown.add((await ben.read(linkedId!))?.eHtml)
  }
  // A round after which nothing is found is no change of text, so it doesn't count. The size of 1
  // then asks for two things: some text was shown at least once, and it was never replaced by
  // another.
  shown.delete(undefined)
  expect(shown.size).toBe(1)
})

it('of a message that an answered one answers, only those hear who have got it', async () => {
  const id = await ben.write([ANNA, DORA], [], { html: 'Positive' })
  await world.settle()
  const answerId = await anna.write([BEN], [], { linkedId: id })
  await world.settle()
  // Clara gets Anna's answer as a quotation, but she was not among those who got Ben's first
  // message.
  await ben.write([CLARA, DORA], [], { linkedId: answerId })
  await world.settle()
  const known = await Promise.all([phone, dora, clara].map(device => device.read(answerId)))
  // The link inside the quotation would tell Clara that there was an earlier message, so it is
  // left out for her. The phone and Dora have that message and keep the link.
  expect(known.map(message => message?.linkedId)).toEqual([id, id, undefined])
})

it('files with the ids of other files arrive with their message', async () => {
  const file = await makeFile(5, 1)
  const html = `<span data-file="${file.id}"></span>`
  const { release } = await hold(() => anna.write([BEN], [file], { html }))
  // Clara's file has other bytes but the id of Anna's, and it is recorded at Ben's first.
  await bring(clara, makePayload({ senderId: CLARA, eHtml: html }, [{ ...(await makeFile(5, 2)), id: file.id }]))
  release()
  await world.settle()
  for (const device of [ben, phone]) {
    const [message] = await readFrom(device, ANNA)
    const [record] = await device.db.File.read.byMessageId(message.id)
    // The placeholder must name the id under which the record is kept on this device, which need
    // not be Anna's. A text that kept the old id would show Clara's file, or none.
    expect([record.hash, message.eHtml]).toEqual([file.hash, `<span data-file="${record.id}"></span>`])
  }
  expect(phone.holds(file)).toBe(true)
})

// In the first row the file's id also stands in a title, in the second a placeholder joins the id
// of the message to that of the file. If a device had to give the file another id, such texts
// could read differently there than elsewhere.
it.each<[string, (id: string, fileId: string) => string]>([
  ['is in sight', (_, fileId) => `<span title="${fileId}" data-file='${fileId}'></span>`],
  [
    'stands on the same side',
    (id, fileId) => `Left: <span data-file="${fileId}"></span> Right: <span data-file='${id}_${fileId}'></span>`,
  ],
])('a file %s for everybody, whatever else has its id: no text is taken that says otherwise', async (_, write) => {
  const [file, id] = [await makeFile(5, 1), randomUUID()]
  const other = makePayload({ senderId: CLARA }, [file])
  // The first message takes the id of the file, and the second names the same one. Only the first
  // is kept.
  await bring(clara, other, makePayload({ id, senderId: CLARA, eHtml: write(id, file.id) }, [file]))
  expect(await textsFrom(ben, CLARA)).toEqual([other.message.eHtml])
})

/**
 * A preview lies beside its file in the folder of the record, under the hash with "-thumb".
 * Undefined means that no such file is stored there, whatever the record announces.
 */
const previewIn = async (device: TestDevice, messageId: string, { hash }: TestFile) => {
  const record = await device.db.File.read.ofMessage(messageId, hash)
  const content = device.stored.files.get(`${record?.dir}/${hash}-thumb`)
  return content && new TextDecoder().decode(content)
}
const previewOf = async (device: TestDevice, senderId: string, file: TestFile) =>
  previewIn(device, (await readFrom(device, senderId))[0].id, file)
/**
 * Counts the text frames that begin to bring this item, on all lines together. The closing
 * quotation mark belongs to the pattern, so the hash of a file doesn't count its preview.
 */
const countSent = (item: string) =>
  world.network.frames.filter(({ data }) => typeof data === 'string' && data.includes(`{"fileHash":"${item}"`)).length

/**
 * Looks at the whole network rather than at one line, so it has to be called before anybody else
 * answers. Frames that are not text are read as an empty object and drop out.
 */
const lastAnswer = () => {
  const answers = world.network.frames.map(({ data }) => JSON.parse(typeof data === 'string' ? data : '{}'))
  return answers.findLast(({ type }) => type === PeerMessageType.MessageResponse)
}

it('who names a file learns nothing of it, and is not answered with it', async () => {
  // Five bytes more than a segment holds, so the file takes two.
  const file = await makeFile(FILE_SEGMENT_SIZE + 5, 1)
  await anna.write([BEN], [file])
  await world.settle()
  const { ask, say } = forge(world, clara, ben)
  const payload = makePayload({ senderId: CLARA }, [{ ...file, id: randomUUID() }])
  await ask(payload.message.id, [file.hash])
  // 0 asks for the file from its first segment, just as if Ben had none of it. An answer without
  // the hash would tell Clara that he already has it.
  expect(lastAnswer().files).toEqual({ [file.hash]: 0 })
  await say(PeerMessageType.MessageContent, { payload })
  const [named] = await readFrom(ben, CLARA)
  // The empty folder shows that the record is not joined to the content that came from Anna.
  expect(await ben.db.File.read.byMessageId(named.id)).toMatchObject([{ hash: file.hash, dir: '' }])

  // To quote Clara's message, Ben would normally send its files too. Here that would give her
  // Anna's file for no more than its hash, so the link arrives and the file doesn't.
  const answerId = await ben.write([CLARA], [], { linkedId: named.id })
  await world.settle()
  expect([(await clara.read(answerId))?.linkedId, clara.holds(file)]).toEqual([payload.message.id, false])
})

it('an answer does not wait for a file that its reader has not sent for days', async () => {
  await bring(clara, makePayload({ senderId: CLARA }, [await makeFile(5, 1)]))
  ben.kill()
  // Four days pass while Ben's device is not running; the file that Clara named has still not
  // come.
  vi.setSystemTime(Date.now() + 96 * HOUR)
  await ben.start()
  const answerId = await ben.write([CLARA], [], { linkedId: (await readFrom(ben, CLARA))[0].id })
  await world.settle()
  // A time of delivery is set although the quoted message lacks its file.
  expect(await ben.db.MessageReceiver.read.byMessageId(answerId)).toMatchObject([{ deliverTime: expect.any(Number) }])
})

it('each person shows the preview of their own file', async () => {
  // The same bytes with two previews. Storing by hash alone would let the later one replace the
  // earlier one.
  const [ofAnna, ofClara] = [await makeFile(5, 1, 'by Anna'), await makeFile(5, 1, 'by Clara')]
  await clara.write([BEN], [ofClara])
  await world.settle()
  await anna.write([BEN], [ofAnna])
  await world.settle()
  for (const device of [ben, phone]) {
    const previews = [await previewOf(device, ANNA, ofAnna), await previewOf(device, CLARA, ofClara)]
    expect(previews).toEqual(['by Anna', 'by Clara'])
  }
  const [{ id }] = await readFrom(ben, CLARA)
  await ben.session.communicationStore.deleteMessage(id, false)
  // Deleting Clara's message must take her preview and leave what Anna's needs. The two that
  // remain are the file and Anna's preview.
  expect([ben.holds(ofAnna), [...ben.stored.files.keys()].length]).toEqual([true, 2])
})

it('a preview of what somebody else has sent is not taken', async () => {
  const file = await makeFile(5, 1)
  const id = await anna.write([BEN], [file])
  await world.settle()
  await bring(clara, makePayload({ senderId: CLARA, linkedId: id }))
  const { ask, say, sendSegment } = forge(world, clara, ben)
  // This carrier makes Clara's line one that may speak of the quotation, so the preview isn't
  // refused merely for want of a link.
  const carrier = makePayload({ senderId: CLARA, linkedId: id })
  await ask(carrier.message.id)
  await say(PeerMessageType.MessageContent, { payload: carrier })
  await ask(id, [file.hash, `${file.hash}-thumb`], true)
  await sendSegment(`${file.hash}-thumb`, 0, new Uint8Array(5))
  // Anna sent her file without a preview, so undefined is the state before Clara spoke.
  expect(await previewOf(ben, ANNA, file)).toBeUndefined()
})

it('a preview that has been seen stays, whichever device of its sender brings another one', async () => {
  const file = await makeFile(5, 1)
  const other = await world.addDevice(CLARA)
  await other.start()
  const payload = makePayload({ senderId: CLARA }, [file])
  const thumb = `${file.hash}-thumb`
  // Two devices of the same person, so sender and message are equal for both lines and can't
  // decide which preview is taken.
  const [first, second] = [clara, other].map(device => forge(world, device, ben))
  await first.ask(payload.message.id, [thumb])
  await first.say(PeerMessageType.MessageContent, { payload })
  await second.ask(payload.message.id, [thumb])

  const { files } = ben.session.db
  const written: string[] = []
  let end = () => undefined as void
  const storing = new Promise<void>(resolve => (end = resolve))
  // Notes the content before it waits, so `written` also tells of writes that have begun but not
  // ended. The wait keeps the first preview unstored until the second has arrived.
  const writeFile: typeof files.writeFile = async (dir, name, blob) => {
    written.push(await blob.text())
    await storing
    return files.writeFile(dir, name, blob)
  }
  // Only `writeFile` is replaced; the rest of the storage answers as before.
  const get = (target: typeof files, name: keyof typeof files) => (name === 'writeFile' ? writeFile : target[name])
  Object.assign(ben.session.db, { files: new Proxy(files, { get }) })
  await first.sendSegment(thumb, 0, new TextEncoder().encode('5 mg'))
  await second.sendSegment(thumb, 0, new TextEncoder().encode('50 mg'))
  end()
  await world.rest()
  // One entry in `written` means that the second preview was turned away while the first was still
  // being stored, not merely overwritten in the end.
  expect([written, await previewOf(ben, CLARA, file)]).toEqual([['5 mg'], '5 mg'])
})

it("a preview that comes after its message was deleted stands in nobody else's", async () => {
  const file = await makeFile(5, 1, 'by Anna')
  const payload = makePayload({ senderId: CLARA }, [file])
  const thumb = `${file.hash}-thumb`
  const { ask, say } = forge(world, clara, ben)
  await ask(payload.message.id, [thumb])
  await say(PeerMessageType.MessageContent, { payload })
  await say(PeerMessageType.FileSegmentStart, { payload: { fileHash: thumb, segment: 0, isLast: true } })
  // The deletion falls between start and end of the segment. When the end comes, the message for
  // which the preview was asked is gone, and the preview must not wait for the next message with
  // the same file.
  await ben.session.communicationStore.deleteMessage(payload.message.id, false)
  await say(PeerMessageType.FileSegmentEnd)
  await anna.write([BEN], [file])
  await world.settle()
  expect(await previewOf(ben, ANNA, file)).toBe('by Anna')
})

/**
 * Same bytes and hash under a new id, so it counts as another attachment with the same content.
 * Without the second argument it has no preview, even if the original has one.
 */
const copyFile = (file: TestFile, thumb?: string): TestFile => ({ ...file, id: randomUUID(), thumb })

it('who sends back what they got without a preview brings one for themselves only', async () => {
  const file = await makeFile(5, 1)
  // The file goes out without a preview. Both then send it back with one of their own, and neither
  // may show up at the other's message.
  await ben.write([ANNA, CLARA], [file])
  await world.settle()
  await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  await anna.write([BEN], [copyFile(file, 'by Anna')])
  await world.settle()
  for (const device of [ben, phone]) {
    const previews = [await previewOf(device, ANNA, file), await previewOf(device, CLARA, file)]
    expect(previews).toEqual(['by Anna', 'by Clara'])
  }
})

/** Starts Ben's devices anew. */
async function restart(roles: TestDevice['roles']) {
  // Both are stopped before either starts, so none of them meets the other with the old roles.
  for (const device of [ben, phone]) device.kill()
  Object.assign(ben.roles, roles)
  // The phone takes over only the transmitter; what it copies to stays as it is. Roles that are
  // not named keep their value on both.
  Object.assign(phone.roles, { transmitter: roles.transmitter ?? phone.roles.transmitter })
  for (const device of [ben, phone]) await device.start()
}

it("what the user quotes brings their other devices no preview for somebody else's message", async () => {
  const file = await makeFile(5, 1)
  // With nobody to copy to, `ben` keeps Clara's message to himself, and the phone knows neither it
  // nor its preview.
  await restart({ copies: [] })
  await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  await restart({ copies: [phone.deviceId] })
  await anna.write([BEN], [copyFile(file)])
  await world.settle()
  // Quoting Clara's message is what first brings her file to the phone, where Anna's message with
  // the same file already stands without a preview. Clara's must not fill that place, nor keep out
  // the one that Anna sends afterwards.
  await ben.write([DORA], [], { linkedId: (await readFrom(ben, CLARA))[0].id })
  await world.settle()
  await anna.write([BEN], [copyFile(file, 'by Anna')])
  await world.settle()
  expect(await previewOf(phone, ANNA, file)).toBe('by Anna')
})

it('a preview stays while another own device only asks about the same file', async () => {
  const file = await makeFile(5, 1)
  await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  const request = { delegation: false, child: false, messageId: randomUUID(), senderId: BEN }
  const thumb = `${file.hash}-thumb`
  await forge(world, ben, phone).say(PeerMessageType.MessageRequest, { ...request, filesHashes: [thumb, file.hash] })
  // The answer asks for the preview from the start but doesn't mention the file, which the phone
  // has. Asking for it is no reason to drop Clara's, since no new one may ever follow.
  expect([lastAnswer().files, await previewOf(phone, CLARA, file)]).toEqual([{ [thumb]: 0 }, 'by Clara'])
})

it('a preview stays until the one of a message from another own device is here, also after a broken line', async () => {
  const file = await makeFile(5, 1)
  const thumb = `${file.hash}-thumb`
  await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  const payload = makePayload({ senderId: BEN }, [copyFile(file)])
  payload.files[0].thumb = ThumbKind.Thumb
  const { id } = payload.message
  const request = { delegation: false, child: false, messageId: id, senderId: BEN, filesHashes: [thumb, file.hash] }
  // Gives Clara's preview as it is stored now, and whether the user's own message has anything to
  // show.
  const read = async () => {
    const [record] = await phone.db.File.read.byMessageId(id)
    const { dir, hash, thumb, attachmentType } = record
    const shown = await MessageFileViewModel.getFilePreview(phone.db, dir, hash, thumb, attachmentType)
    return [await previewOf(phone, CLARA, file), shown !== null]
  }
  const first = forge(world, ben, phone)
  await first.say(PeerMessageType.MessageRequest, request)
  await first.say(PeerMessageType.MessageContent, { payload })
  // The content is there and its preview is announced but missing. Clara's stays with her message,
  // and the user's own shows none rather than hers.
  expect(await read()).toEqual(['by Clara', false])

  // A new line stands for the one that broke. The question is asked again without the content.
  const second = forge(world, ben, phone)
  await second.say(PeerMessageType.MessageRequest, request)
  // The content is known already, yet the preview is still wanted from segment 0: what is
  // outstanding outlives the line on which it was announced.
  expect(lastAnswer()).toMatchObject({ content: true, files: { [thumb]: 0 } })
  await second.sendSegment(thumb, 0, new TextEncoder().encode('by Ben'))
  // Once the preview from the other own device is here, Clara's message shows it as well.
  expect([await previewIn(phone, id, file), await read()]).toEqual(['by Ben', ['by Ben', true]])
})

it("what another own device delivers has the user's preview, also later on", async () => {
  // The phone now delivers what `ben` writes, and it holds the same file with Clara's preview.
  await restart({ transmitter: phone.deviceId })
  const file = await makeFile(5, 1)
  await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  // The file goes to Dora first without a preview and then with one. Clara's must not be put in
  // where the user has none.
  for (const thumb of [undefined, 'by Ben']) {
    await ben.write([DORA], [copyFile(file, thumb)])
    await world.settle()
  }
  expect(await previewOf(dora, BEN, file)).toBe('by Ben')
})

it("nobody else's preview leaves with the user's file, nor comes in place of theirs", async () => {
  const file = await makeFile(5, 1)
  const thumb = `${file.hash}-thumb`
  const clarasId = await clara.write([BEN], [copyFile(file, 'by Clara')])
  await world.settle()
  const payload = makePayload({ senderId: BEN }, [file])
  payload.files[0].thumb = ThumbKind.Thumb
  // Replaces the receivers, so that the phone is asked to deliver to Dora on the user's behalf;
  // `delegation` in the request says the same.
  payload.receivers = [{ listType: ListType.To, contactId: DORA }]
  const request = { delegation: true, child: false, messageId: payload.message.id, senderId: BEN }
  const own = forge(world, ben, phone)
  await own.say(PeerMessageType.MessageRequest, { ...request, filesHashes: [thumb, file.hash] })
  await own.say(PeerMessageType.MessageContent, { payload })
  // Waits for the file alone, because the preview is still missing on the phone.
  await world.until(() => dora.holds(file))
  // The phone has a preview for this very hash, but it is Clara's. Dora gets the file without it.
  expect(await previewOf(dora, BEN, file)).toBeUndefined()
  const [{ id }] = await readFrom(dora, BEN)
  expect(await dora.db.File.read.byMessageId(id)).toMatchObject([{ thumb: ThumbKind.Thumb }]) // it may still come

  // Clara offers hers again before the user's own comes. The phone is waiting for a preview of
  // this hash at that moment, so it has to look at who brings it and for which message.
  const { ask, sendSegment } = forge(world, clara, phone)
  await ask(clarasId, [thumb])
  await sendSegment(thumb, 0, new TextEncoder().encode('by Clara'))
  await own.sendSegment(thumb, 0, new TextEncoder().encode('by Ben'))
  expect(await previewIn(phone, payload.message.id, file)).toBe('by Ben')
})

// Clara either asks for the message directly, or sends a message that links to it and then asks
// for it as a quotation. Both happen while Anna's is still held, when Ben can't yet know whose it
// is.
it.each(['asks for', 'quotes'])(
  "who %s somebody else's message before it is there brings no picture for it",
  async begins => {
    const file = await makeFile(5, 1, 'by Anna')
    const { id, release } = await hold(() => anna.write([BEN], [file]))
    const { ask, say, sendSegment } = forge(world, clara, ben)
    const isQuoted = begins === 'quotes'
    if (isQuoted) {
      const carrier = makePayload({ senderId: CLARA, linkedId: id })
      await ask(carrier.message.id)
      await say(PeerMessageType.MessageContent, { payload: carrier })
    }
    await ask(id, [`${file.hash}-thumb`], isQuoted)
    // Clara's quotation has Anna's exact words, so nothing in its text gives a reason to refuse
    // it.
    const { eHtml } = (await anna.read(id))!
    if (isQuoted)
      await say(PeerMessageType.MessageContent, { payload: makePayload({ id, senderId: ANNA, eHtml }, [file], true) })
    release()
    await world.until(() => ben.holds(file))
    // Clara was asked for the preview before Anna's message came, and delivers only now that it is
    // there. What she was allowed at the start must not hold for a message that proved to be
    // Anna's.
    await sendSegment(`${file.hash}-thumb`, 0, new TextEncoder().encode('by Clara'))
    await world.settle()
    for (const device of [ben, phone]) expect(await previewOf(device, ANNA, file)).toBe('by Anna')
  },
)

it("who asks for somebody else's message before it is there brings no quotation for it", async () => {
  const linkedId = randomUUID()
  const carrier = makePayload({ senderId: ANNA, linkedId })
  const { ask, say } = forge(world, clara, ben)
  // Clara asks for Anna's carrier before Anna has sent it. Had this made her its bringer, she
  // could go on to supply the text that the carrier links to.
  await ask(carrier.message.id)
  await bring(anna, carrier)
  await ask(linkedId, [], true)
  await say(PeerMessageType.MessageContent, { payload: makePayload({ id: linkedId, senderId: DORA }, [], true) })
  expect([await textsFrom(ben, ANNA), await ben.read(linkedId)]).toEqual([[carrier.message.eHtml], null])
})

it('a file that both have goes over the line once', async () => {
  const file = await makeFile(5, 1, 'by Anna')
  // A new id for each sending, so the file can be recognized only by its content.
  const copy = () => ({ ...file, id: randomUUID() })
  await anna.write([BEN], [file])
  await world.settle()
  await anna.write([BEN], [copy()])
  // This goes the other way: Anna is the origin of the file and must not get it back from Ben.
  await ben.write([ANNA], [copy()])
  await world.settle()
  // To Ben, and from there to his phone.
  expect([countSent(file.hash), phone.holds(file), anna.holds(file)]).toEqual([2, true, true])
})

it('a message has the files and pictures of its author, whoever has quoted it before', async () => {
  const file = await makeFile(5, 1, 'by Anna')
  const { id, release } = await hold(() => anna.write([BEN, CLARA], [file]))
  // The job is noted before it is deleted, so that the delivery to Ben can be taken up again
  // later. Until then only Clara has the message.
  const [toBen] = anna.session.jobsManagerStore.messageReceiverIndex.list(`${id}-${BEN}`)
  await anna.session.jobsManagerStore.deleteMessageReceiverJobs([id], BEN)
  release()
  await world.settle()
  const thumb = [...clara.stored.files.keys()].find(name => name.endsWith('-thumb'))!
  // Changes the preview in Clara's storage, so that it can be told from Anna's should it come
  // along with the quotation.
  clara.stored.files.set(thumb, new TextEncoder().encode('by Clara').buffer)
  await clara.write([BEN], [], { linkedId: id })
  await world.settle()
  // Taken after Clara's quotation has gone through, so the difference counts only what Anna's own
  // delivery causes.
  const before = countSent(file.hash)
  await anna.session.jobsManagerStore.savePendingJobs([toBen])
  await world.settle()
  // From Anna, and on to Ben's phone.
  expect(countSent(file.hash) - before).toBe(2)
  for (const device of [ben, phone])
    expect([await previewOf(device, ANNA, file), device.holds(file)]).toEqual(['by Anna', true])
})

it('who quotes a message whose files are still to come brings none of them', async () => {
  const [file, id] = [await makeFile(5, 1), randomUUID()]
  const { ask, say } = forge(world, anna, ben)
  // Anna's line leaves the file outstanding: its record is here, its bytes are not.
  await ask(id, [file.hash])
  await say(PeerMessageType.MessageContent, { payload: makePayload({ id }, [file]) })
  expect(lastAnswer().files).toEqual({ [file.hash]: 0 })
  const quoting = forge(world, clara, ben)
  const carrier = makePayload({ senderId: CLARA, linkedId: id })
  await quoting.ask(carrier.message.id)
  await quoting.say(PeerMessageType.MessageContent, { payload: carrier })
  await quoting.ask(id, [file.hash], true)
  // The content is known and no file is asked for. An entry with 0, as Anna got above, would
  // invite Clara to supply the bytes for Anna's message.
  expect(lastAnswer()).toMatchObject({ content: true, files: {} })
})

it('a file whose sending was stopped is not taken for one that its addressee has', async () => {
  const file = await makeFile(5, 1)
  ben.session.jobsManagerStore.updateBusy(true)
  const id = await ben.write([CLARA], [file])
  // Deleted while the jobs are held, so nothing of the file has reached Clara.
  await ben.session.jobsManagerStore.deleteMessageReceiverJobs([id], CLARA)
  ben.session.jobsManagerStore.updateBusy(false)
  // Clara names the same hash in a message of her own. Ben's message to her is still stored with
  // this file, and from that alone it would seem that she has it.
  const question = makePayload({ senderId: CLARA }, [{ ...file, id: randomUUID() }])
  await bring(clara, question)
  await ben.write([CLARA], [], { linkedId: question.message.id })
  await world.settle()
  // She has only named the file, so quoting her message gives her nothing that she didn't bring.
  expect(clara.holds(file)).toBe(false)
})

it('a deleted file that somebody else is still sending goes to nobody who only names it', async () => {
  const file = await makeFile(5, 1)
  const id = await anna.write([BEN], [file])
  await world.settle()
  // Dora's question makes her one who is bringing the file, so it remains of use after Anna's
  // message has been deleted.
  await forge(world, dora, ben).ask(randomUUID(), [file.hash])
  await ben.session.communicationStore.deleteMessage(id, false)
  const question = makePayload({ senderId: CLARA }, [{ ...file, id: randomUUID() }])
  const thumb = `${file.hash}-thumb`
  const { ask, say, sendSegment } = forge(world, clara, ben)
  await ask(question.message.id, [file.hash, thumb])
  await say(PeerMessageType.MessageContent, { payload: question })
  await sendSegment(thumb, 0, new Uint8Array(5))
  // The file must still be there, or the last check would pass for want of anything to send.
  expect(ben.holds(file)).toBe(true)
  await ben.write([CLARA], [], { linkedId: question.message.id })
  await world.settle()
  expect(clara.holds(file)).toBe(false)
})

it('who names a wrong size for a file keeps it from nobody to whom the user sends it', async () => {
  const file = await makeFile(20, 1)
  // Twice the length under the same hash. The hash can't show that the size is wrong until the
  // bytes are here.
  await bring(clara, makePayload({ senderId: CLARA }, [{ ...file, bytes: new Uint8Array(40) }]))
  await clara.write([BEN], [file])
  await world.until(() => ben.holds(file))
  await world.rest()
  // Written on the phone and delivered by `ben`, with a new id. What is announced to Dora must
  // have the true size of 20, not the 40 that were named first.
  await phone.write([DORA], [{ ...file, id: randomUUID() }])
  await world.until(() => dora.announced.length > 0)
  await world.pass(60_000)
  expect(dora.holds(file)).toBe(true)
})

it('who only names a file interrupts nobody who brings it', async () => {
  const file = await makeFile(2 * FILE_SEGMENT_SIZE, 1)
  const payload = makePayload({}, [file])
  await bring(anna, payload)
  const bringing = forge(world, anna, ben)
  await bringing.ask(payload.message.id, [file.hash])
  // The first of two segments, marked as not being the last.
  await bringing.sendSegment(file.hash, 0, file.bytes.slice(0, FILE_SEGMENT_SIZE), false)
  // An hour without progress, after which Anna's transfer could seem abandoned when Clara names
  // the same file.
  await world.pass(HOUR)
  await bring(clara, makePayload({ senderId: CLARA }, [{ ...file, id: randomUUID() }]))
  await forge(world, anna, ben).ask(payload.message.id, [file.hash])
  // 1 is the next segment wanted: the first one is still kept. After an interruption it would be
  // 0.
  expect(lastAnswer().files).toEqual({ [file.hash]: 1 })
})

// In the first row three of nine segments are taken, the one being stored and two that waited. In
// the second the wait is given up, and only the one that had begun remains.
it.each([
  ['goes on: only the next ones wait', false, 3],
  ['breaks off: nothing waits any more', true, 1],
])('who sends ever more of a file while it is being stored, and %s', async (_, isOver, count) => {
  const file = await makeFile(9 * FILE_SEGMENT_SIZE, 1)
  const payload = makePayload({ senderId: CLARA }, [file])
  await bring(clara, payload)
  let end: (isComplete: boolean) => void = () => undefined
  const storing = new Promise<boolean>(resolve => (end = resolve))
  // Storing is held open, so the following segments arrive while the first is still at work.
  // Without a limit they would pile up in memory.
  const take = vi.spyOn(ben.session.communicationStore.incomingFiles, 'takeSegment').mockReturnValue(storing)
  const { ask, sendSegment } = forge(world, clara, ben)
  await ask(payload.message.id, [file.hash])
  for (let segment = 0; segment < 9; segment++) await sendSegment(file.hash, segment, new Uint8Array(1), false)
  // A new question on the same line, naming no file, ends the transfer that was under way.
  if (isOver) await ask(payload.message.id)
  end(false)
  await world.rest()
  expect(take).toHaveBeenCalledTimes(count)
})

it('blind copies that somebody names to others are left out', async () => {
  const payload = makePayload({ senderId: CLARA })
  // Ben is told of a blind copy to Dora. A sender who keeps to the rules tells him only of his
  // own, so the entry is dropped and the rest of the message is kept.
  payload.receivers.push({ listType: ListType.Bcc, contactId: DORA })
  await bring(clara, payload)
  expect(await ben.db.MessageReceiver.read.byMessageId(payload.message.id)).toMatchObject([{ contactId: BEN }])
})

it('an ordinary message has no history of a call, and nothing to answer', async () => {
  const id = randomUUID()
  const cHistory = { [DORA]: [{ type: CallHistoryEventType.Start, time: 1 }] }
  // History and stage belong to other kinds of messages and are left out here. A creation time of
  // 0 is replaced, since the check asks for one that is not zero.
  await bring(clara, makePayload({ id, senderId: CLARA, createdAt: 0, cHistory, caStage: ComAccessStage.New }))
  const message = await ben.read(id)
  expect([message?.cHistory, message?.caStage, !!message?.createdAt]).toEqual([undefined, undefined, true])
})

it('nothing larger is taken than may be sent', async () => {
  const file = await makeFile(5, 1)
  const cards = '<span data-link-preview-url="https://a.example"></span>'.repeat(10_001)
  // Each of the first four breaks one limit. The second is only about 5,000 characters long, but a
  // parser reopens unclosed bold and italic tags in every new paragraph, so the tree grows far
  // beyond the text. The third has 10,001 cards and no words, and the last is an ordinary long
  // message that must pass.
  const [text, markup, tiles, large, fine] = [
    makePayload({ senderId: CLARA, eHtml: 'a'.repeat(100_001) }),
    makePayload({ senderId: CLARA, eHtml: `<p>${'<b><i>'.repeat(500)}${'<p>a'.repeat(500)}` }),
    makePayload({ senderId: CLARA, eHtml: cards }),
    makePayload({ senderId: CLARA }, [file]),
    makePayload({ senderId: CLARA, eHtml: 'a'.repeat(10_000) }),
  ]
  // Only the stated size is changed, so the test needs no large file. Exactly the maximum is
  // already refused here.
  large.files[0].size = MAX_ATTACHMENT_SIZE
  for (const payload of [text, markup, tiles, large, fine]) await bring(clara, payload)
  expect((await readFrom(ben, CLARA)).map(({ id }) => id)).toEqual([fine.message.id])
})

it('of an own message to thousands, its copy has not all of them asked for at once', async () => {
  const running = { now: 0, most: 0, sum: 0 }
  Object.assign(ben.session.contactsStore, {
    // Counts the calls that are open at the same time. The `await` between adding and subtracting
    // matters: without it each call would be over before the next began, and `most` could never
    // exceed 1.
    saveContact: async () => {
      running.sum++
      running.most = Math.max(running.most, ++running.now)
      await Promise.resolve()
      running.now--
    },
  })
  const payload = makePayload({ senderId: BEN })
  // 5e15 and the numbers after it are below 2^53, so they stay exact and give 300 different ids of
  // sixteen digits.
  payload.receivers = Array.from({ length: 300 }, (_, i) => ({ listType: ListType.Cc, contactId: String(5e15 + i) }))
  const { communicationStore } = ben.session
  const fromDevice = { deviceId: clara.deviceId, internal: true, delegation: false } as const
  await communicationStore.saveMessageContentReceivedFromDevice(payload, undefined, undefined, new Map(), fromDevice)
  // The contacts are still being fetched after the message has been saved, so the count is
  // awaited.
  await vi.waitFor(() => expect(running.sum).toBe(300))
  expect(running.most).toBeLessThanOrEqual(10)
})

it('however much somebody asks for at once, little of it is kept', async () => {
  await forge(world, clara, ben).ask(
    randomUUID(),
    Array.from({ length: 3000 }, (_, i) => String(i).padStart(64, '0')),
  )
  const lengths = ben.session.jobsManagerStore.oReceiveLogs.map(line => line.length)
  // The log keeps a shortened line. With the full list, a few such questions would fill it.
  expect(Math.max(...lengths)).toBeLessThan(5000)
})

it('nobody adds a message to the records of a call', async () => {
  await bring(clara, makePayload({ senderId: CLARA, cCallId: randomUUID() }))
  // The message itself arrives; only the id of the call is left out, so it can't appear within a
  // call that Ben has on record.
  expect(await readFrom(ben, CLARA)).toEqual([expect.not.objectContaining({ cCallId: expect.anything() })])
})

it.each([MessageType.Editor, MessageType.Call])('who was missed does not turn that into a talk (%s)', async type => {
  const id = randomUUID()
  const { ask, say } = forge(world, clara, ben)
  await ask(id) // before: of what is there already no content is heard
  // Ben's own device records the missed call under the id that Clara asked about a moment before.
  await ben.session.communicationStore.createCallMessage(randomUUID(), CLARA, BEN, {}, false, false, id)
  const message = { id, type, senderId: CLARA, createdAt: 1, cDuration: 5000 }
  // The message of the payload is replaced as a whole, so it carries nothing but these fields,
  // among them a duration of five seconds.
  await say(PeerMessageType.MessageContent, { payload: { ...makePayload({}), message } })
  expect(await readFrom(ben, CLARA)).toEqual([expect.not.objectContaining({ cDuration: 5000 })])
  // The list of chats must agree with the record and still speak of a missed call.
  expect((await ben.db.Chat.read.single(CLARA))?.lastEvent).toEqual({ type: 'MissedCall' })
})

it("an own device of an earlier version, which names no author, doesn't bring a deleted message back", async () => {
  const id = await anna.write([BEN])
  await world.settle()
  await ben.session.communicationStore.deleteMessage(id, false)
  const { ask, say } = forge(world, phone, ben)
  await ask(id)
  // The answer claims that the content is here and wants no files. That keeps the other device
  // from sending again what was deleted.
  expect(world.network.frames.at(-1)?.data).toMatch(/"MessageResponse","content":true,"files":{}/)
  // The content is sent in spite of that answer, so the refusal can't rest on the other side
  // keeping to it.
  await say(PeerMessageType.MessageContent, { payload: makePayload({ id }) })
  expect(await ben.read(id)).toBeNull()
})

// One segment of two leaves the file unfinished. Two segments of zeros fill it, but the result
// doesn't match the hash. Either way the place is asked for again straight afterwards.
it.each([
  ['slowly', 1],
  ['wrongly, again and again', 2],
])('nobody keeps a file away by bringing it %s', async (_, segmentsCount) => {
  const file = await makeFile(2 * FILE_SEGMENT_SIZE, 1)
  const { ask, say, sendSegment } = forge(world, clara, ben)
  const payload = makePayload({ senderId: CLARA }, [{ ...file, id: randomUUID() }])
  const bringBadly = async () => {
    // A new `Uint8Array` holds only zeros, so the size of each segment is right and its content
    // isn't.
    for (let i = 0; i < segmentsCount; i++) await sendSegment(file.hash, i, new Uint8Array(FILE_SEGMENT_SIZE))
    await ask(payload.message.id, [file.hash])
  }
  await ask(payload.message.id, [file.hash])
  await say(PeerMessageType.MessageContent, { payload })
  await bringBadly()
  await anna.write([BEN], [file])
  // Up to 30 rounds of ten seconds, five minutes in all, in which Clara starts over after each
  // one. Anna's transfer has to get its turn within that time; the loop ends as soon as Ben has
  // the file.
  for (let i = 0; i < 30 && !ben.holds(file); i++) {
    await world.pass(10_000)
    await bringBadly()
  }
  expect(ben.holds(file)).toBe(true)
})
