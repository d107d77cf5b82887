/*
 * Runs the manager and its books against a real SQLite engine, which is started once and shared,
 * while each test sets up its own contacts and initializes the books anew. Most checks compare
 * what the stores show with what the tables hold. Where the order of events matters, a mock holds
 * an answer back until the test releases it, so that an old reading can be made to end after a
 * newer one. Tests that need a reading at once, not a gathered one, move Date.now forward.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { LastEventType } from 'src/core/records/message-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { ANNA, BEN, CLARA, CLINIC, makeId, startContacts, type TestContacts } from '../contacts/test-contacts'
import { ContactBooksManager, type SyncedContactBook } from './contact-books-manager'

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestContacts
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startContacts(engine.sqlite)
  await test.books.initialize()
})
// A spy on Date.now or console.error would otherwise reach into the next test.
afterEach(() => vi.restoreAllMocks())

/** What the user sees must be what the next start finds. */
async function read() {
  const shown = test.books.cSortedContactBooks.map(({ oData }) => oData)
  const stored = [...(await test.db.ContactBook.read.all()).values()]
  // Sorted here, so that the check does not depend on the order in which the table returns its
  // rows.
  expect(stored.toSorted((a, b) => a.position - b.position)).toEqual(shown)
  // Positions have to run from 0 without a gap: addBook takes the number of books as the next
  // position, which would be in use already if a deletion had left a hole.
  expect(shown.map(({ position }) => position)).toEqual(shown.map((_, i) => i))
  return shown.map(({ name }) => name)
}
const bookNamed = (name: string) => test.books.cSortedContactBooks.find(({ oData }) => oData.name === name)!
/**
 * Sorted by id, because members may arrive in another order than they were added. Expected lists
 * have to be in id order too.
 */
const membersOf = (name: string) => [...bookNamed(name).oMembers.keys()].sort()

const addChat = (contactId: string, updatedAt = 1) =>
  test.db.Chat.createUpdate({ contactId, updatedAt, lastEvent: { type: LastEventType.File, data: { count: 1 } } })

/**
 * Fills in what a test leaves out, and what it gives wins, as it is spread last. The first
 * argument { id: 'x', icon: 4 } becomes a book named 'x' with icon 4, position 0 and no members.
 */
const received = (...books: (Partial<SyncedContactBook> & { id: string })[]) =>
  Object.fromEntries(
    books.map((book, position) => [book.id, { name: book.id, icon: 1, position, membersIds: [], ...book }]),
  )

it('start with three, the first one open; there is room for seven', async () => {
  const { books } = test
  expect(await read()).toEqual(['Business', 'Private', 'Medical'])
  expect(books.cActiveContactBook?.oData).toMatchObject({ name: 'Business', icon: 77 })
  // The five wait for each other in the queue, so each sees the size the one before has left. 'a'
  // to 'd' take positions 3 to 6; 'e' then finds 7 books and is left out without an error.
  await Promise.all(['a', 'b', 'c', 'd', 'e'].map(name => books.create(1, name)))
  expect(books.cCanCreateContactBook).toBe(false)
  expect(await read()).toEqual(['Business', 'Private', 'Medical', 'a', 'b', 'c', 'd'])
})

it('are named, renamed, moved and deleted', async () => {
  const { books } = test
  books.setEditContactBookId(true)
  await books.confirmEdit(5, 'Family')
  books.setEditContactBookId(bookNamed('Private').oData.id)
  await books.confirmEdit(6, 'Friends')
  // The confirmation before has already set the edited id to null, so this one finds nothing to
  // rename or create.
  await books.confirmEdit(7, 'Nobody asked')
  expect(await read()).toEqual(['Business', 'Friends', 'Medical', 'Family'])
  // Without Business, the others are Friends, Medical and Family; put in at 3, it comes last. All
  // four positions change, so each book is stored anew.
  await books.updatePosition(0, 3)
  expect(await read()).toEqual(['Friends', 'Medical', 'Family', 'Business'])

  // Business is still the open book, since moving it does not change the active id. Once it is
  // gone, the manager's reaction opens the first of those left, Friends.
  books.setDeleteContactBookId(books.oActiveContactBookId)
  await books.confirmDelete()
  // A second click: the id was cleared before the first deletion began, so nothing else is
  // deleted.
  await books.confirmDelete()
  expect(await read()).toEqual(['Friends', 'Medical', 'Family'])
  expect(books.cActiveContactBook?.oData.name).toBe('Friends')
})

// The target index counts in the list without the moved element. From 0 to 2, 'a' is taken out of
// 'abc' and put after two others, 'b' and 'c'; from 2 to 0, 'c' goes before 'a' and 'b'.
it.each([
  [0, 2, 'bca'],
  [2, 0, 'cab'],
  [1, 1, 'abc'],
])('the element at %i goes to %i: %s', (from, to, expected) => {
  expect(ContactBooksManager.moveArrayElement(['a', 'b', 'c'], from, to).join('')).toBe(expected)
})

it('hold contacts, each in as many books as the user likes, until it leaves them all', async () => {
  const { books, db } = test
  await bookNamed('Business').createMember(ANNA)
  // Both calls go straight to the store, which is busy with ANNA when BEN is asked for, so BEN is
  // dropped. Waiting for a turn is left to addMember of the manager.
  await Promise.all([bookNamed('Private').createMember(ANNA), bookNamed('Private').createMember(BEN)])
  expect([membersOf('Business'), membersOf('Private')]).toEqual([[ANNA], [ANNA]])

  // Not awaited, so that Business is busy when the deletion begins. Without waiting, deleteMember
  // would return at once and ANNA would stay there.
  const adding = bookNamed('Business').createMember(CLARA)
  books.setDeleteContactId(ANNA)
  await Promise.all([adding, books.confirmDeleteContactFromAll()])
  expect([membersOf('Business'), membersOf('Private'), books.oDeleteContactId]).toEqual([[CLARA], [], null])
  // Leaving the books removes the memberships; the contact itself stays stored.
  expect(await db.Contact.read.exist(ANNA)).toBe(true)
  await books.initializeContactBooks()
  // A new store starts to read its members in its constructor and nobody awaits that, so they may
  // still be missing when the books are shown.
  await vi.waitFor(() => expect(membersOf('Business')).toEqual([CLARA]))
})

it('lose whoever leaves them all, also where somebody else is being dropped on one', async () => {
  const { books } = test
  const business = bookNamed('Business')
  await business.createMember(ANNA)
  books.setDeleteContactId(ANNA)
  // CLARA and the deletion both wait for BEN and wake together. Whoever goes first makes the book
  // busy again, so the other has to look once more, which is why the manager waits in a loop.
  const dropped = [BEN, CLARA].map(contactId => books.addMember(business.oData.id, contactId))
  await Promise.all([...dropped, books.confirmDeleteContactFromAll()])
  expect(membersOf('Business')).toEqual([BEN, CLARA])
})

it('take whoever is dropped on them, one right after the other', async () => {
  const { id } = bookNamed('Business').oData
  // The second BEN gets his turn when he is a member already and is skipped. The user's own id is
  // refused before any waiting.
  const dropped = [ANNA, BEN, CLARA, BEN, test.session.userId]
  await Promise.all(dropped.map(contactId => test.books.addMember(id, contactId)))
  expect(membersOf('Business')).toEqual([ANNA, BEN, CLARA])
})

it('a member that can not be stored leaves the book usable', async () => {
  const business = bookNamed('Business')
  vi.spyOn(test.db.ContactBookMember, 'create').mockRejectedValueOnce(new Error('disk full'))
  await expect(business.createMember(ANNA)).rejects.toThrow('disk full')
  // The flag is cleared although the work threw, and nobody is shown, because members are loaded
  // only after they are stored.
  expect([business.oBusy, business.oMembers.size]).toEqual([false, 0])
  // The altered id does not pass validateUserId, so the call ends without an error and before
  // anything is saved.
  await business.createMember(`${ANNA.slice(0, -1)}x`)
  await business.createMember(BEN)
  expect(membersOf('Business')).toEqual([BEN])
})

it('of another device replace all; members are fetched afterwards', async () => {
  const { books, getUserProfile, db } = test
  // Released only after the checks below. If replaceAll waited for its members to be fetched, the
  // test would hang at its await.
  let answer!: () => void
  const slow = new Promise<void>(resolve => (answer = resolve))
  getUserProfile.mockImplementationOnce(async () => {
    await slow
    return { success: false, code: 500, errors: [] }
  })
  await books.replaceAll(
    received({ id: 'x', icon: 4, membersIds: [ANNA, BEN] }, { id: 'y', membersIds: [BEN, BEN, 'no id'] }),
  )
  expect(await read()).toEqual(['x', 'y'])
  expect(books.oActiveContactBookId).toBe('x')
  const { byContactBookId } = db.ContactBookMember.read
  // Already stored while the fetch is still held back. For 'y', the duplicate BEN and the
  // malformed id are gone: [BEN, BEN, 'no id'] became [BEN].
  expect([await byContactBookId('x'), await byContactBookId('y')]).toEqual([[ANNA, BEN], [BEN]])
  answer()
  await vi.waitFor(() => expect([membersOf('x'), membersOf('y')]).toEqual([[ANNA, BEN], [BEN]]))

  // An empty replacement leaves the table empty, and loadBooks then adds the three default books,
  // as on a first start.
  await books.replaceAll({})
  expect(await read()).toEqual(['Business', 'Private', 'Medical'])
})

it('stay as they are when the replacement fails', async () => {
  const { books, db } = test
  await bookNamed('Medical').createMember(ANNA)
  // SQLite itself refuses the first member row, so the real replacement fails while it is at work.
  // ANNA has to be added before, as the trigger would stop her too.
  const full = `CREATE TRIGGER full BEFORE INSERT ON ContactBookMember BEGIN SELECT RAISE(ABORT, 'disk full'); END`
  await db.executeStatement('trigger', { statement: full })
  vi.spyOn(console, 'error').mockReturnValue()
  await expect(books.replaceAll(received({ id: 'x', membersIds: [BEN] }))).rejects.toThrow('disk full')
  // The old stores are destroyed only after the table has been replaced, so after a failure they
  // are still the ones shown and still work.
  expect(await read()).toEqual(['Business', 'Private', 'Medical'])
  expect(membersOf('Medical')).toEqual([ANNA])
  // The failed replacement must not block the queue for whatever comes next. A new book has no
  // members, so the trigger does not concern it.
  await books.create(1, 'Still works')
  expect(await read()).toHaveLength(4)
})

it('changed on two devices at once end as one of them has them', async () => {
  const { books, db } = test
  const medical = bookNamed('Medical')
  // All are started without waiting. The replacements and the creation run in turn, while the
  // calls on medical run beside them. The first replacement brings a book with the id of medical,
  // so a late write of the old store could land in the new book.
  const changes = [
    medical.createMember(ANNA),
    books.replaceAll(received({ id: 'x', membersIds: [CLARA] }, { id: medical.oData.id, name: 'Theirs' })),
    medical.update(1, 'Mine'),
    books.create(1, 'New'),
    books.replaceAll(received({ id: 'z', membersIds: [CLINIC] })),
    medical.move(5),
  ]
  await Promise.all(changes)
  // The old store was destroyed by the first replacement, so this call and the next return without
  // writing.
  await medical.update(1, 'Too late')
  await medical.createMember(BEN)
  expect(await read()).toEqual(['z'])
  // Read from the table itself, because rows left behind by a vanished book would not show up in
  // any store.
  const { values } = await db.executeQuery('members', { statement: 'SELECT * FROM ContactBookMember' })
  expect(values).toEqual([{ contactBookId: 'z', contactId: CLINIC }])
})

it('chats come and go; members are renewed and stay', async () => {
  const { books, db, contactsStore } = test
  await bookNamed('Private').createMember(ANNA)
  for (const id of [ANNA, BEN]) await addChat(id)
  await books.handleUpdatedContacts({ create: [ANNA, BEN] })
  expect([...books.oChats.keys()]).toEqual([ANNA, BEN])
  // Kept to be compared by identity below.
  const untouched = bookNamed('Business').oMembers

  await addChat(ANNA, 2)
  await contactsStore.updateContactLocalData(ANNA, 'Sister', '')
  await vi.waitFor(() =>
    expect(books.oChats.get(ANNA)).toMatchObject({ localName: 'Sister', statuses: { updatedAt: 2 } }),
  )
  await vi.waitFor(() => expect(bookNamed('Private').oMembers.get(ANNA)?.localName).toBe('Sister'))

  await db.Chat.delete(ANNA)
  // CLARA has no chat, so her update is filtered out and does not add her to the chats. ANNA loses
  // her chat but is read anew as a member of Private, hence without updatedAt.
  await books.handleUpdatedContacts({ delete: [ANNA], update: [CLARA] })
  expect([...books.oChats.keys()]).toEqual([BEN])
  expect(bookNamed('Private').oMembers.get(ANNA)?.statuses).not.toHaveProperty('updatedAt')
  // The very same map: none of the ids is a member of Business, so it loads nothing and its
  // observers are not woken.
  expect(bookNamed('Business').oMembers).toBe(untouched)

  await addChat(CLARA)
  await books.handleUpdatedContacts({ create: [CLARA] })
  expect([...books.oChats.keys()]).toEqual([BEN, CLARA])
})

it('a slow old reading neither replaces a newer one nor brings a deleted chat back', async () => {
  const { books, contactsStore } = test
  const read = contactsStore.getLocalSearchContact
  const answers: ((name: string) => void)[] = []
  // Inherits everything from the real session except the contacts store. No contact is found
  // stored, so each is read singly and waits in answers until the test names it.
  const manager = new ContactBooksManager(
    Object.assign(Object.create(books._session), {
      contactsStore: {
        getStoredSearchContacts: async () => new Map(),
        getLocalSearchContact: async (id: string) => {
          const localName = await new Promise<string>(resolve => answers.push(resolve))
          return { ...(await read(id)), localName }
        },
      },
    }),
  )
  // Every look at the clock is a second later, so the wait comes out negative, such as 100 - 1000,
  // and each change is read at once instead of being gathered.
  let time = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => (time += 1000)) // each is told of long after the one before
  const [first, second, third] = [{ create: [ANNA] }, { update: [ANNA] }, { create: [BEN] }].map(
    manager.handleUpdatedContacts,
  )
  // Three readings, though ANNA was not shown yet when her update came: a contact that is still
  // being loaded has to count as known, or the update would be filtered out.
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  // The newer reading of ANNA ends first; the older one then has to be ignored, as does that of
  // BEN, whose chat is deleted before his answer comes.
  answers[1]('new')
  await second
  answers[0]('old')
  await first
  await manager.handleUpdatedContacts({ delete: [BEN] })
  answers[2]('gone')
  await third
  expect([...manager.oChats.values()].map(({ id, localName }) => [id, localName])).toEqual([[ANNA, 'new']])
})

it('where messages were read, only their number is looked up, and it holds against what was asked before', async () => {
  const { books, db, contactsStore } = test
  for (const id of [ANNA, BEN]) await contactsStore.saveContact(id)
  for (const id of [ANNA, BEN]) await addChat(id)
  const insert = `INSERT INTO Message (id, type, senderId, createdAt, savedAt, draft, read) VALUES (?, 'Editor', ?, 0, 0, 0, 0)`
  // Message 0 is from ANNA, 1 and 2 are from BEN, so the counts start as 1 and 2, with BEN's 2
  // once more for his membership in Private.
  const values = [ANNA, BEN, BEN].map((senderId, i) => [String(i), senderId])
  await db.executeTransaction(
    'unread',
    values.map(row => ({ statement: insert, values: row })),
  )
  await books.handleUpdatedContacts({ create: [ANNA, BEN] })
  await bookNamed('Private').createMember(BEN)
  const readStored = contactsStore.getStoredSearchContacts
  const read = vi.spyOn(contactsStore, 'getStoredSearchContacts')
  const counts = () =>
    [...books.oChats.values(), ...bookNamed('Private').oMembers.values()].map(contact => contact.statuses?.unreadCount)
  expect(counts()).toEqual([1, 2, 2])
  await db.Message.update.read('1', true)
  await books.handleUpdatedContacts({ read: [BEN] })
  expect(counts()).toEqual([1, 1, 1])
  // Flattened down to the ids, so this says that no contact was read again: only the counts were
  // asked for.
  expect(read.mock.calls.flat(2)).toEqual([])

  let answer = () => {}
  // Takes the old rows first and holds them back, so that they arrive after everything has been
  // marked as read. ANNA's old count of 1 must not replace the newer 0.
  read.mockImplementationOnce(async ids => {
    const old = await readStored(ids)
    await new Promise<void>(resolve => (answer = resolve))
    return old
  })
  const late = books.handleUpdatedContacts({ update: [ANNA] })
  await vi.waitUntil(() => read.mock.calls.flat(2).length)
  await db.Message.update.readAll()
  await books.handleUpdatedContacts({ read: 'all' })
  answer()
  await late
  expect(counts()).toEqual([0, 0, 0])
})

it('what is marked as read before its chat is shown does not come as unread', async () => {
  const { books, db, contactsStore } = test
  await contactsStore.saveContact(BEN)
  await addChat(BEN)
  const insert = `INSERT INTO Message (id, type, senderId, createdAt, savedAt, draft, read) VALUES ('1', 'Editor', ?, 0, 0, 0, 0)`
  await db.executeTransaction('unread', [{ statement: insert, values: [BEN] }])
  const readStored = contactsStore.getStoredSearchContacts
  const answers: (() => void)[] = []
  vi.spyOn(contactsStore, 'getStoredSearchContacts').mockImplementationOnce(async ids => {
    const old = await readStored(ids)
    await new Promise<void>(resolve => answers.push(resolve))
    return old
  })
  // BEN is not shown yet when all is marked as read. The count has to be kept for a chat that is
  // still loading, or his old row would bring back 1.
  const loaded = books.handleUpdatedContacts({ create: [BEN] })
  await vi.waitUntil(() => answers.length)
  await db.Message.update.readAll()
  await books.handleUpdatedContacts({ read: 'all' })
  answers[0]()
  await loaded
  expect(books.oChats.get(BEN)?.statuses?.unreadCount).toBe(0)
})

it('how much is unread is asked for at once, before other devices are told of thousands of messages', async () => {
  const { books, contactsStore } = test
  await contactsStore.saveContact(ANNA)
  await addChat(ANNA)
  await books.initializeChats()
  const ask = vi.spyOn(contactsStore, 'getUnreadCounts')
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 1000) // what follows quickly is gathered
  const reading = books.handleUpdatedContacts({ read: 'all' })
  // Checked before any await, so readChanges must reach the counting without a pause. One call
  // only: the chats ask, while the three books have no members to ask for.
  expect(ask).toHaveBeenCalledOnce()
  await reading
})

it('the chats of messages that come at once are read together, and end as the last one has left them', async () => {
  const { books, db, contactsStore } = test
  for (const id of [ANNA, BEN, CLARA]) await contactsStore.saveContact(id)
  for (const id of [ANNA, BEN, CLARA]) await addChat(id)
  await books.handleUpdatedContacts({ create: [ANNA, BEN, CLARA] })
  const read = vi.spyOn(contactsStore, 'getStoredSearchContacts')
  await db.Chat.delete(BEN)
  const changes = Array.from({ length: 100 }, (_, i) => ({ create: [[ANNA, CLARA][i % 2]] }))
  // Reversed only to pick the promise of the last call; the calls themselves run in order. Joined,
  // BEN and CLARA first leave the created ones, then CLARA returns, which leaves ANNA and CLARA
  // created and BEN deleted.
  const [last] = [...changes, { create: [BEN] }, { delete: [BEN, CLARA] }, { create: [CLARA] }]
    .map(books.handleUpdatedContacts)
    .reverse()
  await last
  expect([...books.oChats.keys()].sort()).toEqual([ANNA, CLARA].sort())
  // One reading for the first change, if it is not gathered itself, and one for all the others
  // together.
  expect(read.mock.calls.length).toBeLessThanOrEqual(2)
})

it('known chats are shown while an unknown contact is still being fetched', async () => {
  const { books, contactsStore, getUserProfile } = test
  await contactsStore.saveContact(ANNA)
  for (const id of [ANNA, BEN]) await addChat(id)
  let answer = () => {}
  const fetch = getUserProfile.getMockImplementation()!
  getUserProfile.mockImplementation(async (...args) => {
    await new Promise<void>(resolve => (answer = resolve))
    return fetch(...args)
  })
  const loaded = books.initializeChats()
  await vi.waitFor(() => expect([...books.oChats.keys()]).toEqual([ANNA]))
  // The answer can be released only after the mock has been entered. Before that it is an empty
  // function, and the loading would never end.
  await vi.waitFor(() => expect(getUserProfile).toHaveBeenCalledTimes(2))
  answer()
  await loaded
  expect([...books.oChats.keys()]).toEqual([ANNA, BEN])
})

it('somebody whom the disk refuses keeps no other chat from being shown', async () => {
  const { books, db } = test
  // With ANNA there are 61 chats, more than the 50 loaded first, so the later reading of all of
  // them is covered too.
  const others = Array.from({ length: 60 }, (_, i) => makeId(100 + i))
  for (const id of [ANNA, ...others]) await addChat(id)
  const store = db.Contact.createUpdate
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(db.Contact, 'createUpdate').mockImplementation(async contact => {
    if (contact.id === ANNA) throw new Error('disk full')
    await store(contact)
  })
  await books.initializeChats()
  expect([...books.oChats.keys()].sort()).toEqual(others)
})

it('a chat that comes while the chats are being read stays, and one that goes then stays away', async () => {
  const { books, db } = test
  await addChat(ANNA)
  const { allContactsIds } = db.Chat.read
  // With no chat shown yet, initializeChats asks for the ids twice. The first answer, [ANNA], is
  // outdated by the time it is returned; the second finds [BEN], and the list is reset to that.
  vi.spyOn(db.Chat.read, 'allContactsIds').mockImplementationOnce(async () => {
    const ids = await allContactsIds()
    await addChat(BEN)
    await db.Chat.delete(ANNA)
    await books.handleUpdatedContacts({ create: [BEN], delete: [ANNA] })
    return ids
  })
  await books.initializeChats()
  expect([...books.oChats.keys()]).toEqual([BEN])
})
