/*
 * Runs every row of SESSION_QUESTIONS through findQuestion against a made-up session and compares
 * the names of the rows that give something truthy. Each case lays its changes over a calm session
 * in which nothing is asked. The dialogs are only created as elements and not rendered, so the
 * stores need no more than the fields that the rows read. A separate test calls the ask of the
 * terms directly, for a session that is not the active one.
 */
import { expect, it } from 'vitest'
import type { Translate } from 'src/components/UI/use-translation'
import { DeviceAction } from 'src/stores/devices/device-actions'
import type { SessionStore } from 'src/stores/session/session-store'
import { findQuestion } from './question'
import { SESSION_QUESTIONS } from './session-questions'

/**
 * Gives the key back as the text, so that no translations have to be loaded.
 */
const t = ((key: string) => key) as Translate

/**
 * The cases are spread over this one level deep, so a case replaces whole stores. One that changes
 * _root has to bring sessionsStore and oUrlParserManagerStore along, as rows read them without
 * optional chaining.
 */
const calm = {
  callManagerStore: { oCalls: new Map(), cCallsList: [] },
  editorStore: {},
  panelsStore: { isInSight: () => true },
  navigatorsStore: { oEditBookmark: null },
  _root: { sessionsStore: {}, oUrlParserManagerStore: { oUrlComParserStore: null } },
  userSettingsStore: { cShouldAcceptNewTerms: false, cShouldAcceptNewPrivacyPolicy: false },
  contactBooksManagerStore: { oDeleteContactId: null },
  communicationStore: { oReindexingStep: null, oSendingMessage: null },
}
/**
 * A store without an action: removeDevice can ask, while deviceAction stays quiet. The calm
 * session has no devicesStore at all, which is the case of the guests.
 */
const devicesStore = { oDeviceAction: null }
const newTerms = { cShouldAcceptNewTerms: true, cShouldAcceptNewPrivacyPolicy: false }
/** Somebody in it asks to join it with another one. */
const asking = (cIsActive: boolean) => ({
  sessionsCallsStore: { cActiveCall: {}, cCalls: [{ cIsActive, oParticipants: [{ oMergeRequestedCall: {} }] }] },
})
/** Somebody who is signed in here talks, maybe a colleague. */
const talking = { ...calm._root, sessionsCallsStore: { cCalls: [{ cIsActive: true, oParticipants: [] }] } }
/**
 * With cCalls empty, findQuestion lets the row through. Spreading the calls of talking over it
 * replaces cCalls and holds the feedback back.
 */
const rated = { cCalls: [], cCallFeedback: { feedback: {} } }

// The expected names stand in the order of SESSION_QUESTIONS, because filter keeps it. That is why
// restoringConnection comes before reindexing, and moving a row there can break a case here.
it.each<[string, object, string[]]>([
  ['nothing to ask', calm, []],
  [
    'a sign-in in a browser',
    { oAppModal: true, oIntroPrompt: true, oNewsPrompt: {} },
    ['downloadApp', 'intro', 'news'],
  ],
  [
    'a sign-in beside a colleague who talks',
    { oAppModal: true, oIntroPrompt: true, oNewsPrompt: {}, _root: talking },
    [],
  ],
  [
    'a sign-in by an invitation',
    { oAppModal: true, _root: { ...calm._root, oUrlParserManagerStore: { oUrlComParserStore: {} } } },
    [],
  ],
  [
    'a device has to go first',
    { oShouldRemoveDevice: true, devicesStore, oIntroPrompt: true, oNewsPrompt: {} },
    ['removeDevice'],
  ],
  ['guests have no devices', { oShouldRemoveDevice: true }, []],
  [
    'a device is about to go',
    { oShouldRemoveDevice: true, devicesStore: { oDeviceAction: { type: DeviceAction.RemoveWarning } } },
    ['removeDevice', 'deviceAction'],
  ],
  ['a device gets a name in the list', { devicesStore: { oDeviceAction: { type: DeviceAction.Rename } } }, []],
  ['a bookmark is added', { navigatorsStore: { oEditBookmark: true } }, ['bookmark']],
  ['a contact is removed', { contactBooksManagerStore: { oDeleteContactId: '1' } }, ['deleteContact']],
  ['new terms', { userSettingsStore: newTerms }, ['terms']],
  ['new terms during a colleague’s call', { userSettingsStore: newTerms, _root: talking }, []],
  ['the search is to be prepared', { communicationStore: { oReindexingStep: 1 } }, ['reindexingRequest']],
  [
    'the search is to be prepared during a call, and the line breaks',
    { communicationStore: { oReindexingStep: 1 }, _root: talking, wasRegisteredOnSocket: true },
    [],
  ],
  [
    'the search is prepared, and the connection is not back yet',
    { communicationStore: { oReindexingStep: 2 }, wasRegisteredOnSocket: true, oRegisteredToSocket: false },
    ['restoringConnection', 'reindexing'],
  ],
  [
    'the search is ready, and so is the connection',
    { communicationStore: { oReindexingStep: 3 }, wasRegisteredOnSocket: true, oRegisteredToSocket: true },
    ['reindexingSuccess'],
  ],
  ['a call is over', { _root: { ...calm._root, sessionsCallsStore: rated } }, ['callFeedback']],
  [
    'a call is over while another one waits',
    { _root: { ...calm._root, sessionsCallsStore: { ...rated, ...talking.sessionsCallsStore } } },
    [],
  ],
  ['the call in sight asks by itself', { _root: { ...calm._root, ...asking(true) } }, []],
  [
    'the running call asks, but other panels are in sight',
    { _root: { ...calm._root, ...asking(true) }, panelsStore: { isInSight: () => false } },
    ['mergeOfWaitingCall'],
  ],
  ['a colleague’s call that waits asks', { _root: { ...calm._root, ...asking(false) } }, ['mergeOfWaitingCall']],
  ['the desktop window is closed over a draft', { _root: { ...calm._root, oQuitPrompt: true } }, ['quit']],
  ['a large message', { communicationStore: { oSendingMessage: { showLoader: true, showInfo: false } } }, []],
  [
    'a very large message',
    { communicationStore: { oSendingMessage: { showLoader: true, showInfo: true } } },
    ['preparingFiles'],
  ],
])('%s', (_, state, open) => {
  const session = { ...calm, ...state } as unknown as SessionStore
  // The row of the terms compares the session with the active one. All cases share this one
  // sessionsStore object, even those with a _root of their own, so it has to be set anew before
  // each check.
  Object.assign(session._root.sessionsStore, { cActiveSession: session })
  expect(SESSION_QUESTIONS.filter(row => findQuestion(row, session, t)).map(({ name }) => name)).toEqual(open)
})

it('terms wait until their session is the active one', () => {
  // New terms are due here, so only the missing active session can hold the question back. The
  // comparison with null then makes ask return false itself and not just something falsy, which
  // toBe relies on.
  const session = { ...calm, userSettingsStore: newTerms } as unknown as SessionStore
  Object.assign(session._root.sessionsStore, { cActiveSession: null })
  expect(SESSION_QUESTIONS.find(({ name }) => name === 'terms')!.ask(session, t)).toBe(false)
})
