/*
 * Exercises the contacts store on a real storage engine, while profiles come from a map that each
 * test fills: an id leads to a profile or to a status code with which the request fails. The tests
 * follow a contact from the first fetch through the cache and the database to its renewal, its
 * listing and its removal, and then turn to statuses, blocks and namesakes. Results are often
 * compared in more than one place, since what is returned, cached and stored must agree.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { ComAccessStage, LastEventType, MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { ContactsStore } from './contacts-store'
import { ANNA, BEN, CLARA, CLINIC, makeId, makeProfile, startContacts, type TestContacts } from './test-contacts'

const HOUR = 3_600_000
/**
 * Raises the last digit by one and wraps 9 to 0. All other digits stay, so only the check digit is
 * wrong.
 */
const WRONG_DIGIT = ANNA.slice(0, -1) + ((Number(ANNA.at(-1)) + 1) % 10)

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestContacts
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startContacts(engine.sqlite)
})
afterEach(() => {
  // Some tests fake the clock or spy on `RestApi` and on static methods, which all tests share;
  // left in place, they would reach into the next test.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('a profile', () => {
  const OLD = { id: ANNA, updatedAt: 5, accountType: AccountType.Private, name: 'Old', pushAvailable: true }
  // A 410 says that the account is gone, a 500 says nothing about it. So only the 410 marks a
  // contact as deleted and ends its push, and a stored name outlives both.
  it.each([
    ['new', 200, { name: 'New', accountType: AccountType.Private, deleted: false }],
    ['new', 410, { accountType: AccountType.Unknown, deleted: true }],
    ['new', 500, { accountType: AccountType.Unknown, deleted: false }],
    ['stored', 200, { name: 'New', accountType: AccountType.Private, deleted: false }],
    ['stored', 410, { name: 'Old', accountType: AccountType.Private, deleted: true, pushAvailable: false }],
    ['stored', 500, { name: 'Old', accountType: AccountType.Private, deleted: false, pushAvailable: true }],
  ])('of a %s contact, answered with %i', async (known, status, expected) => {
    const { contactsStore, db, profiles } = test
    if (known === 'stored') await db.Contact.createUpdate(OLD)
    profiles.set(ANNA, status === 200 ? makeProfile(ANNA, { name: { value: 'New' } }) : status)
    // The same expectation holds for the returned contact, the stored one and the cached one; a
    // change that updates only one of them fails here.
    expect(await contactsStore.getRemoteContact(ANNA)).toMatchObject(expected)
    expect(await db.Contact.read.short(ANNA)).toMatchObject(expected)
    expect(contactsStore.shortCache.get(ANNA)).toMatchObject(expected)
  })

  it('that could not be had at first replaces the placeholder later; a deletion stays', async () => {
    const { contactsStore, profiles } = test
    profiles.set(ANNA, 500)
    profiles.set(BEN, 410)
    for (const id of [ANNA, BEN]) await contactsStore.saveContact(id)
    expect(await contactsStore.isUnknownContact(ANNA)).toBe(true)
    // With the map empty, both ids are answered with an ordinary profile again. Anna's placeholder
    // gives way to it; ben gets his name, but his earlier 410 still counts.
    profiles.clear()
    for (const id of [ANNA, BEN]) await contactsStore.getRemoteContact(id)
    expect(await contactsStore.getShortContact(ANNA)).toMatchObject({ name: `Name ${ANNA}`, deleted: false })
    expect(await contactsStore.getShortContact(BEN)).toMatchObject({ name: `Name ${BEN}`, deleted: true })
  })

  it('is fetched after its contact was kept as a list showed them; the name outlives the account', async () => {
    const { contactsStore, profiles } = test
    const listed = { updatedAt: 5, accountType: AccountType.Private, name: 'Listed' }
    for (const id of [ANNA, BEN]) await contactsStore.saveListedContact({ ...listed, id })
    expect(await contactsStore.getShortContact(ANNA)).toMatchObject({ name: 'Listed' })
    profiles.set(ANNA, 410)
    for (const id of [ANNA, BEN]) await contactsStore.saveContact(id, true)
    // Ben's profile has been fetched by now. Listing him again must not put the list's older name
    // over the fetched one.
    await contactsStore.saveListedContact({ ...listed, id: BEN })
    expect(await contactsStore.getShortContact(ANNA)).toMatchObject({ name: 'Listed', deleted: true })
    expect(await contactsStore.getShortContact(BEN)).toMatchObject({ name: `Name ${BEN}`, deleted: false })
  })

  // The refused record is either the person's own or that of the company that comes with the
  // profile; neither may cost the caller the contact.
  it.each([ANNA, CLINIC])('that is given is of use also while the disk refuses %s', async refused => {
    const { contactsStore, db } = test
    const { createUpdate } = db.Contact
    // Calls the real function, taken before the spy was set, for all but the refused id, so that
    // just one write fails.
    const write = vi.spyOn(db.Contact, 'createUpdate').mockImplementation(async contact => {
      if (contact.id === refused) throw new Error('The disk has failed')
      return createUpdate(contact)
    })
    const profile = makeProfile(ANNA, { company_id: { value: CLINIC } })
    expect(await contactsStore.getRemoteContact(profile)).toMatchObject({ id: ANNA, name: `Name ${ANNA}` })
    // Whoever asks for a contact to be saved has to hear of the failure, unlike whoever only wants
    // to see it.
    await expect(contactsStore.saveContact(refused)).rejects.toThrow('The disk has failed')
    write.mockRestore()
    // The failed write must not leave the contact counted as stored, or this second attempt would
    // skip the write and the record would be missing for good.
    await contactsStore.saveContact(refused)
    expect(await db.Contact.read.exist(refused)).toBe(true)
  })

  it('of somebody else is taken for none', async () => {
    // The answer to a request for anna carries ben's id. It must neither show his data under her
    // id nor store a contact for him that nobody asked for.
    test.profiles.set(ANNA, makeProfile(BEN))
    expect(await test.contactsStore.getShortContact(ANNA)).toMatchObject({ id: ANNA, accountType: AccountType.Unknown })
    expect(await test.db.Contact.read.exist(BEN)).toBe(false)
  })

  it('brings the company and the department along', async () => {
    const { contactsStore, profiles, db } = test
    profiles.set(ANNA, makeProfile(ANNA, { company_id: { value: CLINIC }, department_id: { value: CLARA } }))
    await contactsStore.saveContact(ANNA)
    expect(await db.Contact.read.short(ANNA)).toMatchObject({ companyName: `Name ${CLINIC}` })
    expect(await contactsStore.getLocalSearchContact(ANNA)).toMatchObject({
      companyName: `Name ${CLINIC}`,
      parentCompany: { id: CLINIC },
      parentDepartment: { id: CLARA },
      statuses: { unreadCount: 0, comRequest: false, blocked: false },
    })
  })
})

it('for a list, contacts are read as they are one by one, but for their pictures; who has to be fetched is left to that', async () => {
  const { contactsStore, profiles, db } = test
  // Only anna is reported to have stored pictures, so the loop below goes through both cases:
  // pictures read separately, and none at all.
  db.files.getPicturedIds = async () => new Set([ANNA])
  profiles.set(ANNA, makeProfile(ANNA, { company_id: { value: CLINIC }, department_id: { value: CLARA } }))
  for (const id of [ANNA, BEN]) await contactsStore.saveContact(id)
  await contactsStore.updateContactLocalData(ANNA, 'Annie', 'data:1')
  await db.Chat.createUpdate({ contactId: ANNA, updatedAt: 7, lastEvent: { type: LastEventType.Multimedia } })
  const message = { senderId: ANNA, createdAt: 1, savedAt: 1, draft: false, read: false }
  await db.Message.create([], { ...message, id: 'text', type: MessageType.Editor }, [])
  await db.Message.create(
    [],
    { ...message, id: 'request', type: MessageType.ComAccess, caStage: ComAccessStage.New },
    [],
  )

  // These ids were never saved. They are asked for along with two known contacts and must simply
  // be absent from the result, without a placeholder, because `LoadedContacts` fetches whoever is
  // missing from the map.
  const unknown = Array.from({ length: 600 }, (_, i) => makeId(100 + i))
  const readPicture = vi.spyOn(db.files, 'getAvatarUrl')
  const list = await contactsStore.getStoredSearchContacts([...unknown, ANNA, BEN])
  // Has to stand before the loop, which reads pictures itself.
  expect(readPicture).not.toHaveBeenCalled()
  expect([...list.keys()].sort()).toEqual([ANNA, BEN].sort())
  // The list only says whether there are pictures. With that mark taken off and the pictures
  // added, each entry must equal what the reading of a single contact gives; a field added to one
  // way of reading and not to the other shows up here.
  for (const [id, { hasStoredPictures, ...contact }] of list) {
    const pictures = hasStoredPictures ? await contactsStore.readPictures(id) : {}
    expect({ ...contact, ...pictures }).toEqual(await contactsStore.getLocalSearchContact(id))
  }
  // Both messages are unread, which makes 2, and the second is a new request for access, which
  // sets `comRequest`.
  expect(list.get(ANNA)).toMatchObject({
    hasStoredPictures: true,
    parentCompany: { id: CLINIC },
    statuses: { unreadCount: 2, comRequest: true, updatedAt: 7 },
  })
})

it('an id with a wrong check digit is never asked for nor stored', async () => {
  const { contactsStore, getUserProfile, db } = test
  const isUserExists = vi.spyOn(RestApi, 'isUserExists')
  await contactsStore.saveContact(WRONG_DIGIT, true)
  await contactsStore.updateContactLocalData(WRONG_DIGIT, 'Nobody', '')
  expect(await contactsStore.getShortContact(WRONG_DIGIT)).toMatchObject({ accountType: AccountType.Unknown })
  expect(await contactsStore.isRemoteContactExist(WRONG_DIGIT)).toBe(false)
  expect(await contactsStore.getRemoteDeletedContactsIds([WRONG_DIGIT])).toEqual([])
  // Neither request was made, and nothing entered the cache: an invalid id is turned away before
  // any of that.
  expect([getUserProfile.mock.calls, isUserExists.mock.calls, contactsStore.shortCache.size]).toEqual([[], [], 0])
  expect(await db.Contact.read.exist(WRONG_DIGIT)).toBe(false)
})

it('a guest is asked for as a guest', async () => {
  const id = appendCheckDigit('4829130577160241234')
  const data = { id, attributes: { username: 'Max' } }
  // Nothing but the id tells that this is a guest, and the name Max comes from this answer alone,
  // so finding it proves which request was chosen.
  vi.spyOn(RestApi, 'getGuestProfile').mockResolvedValue({ success: true, code: 200, data, errors: [] })
  expect(await test.contactsStore.getShortContact(id)).toMatchObject({ accountType: AccountType.Guest, name: 'Max' })
})

it('a contact is renewed after a day, and asked for once by many', async () => {
  // Only `Date` is faked. Real timers keep running, so whatever waits for one still goes on.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { contactsStore, getUserProfile, profiles } = test
  // Three calls start together and must share one request: the count below is still 1 after 23
  // hours.
  await Promise.all([
    contactsStore.saveContact(ANNA),
    contactsStore.getShortContact(ANNA),
    contactsStore.saveContact(ANNA),
  ])
  const fetchesAfter = async (hours: number) => {
    vi.setSystemTime(Date.now() + hours * HOUR)
    await contactsStore.saveContact(ANNA, true)
    return getUserProfile.mock.calls.length
  }
  // The hours add up. At 23 the first fetch still holds; at 25 the second one is made; 23 hours
  // after that one, nothing is due yet.
  expect([await fetchesAfter(23), await fetchesAfter(2), await fetchesAfter(23)]).toEqual([1, 2, 2])
  profiles.set(ANNA, 500)
  // 25 hours after the second fetch a third is made, and it fails. The failure counts as an
  // attempt too: 23 hours later nobody asks again, and after 25 the fourth request goes out.
  expect([await fetchesAfter(2), await fetchesAfter(23), await fetchesAfter(2)]).toEqual([3, 3, 4])
})

it('a contact that is still unknown is asked for again after minutes, when a list shows it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { contactsStore, profiles, getUserProfile, books } = test
  profiles.set(ANNA, 500)
  await books.handleUpdatedContacts({ create: [ANNA] })
  profiles.clear()
  const readAfter = async (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    await contactsStore.getLocalSearchContact(ANNA)
    return getUserProfile.mock.calls.length
  }
  // The failed fetch of the creation is the first request. After 9 minutes it is still the only
  // one, after 11 a second has gone out: a placeholder waits minutes where a known contact waits a
  // day.
  expect([await readAfter(9), await readAfter(2)]).toEqual([1, 2])
  await vi.waitFor(() => expect(books.oChats.get(ANNA)?.name).toBe(`Name ${ANNA}`))
})

it('a picture stays when its download fails, and goes when the profile has none that can be shown', async () => {
  const { contactsStore, db, profiles } = test
  const download = vi.spyOn(ContactsStore, 'getBase64FromRemoteAvatar')
  // `picture` is what the download gives: undefined stands for a failed one, an empty string for a
  // file that can't be shown.
  const fetchWith = async (address: string | null, picture?: string) => {
    profiles.set(ANNA, makeProfile(ANNA, { avatar: { value: address } }))
    download.mockResolvedValueOnce(picture)
    const { avatar } = await contactsStore.getRemoteContact(ANNA)
    // An empty picture is stored as none, so the record has undefined where the returned contact
    // has ''.
    expect((await db.Contact.read.short(ANNA))?.avatar).toBe(avatar || undefined)
    return avatar
  }
  expect(await fetchWith('https://x/1', 'data:1')).toBe('data:1')
  // The address has changed, but its download failed: the old picture is better than none.
  expect(await fetchWith('https://x/2')).toBe('data:1')
  expect(download).toHaveBeenLastCalledWith('https://x/2', ANNA, 'token')
  expect(await fetchWith('https://x/3', '')).toBe('')
  expect(await fetchWith('https://x/4', 'data:4')).toBe('data:4')
  expect(await fetchWith(null)).toBeUndefined()
})

it('the own name and picture for a contact outlive a renewal; nothing changes, nobody is told', async () => {
  const { contactsStore, books } = test
  await contactsStore.updateContactLocalData(ANNA, 'Sister', 'data:local')
  await contactsStore.getRemoteContact(ANNA)
  const told = vi.spyOn(books, 'handleUpdatedContacts')
  // The same values once more: without a change no list has to be read again.
  await contactsStore.updateContactLocalData(ANNA, 'Sister', 'data:local')
  expect(told).not.toHaveBeenCalled()
  const local = { localName: 'Sister', localAvatar: 'data:local', name: `Name ${ANNA}` }
  expect(await contactsStore.getShortContact(ANNA)).toMatchObject(local)

  await contactsStore.updateContactLocalData(ANNA, '', 'data:local')
  // Exactly one call in all, for the name that was taken away; the picture passed along is the one
  // already stored.
  expect(told.mock.calls).toEqual([[{ update: [ANNA] }]])
  expect((await contactsStore.getShortContact(ANNA)).localName).toBeUndefined()
  expect(await test.db.Contact.read.local(ANNA)).toEqual({ localAvatar: 'data:local' })
})

it('neither name nor picture stays of whom nothing here names any more', async () => {
  const { contactsStore, db, session, profiles } = test
  const [dora, emil] = [makeId(5), makeId(6)]
  const fritz = makeId(7)
  // Emil is selected and fritz takes part in a call. Neither has a chat or a place in a book, so
  // only these two stores speak for them.
  Object.assign(session, {
    selectionStore: { oParticipants: new Map([[emil, {}]]), updateContact: () => undefined },
    callManagerStore: { cCallsList: [{ oParticipants: [{ userId: fritz }] }] },
  })
  profiles.set(ANNA, makeProfile(ANNA, { company_id: { value: CLINIC } }))
  const left = async () => [...(await db.Contact.read.many([ANNA, BEN, CLARA, CLINIC, dora, emil])).keys()].sort()
  for (const id of [ANNA, BEN, CLARA, dora, emil])
    await contactsStore.updateContactLocalData(id, 'Own name', 'data:own')
  await db.ContactBook.createUpdate({ id: 'book', name: 'Ward', icon: 1, position: 0 })
  await db.ContactBookMember.create('book', BEN)
  await db.Chat.createUpdate({ contactId: CLARA, updatedAt: 1, lastEvent: { type: LastEventType.Multimedia } })
  expect(await left()).toEqual([ANNA, BEN, CLARA, CLINIC, dora, emil])

  await contactsStore.saveContact(fritz)
  await contactsStore.forgetUnneeded([ANNA, dora], false) // they have only got a message of somebody else
  // Without the `false`, a name given by the user no longer protects: anna goes although she has
  // one. Dora was named only in the call before and stays.
  await contactsStore.forgetUnneeded([ANNA, BEN, CLARA, emil, fritz])
  // The clinic was named in neither call. It goes with anna, the only one who belonged to it.
  expect(await left()).toEqual([BEN, CLARA, dora, emil])
  expect(await db.Contact.read.exist(fritz)).toBe(true)
  expect(await db.files.getAvatarUrl(true, ANNA)).toBeUndefined()
  expect((await contactsStore.getShortContact(ANNA)).localName).toBeUndefined() // fetched anew

  // At a start, nobody has been looked at yet. Whoever was given a name or a picture was meant to stay.
  contactsStore.shortCache.clear()
  // Takes dora's name away and leaves the picture. That alone must keep her through the next
  // start, as she has neither a chat nor a place in a book.
  await contactsStore.updateContactLocalData(dora, '', 'data:own')
  contactsStore.shortCache.clear()
  // Without ids, whatever is stored is looked at, as at a start. Anna, fetched anew just before,
  // goes again, since nothing names her.
  await contactsStore.forgetUnneeded()
  expect(await left()).toEqual([BEN, CLARA, dora, emil])
})

it('a picture that the disk would not give up goes at the next start, unless its person is back', async () => {
  const { contactsStore, db, session } = test
  Object.assign(session, {
    selectionStore: { oParticipants: new Map(), updateContact: () => undefined },
    callManagerStore: { cCallsList: [] },
  })
  const people = [ANNA, BEN]
  for (const id of people) await contactsStore.updateContactLocalData(id, '', 'data:own')
  // A removal that fails resolves with an error code and doesn't throw. The pictures of both
  // people are therefore still there after this call.
  const removal = vi.spyOn(db.files, 'removeAvatar').mockResolvedValue('EBUSY')
  await contactsStore.forgetUnneeded(people)
  removal.mockRestore()
  contactsStore.shortCache.clear()
  // Ben is known again before the next start, so his leftover picture belongs to somebody once
  // more and must not be cleared away.
  await contactsStore.saveContact(BEN)
  // The second round shows that the outcome lasts: anna's picture doesn't return, and ben's isn't
  // taken by a removal that is still noted.
  for (let starts = 0; starts < 2; starts++) {
    await contactsStore.forgetUnneeded()
    expect(await Promise.all(people.map(id => db.files.getAvatarUrl(true, id)))).toEqual([undefined, 'data:own'])
  }
})

it('who was in a call with others stays with it, and whoever was given a name stays when their people go', async () => {
  const { contactsStore, db, session, profiles } = test
  Object.assign(session, {
    selectionStore: { oParticipants: new Map(), updateContact: () => undefined },
    callManagerStore: { cCallsList: [] },
  })
  profiles.set(CLARA, makeProfile(CLARA, { company_id: { value: CLINIC } }))
  for (const id of [ANNA, BEN, CLARA]) await contactsStore.saveContact(id)
  await contactsStore.updateContactLocalData(CLINIC, 'Own name', '')
  const times = [{ type: CallHistoryEventType.Start, time: 1 }]
  // Ben didn't send the call. He is found only as a key of its history, so a search by sender
  // alone would lose him.
  const cHistory = { [session.userId]: times, [ANNA]: times, [BEN]: times }
  const call = {
    id: 'call',
    type: MessageType.Call,
    senderId: ANNA,
    createdAt: 1,
    savedAt: 1,
    draft: false,
    read: true,
  }
  await db.Message.create([], { ...call, cHistory }, [])
  const forget = async (ids?: string[]) => {
    contactsStore.shortCache.clear()
    await contactsStore.forgetUnneeded(ids)
    return [...(await db.Contact.read.many([ANNA, BEN, CLARA, CLINIC])).keys()].sort()
  }
  // Ben and clara are both up for removal. Ben stays for the call; clara goes, but her clinic
  // stays, since the user has given it a name.
  expect(await forget([BEN, CLARA])).toEqual([ANNA, BEN, CLINIC].sort())
  expect(await forget()).toEqual([ANNA, BEN, CLINIC].sort())
  await db.Message.delete(['call'])
  // With the call deleted nothing holds anna and ben any longer. The clinic's name doesn't depend
  // on the call.
  expect(await forget()).toEqual([CLINIC])
})

it('statuses are told as they are asked for', async () => {
  const { contactsStore, db } = test
  const lastEvent = { type: LastEventType.File, data: { count: 2 } } as const
  await db.Chat.createUpdate({ contactId: ANNA, updatedAt: 9, lastEvent })
  expect(await contactsStore.getContactChatStatuses(ANNA)).toEqual({})
  const options = ['unreadCount', 'updatedAt'] as const
  const { statuses } = await contactsStore.getShortContact(ANNA, options)
  // `lastEvent` comes along with `updatedAt`, although only the latter was asked for.
  expect(statuses).toEqual({ unreadCount: 0, lastEvent, updatedAt: 9 })
  // The statuses of the call before must not stick to the contact: whoever doesn't ask gets none.
  expect((await contactsStore.getShortContact(ANNA)).statuses).toBeUndefined()
  // Ben has no chat: his count is 0, while `updatedAt` is left out and not set to a made-up time.
  expect(await contactsStore.getContactChatStatuses(BEN, options)).toEqual({ unreadCount: 0 })
})

it('only whoever is not online can be deleted', async () => {
  const { contactsStore, session } = test
  const data = [BEN]
  const check = vi.spyOn(RestApi, 'checkDeletedUsers').mockResolvedValue({ success: true, code: 200, data, errors: [] })
  session.usersStatusesStore.statuses.set(ANNA, true)
  session.usersStatusesStore.statuses.set(BEN, false)
  expect(await contactsStore.getRemoteDeletedContactsIds([ANNA])).toEqual([])
  expect(check).not.toHaveBeenCalled()
  expect(await contactsStore.getRemoteDeletedContactsIds([ANNA, BEN, CLARA])).toEqual([BEN])
  // Anna is online and so can't be deleted. Clara has no known status, which is no proof either
  // way, so she is asked for like ben, who is offline.
  expect(check.mock.calls[0][0]).toEqual([BEN, CLARA])
  check.mockResolvedValue({ success: false, code: 500, errors: [] })
  // A failed check names nobody, even though ben was reported as deleted a moment ago: without an
  // answer, no contact may be marked.
  expect(await contactsStore.getRemoteDeletedContactsIds([BEN])).toEqual([])
})

describe('blocks', () => {
  // Each look at the blocks also checks that the database and the shown set agree, since both are
  // written with each change.
  const getBlocks = async () => {
    const { contactsStore, db } = test
    const stored = new Set(await db.Block.read.all())
    expect(stored).toEqual(contactsStore.oBlocks)
    return [...stored].sort()
  }

  it('follow the server, message after message', async () => {
    const { contactsStore, session, receive, sent, books } = test
    const told = vi.spyOn(books, 'handleUpdatedContacts')
    // The three messages come without a pause. Handled side by side, version 6 could still meet
    // the stored 0, count as a gap and cause a request; one after the other, each finds its
    // predecessor's version, and `sent` stays empty.
    receive('c:gbi', { version: 5, blocks: [ANNA, BEN] })
    receive('c:ubi', { version: 6, blocks: { [ANNA]: false, [CLARA]: true } })
    receive('c:ubi', { version: 7, blocks: { [CLINIC]: true } })
    await vi.waitFor(() => expect(session.userSettingsStore.oBlocksVersion).toBe(7))
    expect(await getBlocks()).toEqual([BEN, CLARA, CLINIC])
    // The first list adds two people, the next message lets one in and blocks another, the last
    // blocks one: just those who are named as changed are passed on.
    expect(told.mock.calls.map(([changes]) => changes?.update?.length)).toEqual([2, 2, 1])
    expect(sent).toEqual([])

    await contactsStore.toggleContactBlockStatus(BEN)
    await contactsStore.toggleContactBlockStatus(ANNA)
    expect(sent.map(({ payload }) => payload)).toEqual([
      { channel: '1', userId: BEN, status: false },
      { channel: '1', userId: ANNA, status: true },
    ])
    // No answer comes to the two requests, so the list stays as the server last gave it.
    expect(await getBlocks()).toEqual([BEN, CLARA, CLINIC])

    // A whole list replaces what is here. An empty one is a valid answer and lets everybody in.
    receive('c:gbi', { version: 8, blocks: [] })
    await vi.waitFor(() => expect(session.userSettingsStore.oBlocksVersion).toBe(8))
    expect(await getBlocks()).toEqual([])
  })

  it('are asked for as a whole when a change was missed', async () => {
    const { session, receive, sent } = test
    receive('c:ubi', { version: 3, blocks: { [ANNA]: true } })
    // Version 3 doesn't follow 0, so something in between was missed. The change is applied all
    // the same, and the request goes out only after it, which is why the stored list can be
    // checked right after this wait.
    await vi.waitFor(() => expect(sent).toEqual([{ type: 'c:gbo', payload: { channel: '1' } }]))
    expect(await getBlocks()).toEqual([ANNA])
    // Stays at 0 until the whole list has come. Taking over the 3 would hide the gap, and a later
    // 4 would look like the next in order.
    expect(session.userSettingsStore.oBlocksVersion).toBe(0)
  })
})

// The two results are for the last name first and for the first name first. Next to Hans Müller,
// Helga Müller shares 'Müller, H.' but not 'Hans M.'; Hans Meier shares 'Hans M.' but not 'Müller,
// H.'. Whoever has been given a name by the user is shown by that and can't be mixed up.
it.each([
  ['who shares both names', { firstName: 'Hans', name: 'Müller' }, {}, [true, true]],
  ['with the same last name and initial', { firstName: 'Helga', name: 'Müller' }, {}, [true, false]],
  ['with the same first name and initial', { firstName: 'Hans', name: 'Meier' }, {}, [false, true]],
  ['who bears another name', { firstName: 'Otto', name: 'Müller' }, {}, [false, false]],
  ['who has a name of the own', { firstName: 'Helga', name: 'Müller' }, { localName: 'Aunt' }, [false, false]],
])(
  'somebody %s may be mixed up by their short name',
  async (_, names, { localName }: { localName?: string }, expected) => {
    const { contactsStore, db } = test
    const hans = { id: ANNA, updatedAt: 1, accountType: AccountType.Private, firstName: 'Hans', name: 'Müller' }
    await db.Contact.createUpdate(hans)
    await db.Contact.createUpdate({ ...hans, id: BEN, ...names })
    if (localName) await db.Contact.update.local(BEN, localName, null)
    expect(await Promise.all([true, false].map(isLastFirst => contactsStore.hasNamesake(hans, isLastFirst)))).toEqual(
      expected,
    )
  },
)
