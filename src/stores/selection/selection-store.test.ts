/*
 * Drives a SelectionStore through its public methods, with a session of spies and small
 * observables in place of the other stores. Most tests reduce the outcome to a short string, the
 * mode and then the three lists, so one comparison covers who is addressed, where and in which
 * order. Saving contacts is a spy too, which lets some tests hold its promise back and release it
 * late or out of order.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import { createDice } from 'src/core/test-dice'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { LIST_TYPES, ParticipantType } from './participants'
import { SelectionStore } from './selection-store'

const { To, Cc, Bcc } = ListType
/**
 * Two addresses fill the quota, so the test of the limit needs no long list.
 */
const MAX_EMAILS = 2

const person = (id: string, accountType = AccountType.Private): ShortContact => ({ id, accountType, updatedAt: 0 })
const item = (id: string) => ({ type: ParticipantType.Contact as const, id, contact: person(id), invitee: false })
const email = (id: string) => ({ type: ParticipantType.Email as const, id, email: id })
const [ANNA, BEN, CLARA, GUEST] = [person('anna'), person('ben'), person('clara'), person('guest', AccountType.Guest)]

const saveListedContact = vi.fn()
const saveContact = vi.fn()
const getShortContact = vi.fn()
const showPanel = vi.fn()
const openDeletedUsersModal = vi.fn()
const statuses = { subscribe: vi.fn(), unsubscribe: vi.fn() }
const report = vi.fn()

/**
 * The store is built anew for each test. The other two are the same observables that its session
 * holds, so a test can read what the store has switched or change a setting behind its back.
 */
let store: SelectionStore
let search: { oMultiselection: boolean }
let settings: { oSelectedListTypes: readonly ListType[] }

beforeEach(() => {
  // This drops recorded calls and also the results a test has set, so it must come before the
  // default answer of getShortContact, which it would otherwise wipe out.
  vi.resetAllMocks()
  getShortContact.mockResolvedValue({})
  LocalEvents.subscribe({ type: LocalEventType.Error, callback: report })
  const dashboardSearch = observable({
    oMultiselection: false,
    enableMultiselection: () => void (search.oMultiselection = true),
    disableMultiselection: () => void (search.oMultiselection = false),
  })
  // Shallow, so that the array of list types is kept as it is and replaced as a whole.
  const userSettingsStore = observable(
    {
      oSelectedListTypes: [To] as readonly ListType[],
      setSelectedListTypes: (value: readonly ListType[]) => void (settings.oSelectedListTypes = value),
    },
    {},
    { deep: false },
  )
  // The methods above write through these variables, so both must be set before the store can call
  // them.
  search = dashboardSearch
  settings = userSettingsStore
  const session = {
    userId: 'me',
    dashboardSearch,
    userSettingsStore,
    contactsStore: { saveListedContact, saveContact, getShortContact },
    panelsStore: { showPanel },
    chatStore: { openDeletedUsersModal },
    usersStatusesStore: statuses,
  }
  const root = { settingsStore: { oGeneralSettings: { maxEmailParticipants: MAX_EMAILS } } }
  store = new SelectionStore(root as unknown as RootStore, session as unknown as SessionStore)
})
afterEach(() => {
  store.destroy()
  // The subscription is made outside the store, so destroying the store can't be relied on to end
  // it; left in place, the spy would be subscribed once more by the next test.
  LocalEvents.unsubscribe({ type: LocalEventType.Error, callback: report })
})

/** "anna ben / clara /": the lists To, Cc and Bcc in their order. */
const show = () => LIST_TYPES.map(type => store.cOrderedParticipantsIdsMap[type].join(' ')).join(' / ')
/**
 * The order of the checks matters: "chat" and "blank" are both single mode and differ only in
 * whether there is an active contact. That is why a lone mail address reads as "blank" although a
 * list holds it.
 */
const mode = () => (store.oSelfMode ? 'self' : !store.oSingleMode ? 'several' : store.cActiveContact ? 'chat' : 'blank')
const open = (contact: ShortContact) => store.activateContactMode(contact)
const toggle = (contact: ShortContact) => store.toggleContactParticipant(contact)

describe('who is addressed', () => {
  it.each<[string, () => unknown, string]>([
    ['a click opens a chat', () => open(ANNA), 'chat: anna /  / '],
    ['a click on oneself opens the notes', () => open(person('me')), 'self:  /  / '],
    ['ticking oneself does the same', () => toggle(person('me')), 'self:  /  / '],
    [
      'nobody is an addressee of their own',
      async () => (await toggle(ANNA), toggle(person('me'))),
      'several: anna /  / ',
    ],
    ['ticking another one leaves the chat', async () => (await open(ANNA), toggle(BEN)), 'several: ben /  / '],
    ['ticking the one of the chat keeps them', async () => (await open(ANNA), toggle(ANNA)), 'several: anna /  / '],
    ['the last one unticked leaves nobody', async () => (await toggle(ANNA), toggle(ANNA)), 'blank:  /  / '],
    [
      'ticking who stands in another list brings them to the end of this one',
      () => (store.setupLists({ [To]: [item('ben')], [Cc]: [item('anna')] }), toggle(ANNA)),
      'several: ben anna /  / ',
    ],
    [
      'who is named twice stands in the later list',
      () => store.setupLists({ [To]: [item('anna'), item('ben')], [Cc]: [item('anna')] }),
      'several: ben / anna / ',
    ],
    [
      'who comes after a reply to all stands last',
      () => (store.setupContacts([CLARA, BEN, ANNA]), toggle(person('dora'))),
      'several: clara ben anna dora /  / ',
    ],
    [
      'who comes after others have gone stands last',
      async () => {
        // Places can't come from a head count. Were Clara still numbered 3 and Dora numbered by
        // the count, Dora would get 2 and stand before her.
        store.setupContacts([ANNA, BEN, CLARA])
        for (const { id } of [ANNA, BEN]) store.removeParticipant(id)
        await toggle(person('dora'))
        store.addEmailParticipant(To, 'a@b.c')
      },
      'several: clara dora a@b.c /  / ',
    ],
    ['a single address is no chat', () => store.setupLists({ [To]: [email('a@b.c')] }), 'blank: a@b.c /  / '],
    [
      'a list that is switched off takes its people along',
      () => (store.addSelectedListType(Cc), store.addEmailParticipant(Cc, 'a@b.c'), store.removeSelectedListType(Cc)),
      'several:  /  / ',
    ],
  ])('%s', async (_, act, expected) => {
    // Some acts return a promise and others nothing; await takes both.
    await act()
    expect(`${mode()}: ${show()}`).toBe(expected)
  })

  it('several are picked in the search as long as there are several', async () => {
    await open(ANNA)
    expect([search.oMultiselection, showPanel.mock.calls]).toEqual([false, [[PanelId.Dialog]]])
    // Ben replaces Anna here, so only one person is chosen, yet multiselection goes on: it follows
    // the mode, not the number of people. Removing him empties the selection and turns it off
    // again.
    await toggle(BEN)
    expect(search.oMultiselection).toBe(true)
    store.removeParticipant(BEN.id)
    expect(search.oMultiselection).toBe(false)
  })
})

it('who has vanished since the list was made is told once, and known as deleted', async () => {
  let answer = () => undefined as void
  // The promise runs its function at once, so answer is already the real resolver before the store
  // calls saveContact.
  saveContact.mockReturnValue(new Promise<void>(resolve => (answer = resolve)))
  getShortContact.mockResolvedValue({ deleted: true })
  await open(ANNA)
  // Opening has finished while the save is still pending, so the chat shows the contact as it was
  // in the list. That it is deleted comes out only after the save.
  expect(store.cActiveContact).toEqual(ANNA)
  answer()
  await vi.waitFor(() => expect(openDeletedUsersModal.mock.calls).toEqual([[[ANNA.id]]]))
  expect(store.cActiveContact?.deleted).toBe(true)
  // The contact now carries its deleted mark, and opening it again must not save it a second time.
  await open(store.cActiveContact!)
  expect(saveContact).toHaveBeenCalledOnce()
})

describe('a choice that takes long', () => {
  // One resolver for each pending saveListedContact, in the order of the calls. The tests share
  // the array, so it is emptied before each of them.
  const releases: (() => void)[] = []
  // A timer fires only after the waiting promise callbacks have run, so whatever the store does
  // after a save is done by then.
  const settle = () => new Promise(resolve => setTimeout(resolve))
  beforeEach(() => {
    releases.length = 0
    // The outer beforeEach runs first and resets the spies, so this slow version holds for the
    // tests of this block only.
    saveListedContact.mockImplementation(() => new Promise<void>(resolve => releases.push(resolve)))
  })

  it.each<[string, (() => unknown)[], string]>([
    ['another chat', [() => open(ANNA), () => open(BEN)], 'chat: ben /  / '],
    ['one that was ticked', [() => open(ANNA), () => toggle(BEN)], 'several: ben /  / '],
    ['a chat after a tick', [() => toggle(ANNA), () => open(BEN)], 'chat: ben /  / '],
    ['an emptied selection', [() => open(ANNA), () => store.activateBlankMode()], 'blank:  /  / '],
  ])('never undoes a newer one: %s', async (_, acts, expected) => {
    // Nothing is awaited, since no save ends before it is released.
    for (const act of acts) void act()
    // The newest save ends first and the older ones come late, each with time to take effect. With
    // Anna opened before Ben, Ben's chat is there when Anna's save ends, and it must stay.
    for (const release of releases.toReversed()) {
      release()
      await settle()
    }
    expect(`${mode()}: ${show()}`).toBe(expected)
  })

  it('two ticks in a row count both', async () => {
    void toggle(ANNA)
    void toggle(BEN)
    for (const release of releases.toReversed()) release()
    await settle()
    // Ben's save is released first, so he stands before Anna: the place follows the end of the
    // save, not the tick.
    expect(show()).toBe('ben anna /  / ')
  })
})

describe('moving', () => {
  beforeEach(() => {
    store.setupLists({ [To]: ['a', 'b', 'c'].map(item), [Cc]: ['d', 'e'].map(item) })
  })
  // The collisions are the ids that were hit, people or names of lists. A list among them is what
  // allows a move onto one of its people.
  const drag = (id: string, over: string | null, ...collisions: string[]) =>
    store.handleDragOver({
      active: { id },
      over: over ? { id: over } : null,
      collisions: collisions.map(collision => ({ id: collision })),
    })

  // In the first row, e has index 1 in Cc, so findDragTarget gives the order 2 and a lands between
  // d and e. Without Cc among the collisions the same drag gives null. A drop sorts within one
  // list only, so c dropped on d stays where it was.
  it.each<[string, () => unknown, string]>([
    ['over a person of another list: before them', () => drag('a', 'e', 'e', Cc), 'b c / d a e / '],
    ['over an empty place: to the end', () => drag('a', Cc, Cc), 'b c / d e a / '],
    ['over an empty list', () => drag('d', Bcc, Bcc), 'a b c / e / d'],
    ['within its list, not before it is dropped', () => drag('a', 'c', 'c', To), 'a b c / d e / '],
    ['over nothing', () => drag('a', null), 'a b c / d e / '],
    ['over a person whose list is not hit', () => drag('a', 'e', 'e'), 'a b c / d e / '],
    ['dropped further down', () => store.handleDragEnd('a', 'b'), 'b a c / d e / '],
    ['dropped further up', () => store.handleDragEnd('c', 'a'), 'c a b / d e / '],
    ['dropped on another list', () => store.handleDragEnd('c', 'd'), 'a b c / d e / '],
    ['far beyond the end', () => store.moveParticipant('a', Cc, 99), 'b c / d e a / '],
    ['who is not there', () => store.moveParticipant('x', Cc, 1), 'a b c / d e / '],
  ])('%s', (_, act, expected) => {
    act()
    expect(show()).toBe(expected)
  })

  it('whatever is moved, everybody stands in one list, and each list counts from 1', () => {
    const random = createDice(7)
    for (let move = 0; move < 500; move++) {
      // The order goes up to 6 while there are five people, so places beyond the end of a list are
      // tried as well.
      const [id, listType, order] = ['abcde'[random(5)], LIST_TYPES[random(3)], 1 + random(6)]
      store.moveParticipant(id, listType, order)
      const lists = LIST_TYPES.map(type => store.cOrderedParticipantsMap[type])
      // Sorted and joined, the ids show at once whether somebody was lost or stands in two lists.
      expect(
        lists
          .flat()
          .map(participant => participant.id)
          .sort()
          .join(''),
      ).toBe('abcde')
      for (const list of lists) expect(list.map(participant => participant.order)).toEqual(list.map((_, i) => i + 1))
      // The length is read after the move and includes whoever was moved. An order of 6 in a list
      // that now has 3 people means the last place, index 2.
      const place = Math.min(order, store.cOrderedParticipantsIdsMap[listType].length) - 1
      expect(store.cOrderedParticipantsIdsMap[listType][place]).toBe(id)
    }
  })
})

it('takes no more e-mail addresses than are allowed', () => {
  store.openCreateEmail(Cc)
  store.addEmailParticipant(Cc, 'a@b.c')
  store.addEmailParticipant(To, 'a@b.c')
  expect([show(), store.oShowCreateEmail[Cc]]).toEqual(['a@b.c /  / ', false])
  store.addEmailParticipant(To, 'A@b.c')
  store.addEmailParticipant(To, 'a@b.c')
  store.openCreateEmail(To)
  expect([show(), store.oShowCreateEmail[To], report.mock.calls.length]).toEqual(['a@b.c A@b.c /  / ', false, 2])
  expect(report.mock.calls[0][0].payload.error.options).toEqual({ max: MAX_EMAILS })
})

it('an empty list that nobody wants to see is not the active one', () => {
  store.addSelectedListType(Cc)
  expect([store.oActiveListType, store.oSingleMode]).toEqual([Cc, false])
  // The setting changes without a call to the store, which has to notice by itself that its active
  // list is gone and fall back to To.
  runInAction(() => (settings.oSelectedListTypes = [To]))
  expect(store.oActiveListType).toBe(To)
})

it('knows whether the guest of the open chat is there', async () => {
  await open(GUEST)
  // The spy has caught the callback the store passed in, so the test can play the service and
  // report the guest as offline.
  const [id, callback] = statuses.subscribe.mock.calls[0]
  callback(id, false)
  expect(store.oActiveGuestContactOnline).toBe(false)
  // A new object with the same id is still the same guest, so the subscription has to stay. Only
  // another contact ends it, with the very callback it was made with, and the status goes back to
  // null.
  await open({ ...GUEST, name: 'Renamed' })
  expect(statuses.subscribe).toHaveBeenCalledTimes(1)
  await open(ANNA)
  expect([statuses.unsubscribe.mock.calls, store.oActiveGuestContactOnline]).toEqual([[[id, callback]], null])
})

it('tells whom somebody has added one by one from those who took the place of others', async () => {
  const readChoice = () => {
    const ids = [...store.cChoice.ids]
    // All ids come first, then those that were added, each in the order of the ids.
    return [ids, ids.filter(id => store.cChoice.added.has(id))].map(list => list.join()).join(' | ')
  }
  await store.activateContactMode(ANNA)
  await store.addContactParticipants([BEN], To, false, false)
  store.addEmailParticipant(Cc, 'a@b.org')
  expect(readChoice()).toBe('anna,ben,a@b.org | ben,a@b.org')
  // Anna was there from the start, so putting her in Cc does not make her an added one, nor does
  // it change the order of the ids.
  await store.addContactParticipants([ANNA], Cc, false, false)
  expect(readChoice()).toBe('anna,ben,a@b.org | ben,a@b.org')
  store.setupLists({ [To]: [item('anna'), item('ben')] })
  // Setting up the lists has forgotten who was added, and two who come in one call count as a
  // group, so nobody stands behind the bar.
  await store.addContactParticipants([CLARA, GUEST], To, false, false)
  expect(readChoice()).toBe('anna,ben,clara,guest | ')
  store.activateSelfMode()
  expect(readChoice()).toBe('me | ')
})
