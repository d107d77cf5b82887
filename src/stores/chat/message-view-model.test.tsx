/*
 * Runs the view models of a chat's messages against a test database engine, with the back end's
 * profiles and the neighbouring stores mocked. A test stores its records first, then calls open,
 * which reads the page and waits for the newest message, and then acts on that message or lets the
 * chat handle an event, such as an arrival. Results are read from the view model's fields, often
 * with a wait, since threads, profiles and files come in the background. The engine is shared,
 * while each test gets a chat of its own.
 */
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { getLook } from '../communication/file-look'
import { ANNA, BEN, makeId } from '../contacts/test-contacts'
import type { ViewerSource } from '../viewer/sources/viewer-source'
import { OWN_ID, startChat, type TestChat } from './test-chat'

// The cleaner needs a real browser, where it has tests of its own.
vi.mock(import('./clean-content'), async importOriginal => ({
  ...(await importOriginal()),
  createContentElement: async html => Object.assign(document.createElement('div'), { innerHTML: html }),
}))

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestChat
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startChat(engine.sqlite)
})
afterEach(() => {
  test.chat.destroy()
  vi.restoreAllMocks()
})

/** The page, once the newest message shows all that it has. */
async function open() {
  await test.chat.getMessages(true)
  const newest = test.chat.oResults!.messages[0]
  // Both are waited for: a thread that is still loading would read as empty or too short.
  await vi.waitUntil(() => newest.cIsReady && !newest.loadingChildren)
  return newest
}

describe('the thread under a message', () => {
  const read = (message: Awaited<ReturnType<typeof open>>) =>
    message.oChildMessages.map(({ data }) => data.id).join(' ')

  it('starts with what it answers; opened it shows all, closed again only the first', async () => {
    for (const i of [1, 2, 3, 4]) await test.store({ id: `${i}`, createdAt: i, ...(i > 1 && { linkedId: `${i - 1}` }) })
    const message = await open()
    expect(read(message)).toBe('3')
    await message.toggleThreadOpened()
    expect(read(message)).toBe('3 2 1')
    // Closing destroys the copies of 2 and 1 under message 4. Two of 1 remain: its own place on
    // the page and the one under 2.
    await message.toggleThreadOpened()
    expect(read(message)).toBe('3')
    // On the page, and under the message that answers it.
    expect(test.chat.index.getMessages('1')).toHaveLength(2)
  })

  it('ends where messages answer each other in a circle', async () => {
    await test.store({ id: '1', createdAt: 1, linkedId: '3' })
    await test.store({ id: '2', createdAt: 2, linkedId: '1' })
    await test.store({ id: '3', createdAt: 3, linkedId: '2' })
    // From 3 the links lead to 2, to 1 and back to 3. The message itself counts as shown, so the
    // thread stops there instead of going round again.
    const message = await open()
    await message.toggleThreadOpened()
    expect(read(message)).toBe('2 1')
  })

  it('takes in what arrives later', async () => {
    await test.store({ id: 'answer', createdAt: 2, linkedId: 'question' })
    const message = await open()
    expect(read(message)).toBe('')
    test.chat.handleNewMessage(await test.store({ id: 'question', createdAt: 1, child: true }), [])
    await vi.waitFor(() => expect(read(message)).toBe('question'))
    // The entry for the awaited message has to go once it is found, or the index would still wait
    // for it.
    expect(test.chat.index.absentChildren.size).toBe(0)
  })

  it('follows an answer that belongs to another message than it seemed', async () => {
    for (const id of ['meant', 'other']) await test.store({ id, createdAt: 1 })
    const { id } = await test.store({ id: 'answer', createdAt: 2, linkedId: 'other' })
    const message = await open()
    expect(read(message)).toBe('other')
    // The new link is read in the background. The old thread has to go with it, so that 'meant'
    // stands alone and not behind 'other'.
    test.chat.handleLinkChange(id, 'meant')
    await vi.waitFor(() => expect(read(message)).toBe('meant'))
  })

  it('shows no file as another one than each answer was given to', async () => {
    const place = { eHtml: '<span data-file="f"></span>' }
    const series = { studyId: '1', seriesId: '2', seriesLength: 1, modality: 'CT', sopClassId: '3' }
    const dicomMetadata = { ...series, sopClassType: SopClassType.Default, seriesDescription: '50 mg' }
    const kind = { type: 'text/plain', thumb: ThumbKind.None, attachmentType: AttachmentType.Text }
    const file = { id: 'f', hash: 'a', ...kind, dicomMetadata }
    const look = await getLook(test.db.files, { ...file, dir: 'day' })
    // 'same' carries the look worked out from the file, 'other' one that doesn't match it, and
    // 'old' none at all, as an answer may lack it.
    const answer = (looks?: string[]) => ({ linkedId: 'question', linked: { senderId: ANNA, digest: '', looks } })
    await test.store({ id: 'question', senderId: ANNA, createdAt: 1, ...place }, undefined, [file])
    await test.store({ id: 'old', createdAt: 2, ...answer() })
    await test.store({ id: 'same', createdAt: 3, ...answer([look]) })
    await test.store({ id: 'other', createdAt: 4, ...answer(['b']) })
    await test.store({ id: 'last', createdAt: 5, linkedId: 'other' })
    await (await open()).toggleThreadOpened()
    const findTiles = () =>
      test.chat.oResults!.messages.flatMap(({ data, oChildMessages }) =>
        oChildMessages.flatMap(({ oFilesMap }) => [...oFilesMap.values()].map(tile => ({ answerId: data.id, tile }))),
      )
    // The question stands in four places: under old, same and other, and a second level down in
    // the opened thread of last.
    await vi.waitUntil(() => findTiles().filter(({ tile }) => tile.oDir).length === 4)
    // The question under 'last' is judged by 'other', the answer that links to it, and not by
    // 'last'. Missing looks, as in 'old', count as no difference.
    const others = findTiles().filter(({ tile }) => tile.oLooksOther)
    expect(others.map(({ answerId }) => answerId)).toEqual(['last', 'other'])

    const view = vi.fn(async (sources: Promise<readonly ViewerSource[]>) => !(await sources))
    Object.assign(test.session, { viewerStore: { isSrcExist: () => false, view } })
    const answered = test.chat.oResults!.messages.flatMap(({ oChildMessages }) =>
      oChildMessages.filter(({ oFilesMap }) => oFilesMap.size),
    )
    for (const message of answered) await message.openInViewer('f')
    // Newest answer first: the two tiles that look other reach the viewer without a series
    // description, the rest with '50 mg'.
    const sources = await Promise.all(view.mock.calls.map(async ([asked]) => (await asked)[0].dicomMetadata))
    expect(sources.map(series => series?.seriesDescription)).toEqual([undefined, undefined, '50 mg', '50 mg'])
  })

  it('holds nothing twice when it is read anew while it is read', async () => {
    await test.store({ id: 'question', createdAt: 1 })
    await test.store({ id: 'answer', createdAt: 2, linkedId: 'question' })
    const message = await open()
    // The second call overtakes the first while that one is still reading. Had both added what
    // they found, the thread would read 'question question'.
    await Promise.all([message.loadChildren(), message.loadChildren()])
    expect(read(message)).toBe('question')
    expect(message.loadingChildren).toBe(false)
  })
})

describe('receivers', () => {
  it('stand in their lists, addresses first, and tell what has reached them', async () => {
    await test.store({ id: '1', savedAt: 7 }, [
      { contactId: ANNA, deliverTime: 5 },
      { email: 'gp@example.org', deliverStatus: DeliverStatus.Failed },
      { contactId: OWN_ID, listType: ListType.Cc },
    ])
    const message = await open()
    const { to, cc } = message.cReceiversWithStatuses
    // The address was stored second and yet is number 1, since addresses go before contacts within
    // a list.
    expect(to?.map(({ id, order }) => [id, order])).toEqual([
      ['gp@example.org', 1],
      [ANNA, 2],
    ])
    expect(to?.[1]).toMatchObject({ contact: { statuses: { deliverTime: 5 } } })
    // The user's own copy counts as delivered when it was saved: 7, from savedAt.
    expect(cc?.[0]).toMatchObject({ contact: { statuses: { deliverTime: 7 } } })
    test.chat.handleUpdateMessageReceiverStatuses('1', ANNA, { duration: 3 })
    expect(message.oDeliverStatuses.get(ANNA)).toMatchObject({ deliverTime: 5, duration: 3 })
  })

  it('who are strangers to each other are asked for when they are shown, not all 500 by everybody', async () => {
    const ids = Array.from({ length: 500 }, (_, i) => makeId(i + 10))
    await test.store({ id: '1', senderId: ANNA }, [
      ...ids.slice(1).map(contactId => ({ contactId, listType: ListType.Cc })),
      { contactId: ids[0] },
      { contactId: OWN_ID, listType: ListType.Bcc },
    ])
    const asked = () => vi.mocked(RestApi.getUserProfile).mock.calls.flatMap(([id]) => (id === OWN_ID ? [] : id))
    const message = await open()
    // The sender, then the three receivers that the message names by itself: ids[0], which stands
    // in to though it was stored after the 499 others, then ids[1] and ids[2] from cc.
    await vi.waitFor(() => expect(asked()).toEqual([ANNA, ...ids.slice(0, 3)]))

    message.selectParticipants()
    const listed = () => message.cReceiversWithStatuses.cc?.at(-1)
    await vi.waitFor(() => expect(listed()).toMatchObject({ contact: { name: `Name ${ids[499]}` } }))
    expect(test.calls.updateContact).toHaveBeenCalledWith(expect.objectContaining({ name: `Name ${ids[499]}` }))
    await message.meetEverybody()
    // One sender and 500 receivers make 501, so neither the list nor meetEverybody asked for
    // anybody twice.
    expect(asked()).toHaveLength(501)
  })

  it('to whom an answer goes is named also once the chat with the message is closed', async () => {
    const ids = Array.from({ length: 5 }, (_, i) => makeId(i + 10))
    await test.store({ id: '1', senderId: ANNA }, [
      ...ids.map(contactId => ({ contactId })),
      { contactId: OWN_ID, listType: ListType.Cc },
    ])
    const message = await open()
    // The message is destroyed in the middle of replyAll. The fifth receiver is beyond the three
    // asked for so far, so that name can come only from the answer.
    test.calls.setupLists.mockImplementationOnce(() => message.destroy())
    await message.replyAll()
    const named = expect.objectContaining({ name: `Name ${ids[4]}` })
    await vi.waitFor(() => expect(test.calls.updateContact).toHaveBeenCalledWith(named))
  })

  it('whom the back end is slow to name hold up no text', async () => {
    await test.store({ id: '1', senderId: ANNA }, [{ contactId: BEN }, { contactId: OWN_ID }])
    let answer = () => {}
    const answered = new Promise<void>(resolve => (answer = resolve))
    const backEnd = vi.mocked(RestApi.getUserProfile)
    // Taken before the mock gets its new implementation, which would otherwise call itself.
    const getProfile = backEnd.getMockImplementation()!
    backEnd.mockImplementation(async (id, restData) => {
      if (id === BEN) await answered
      return getProfile(id, restData)
    })
    // This has to return although Ben's profile is still held back; until answer is called, his
    // entry makes do with the id.
    const message = await open()
    const named = () => message.cReceiversWithStatuses.to?.[0]
    expect(named()).toMatchObject({ contact: { id: BEN } })
    answer()
    await vi.waitFor(() => expect(named()).toMatchObject({ contact: { name: `Name ${BEN}` } }))
  })

  it('whose profile could not be had are asked for again after a while', async () => {
    await test.store({ id: '1', senderId: ANNA }, [{ contactId: BEN }, { contactId: OWN_ID }])
    // Ben is stored as unknown since an hour ago, which is long enough for him to be asked for
    // anew; his name then appears in the list.
    await test.db.Contact.createUpdate({ id: BEN, accountType: AccountType.Unknown, updatedAt: Date.now() - 3_600_000 })
    const message = await open()
    await vi.waitFor(() =>
      expect(message.cReceiversWithStatuses.to?.[0]).toMatchObject({ contact: { name: `Name ${BEN}` } }),
    )
  })

  it('an e-mail that was refused does not look delivered', async () => {
    test.select()
    await test.store({ id: '1' }, [{ email: 'gp@example.org' }])
    const message = await open()
    expect([message.cCompleted, message.cDeliveringFailed]).toEqual([false, false])
    test.chat.handleUpdateMessageReceiverStatuses('1', 'gp@example.org', { deliverStatus: DeliverStatus.Failed })
    expect([message.cCompleted, message.cDeliveringFailed]).toEqual([false, true])
  })
})

describe('an answer', () => {
  it('to all goes to the sender only, when the user got a hidden copy', async () => {
    // An answer to Ben would tell him of the hidden copy. So no lists are set up, and the message
    // is linked at once, as for a plain reply.
    await test.store({ id: '1', senderId: ANNA }, [{ contactId: BEN }, { contactId: OWN_ID, listType: ListType.Bcc }])
    await (await open()).replyAll()
    expect(test.calls.setupLists).not.toHaveBeenCalled()
    expect(test.chat.oLinkedMessage?.data.id).toBe('1')
  })

  it('to a note is a note', async () => {
    test.select()
    await test.store({ id: '1' }, [])
    const note = await open()
    expect(note.cIsSelf).toBe(true)
    await note.reply()
    expect(test.calls.activateSelfMode).toHaveBeenCalled()
  })

  it('is for the sender, also when somebody else is chosen before their chat opens', async () => {
    test.select()
    await test.store({ id: '1', senderId: ANNA })
    const message = await open()
    // Ben is chosen while reply still waits for Anna's chat. The link must not show up in his
    // chat, but is kept until hers is open.
    test.calls.activateContactMode.mockImplementation(async () => test.select(BEN) as undefined)
    await message.reply()
    expect(test.chat.oLinkedMessage).toBeNull()
    test.select(ANNA)
    expect(test.chat.oLinkedMessage?.data.id).toBe('1')
  })

  it('reads what it answers; what is passed on asks for somebody', async () => {
    await test.store({ id: '1', senderId: ANNA, read: false })
    const message = await open()
    const { dashboardSearch } = test.session
    await message.reply()
    expect([message.oRead, dashboardSearch.oPhraseRequests]).toEqual([true, 0])
    // A reply knows its receiver, so the count stayed 0; a message passed on has none yet, which
    // raises it to 1.
    await message.forward()
    expect(dashboardSearch.oPhraseRequests).toBe(1)
  })
})

it.each([
  ['with everything, all records of the call', [], ['2', '1']],
  ['with a person, only that record', [ANNA], ['2']],
])('deleting a call deletes, in the chat %s', async (_, people, deleted) => {
  test.select(...people)
  for (const i of [1, 2]) await test.store({ id: `${i}`, createdAt: i, type: MessageType.Call, cCallId: 'c' })
  await (await open()).confirmDeletion(true)
  // Both records share one call id, and open yields 2, the newer. With nobody selected 1 goes too,
  // in the chat with Anna only 2. Sorting keeps the order of deletion out of the test.
  expect(test.communicationStore.deleteMessage.mock.calls.map(([id]) => id).toSorted()).toEqual(deleted.toSorted())
})

it('a long address in a cell may be broken, so that no line of a letter becomes as long', async () => {
  const address = `https://example.org/${'guideline-2031/'.repeat(12)}`
  await test.store({ id: '1', eHtml: `<table><tbody><tr><td>${address}</td></tr></tbody></table>` })
  const { contentEl } = (await open()).oDetails!
  const parts = contentEl!.querySelector('td')!.innerHTML.split('<wbr>')
  // The address has 200 characters, so pieces below 30 mean at least seven of them. Joined they
  // give the address unchanged, so the breaks add no character to it.
  expect([parts.join(''), parts.every(({ length }) => length < 30)]).toEqual([address, true])
})

it('a file is shown in its place, and follows its transfer', async () => {
  const file = { type: 'image/png', thumb: ThumbKind.None, attachmentType: AttachmentType.Image }
  await test.store(
    { id: '1', senderId: ANNA, eHtml: '<p><i data-file="none"></i><i data-file="f"></i></p>' },
    undefined,
    [
      { ...file, id: 'f', hash: 'h', dir: '' },
      { ...file, id: 'elsewhere', hash: 'other', dir: 'day' },
    ],
  )
  const message = await open()
  // Neither the place without a file nor the file without a place gets a tile.
  expect([...message.oFilesMap.keys()]).toEqual(['f'])
  const shown = message.oFilesMap.get('f')!
  expect([shown.order, message.cHasAllFiles, message.cCompleted]).toEqual([1, false, false])

  test.chat.handleFileSegmentReceived('h', 0)
  expect([message.cReceiving, shown.oExistSegments]).toEqual([true, 1])
  // The stop carries only the hash. Whether the file is there is learned from its record, which
  // from here on has a directory.
  vi.spyOn(test.db.File.read, 'single').mockResolvedValue({ ...shown.data, dir: '2026-05-12' })
  test.chat.handleFileReceivingStopped('h')
  await vi.waitFor(() => expect(message.cHasAllFiles).toBe(true))
  expect([message.cReceiving, shown.oDir]).toEqual([false, '2026-05-12'])

  message.destroy()
  // The index has to forget the hashes and ids along with the message, or it would still lead to a
  // destroyed one.
  expect([test.chat.index.filesHashes.size, test.chat.index.messages.size]).toEqual([0, 0])
})
