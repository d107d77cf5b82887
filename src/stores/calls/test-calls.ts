import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, vi } from 'vitest'
import { type CallType, createCalls } from '../../../server/signalling/calls'
import type { Device, Outgoing } from '../../../server/signalling/outgoing'
import type { WhenClosed } from 'src/api/socket-api'
import type { ServerCall } from 'src/api/socket-messages'
import type { NewsSubscription } from 'src/api/signals'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { CallsManager } from './calls-manager'
import { TestPeerConnection, TestTrack } from './test-peers'
import { Processor, shareTimers } from './test-processor'

type Message = {
  type: string
  payload: { callId: string; channel: string; targetCallId?: string; notAvailable?: boolean }
}

/** Of two of them, the one with the larger id makes the offers. */
export const [ANNA, BEN, CLARA] = ['1', '2', '3'].map(digit => digit.repeat(16))

type TellPresence = (userId: string, isOnline: boolean) => void

/**
 * Builds the root, the session and the manager of one device. `send` hands a message to the back
 * end; `isOnline` answers whoever begins to watch a user.
 */
function createDevice(device: Device, send: (message: Message) => void, isOnline: (id: string) => boolean) {
  const { userId } = device
  const processor = new Processor()
  /** With whom they watch. */
  const watchers = new Map<TellPresence, string>()
  const handlers = new Set<NewsSubscription>()
  /** What plays now, and where. */
  const sounds = new Map<string, string>()
  // Observable, so that a test can change a setting in the middle of a call and what is computed
  // from it follows.
  const settings = observable({
    ...{
      oBusyToneOnActiveCall: false,
      oRejectCalls: false,
      oRingDuringActiveCall: false,
      oDisabledCallFeedback: false,
    },
    ...{ oTerminateIncomingCallAfter: 120_000, oTerminateHeldCallAfter: 900_000, oSelectedCamera: 'camera' },
    ...{ cActiveAudioConstraints: true, cActiveVideoConstraints: {}, oInterfaceLanguage: 'en' },
    oVideoModificator: null as object | null,
    ...{ oSharingQuality: 'High', oSharingFramerate: 'F3', oShareAudioDesktop: false },
    ...{ cMultiDeviceSoundConfig: 'everywhere', cSingleDeviceSoundConfig: 'here', oShowAppOnIncomingCall: true },
    areDevicesReadyForCom: () => true,
  })
  /** `by` is absent for the user's own calls. */
  const noted: { callId: string; by: unknown; to: unknown; isDeclined: boolean; id?: string }[] = []
  const root = {
    socketApi: {
      // A getter, because `state` is declared further down and can't be read yet while this object
      // is built.
      get oIsConnected() {
        return state.isConnected
      },
      connect: vi.fn(),
      subscribe: (added: NewsSubscription[]) => added.forEach(item => handlers.add(item)),
      unsubscribe: (gone: NewsSubscription[]) => gone.forEach(item => handlers.delete(item)),
    },
    settingsStore: { oGeneralSettings: { reconnectionTime: 60_000 } },
    soundsStore: observable({
      oSpeakers: {},
      playSound: (sound: string, outputs: string) => void sounds.set(sound, outputs),
      stopSound: (sound: string) => void sounds.delete(sound),
    }),
    desktopApi: {
      toggleFlashFrame: vi.fn(async () => undefined),
      showApp: vi.fn(async () => undefined),
      setSharingSource: vi.fn(),
    },
    inputDevicesStore: { oCameras: { camera: {} } },
    oUrlParserManagerStore: {},
    closeMainMenu: vi.fn(),
  } as unknown as RootStore
  // Two steps on the way back: `connect` sets the first, and `register` sets the second once the
  // manager has the list of calls.
  const state = observable({ isConnected: true, isRegistered: true })
  /** The line hangs, and nobody on this device has noticed. */
  let isStuck = false
  /** The back end has told it so. */
  let isKnown = true
  // All three are needed for a message or a presence to be heard. A device that hangs fails here
  // though its `isConnected` is still true.
  const isReached = () => state.isConnected && !isStuck && !processor.isAsleep
  const session = {
    _root: root,
    userId,
    get oRegisteredToSocket() {
      return state.isRegistered
    },
    userSettingsStore: settings,
    cFormattedUserData: { id: userId, accountType: 'private_user' },
    // There are three outcomes. After a disconnect `whenClosed` is called and the answer is false,
    // until `register` has run; on a line that hangs the message is lost, yet the answer is true;
    // otherwise it is sent.
    emitSocketMessage(message: Message, whenClosed: WhenClosed) {
      if (!isKnown) whenClosed()
      else if (!isStuck) send(message)
      return isKnown
    },
    actualizeTurnCredentials: vi.fn(),
    usersStatusesStore: {
      subscribe(id: string, tell: TellPresence) {
        // The callback is the key, so each can watch one user: a second subscription with the same
        // callback would replace the first.
        watchers.set(tell, id)
        if (isReached()) tell(id, isOnline(id))
      },
      unsubscribe: (_id: string, tell: TellPresence) => watchers.delete(tell),
    },
    comStatusesStore: { subscribe: vi.fn(), unsubscribe: vi.fn() },
    contactsStore: {
      getShortContact: async (id: string) => ({ id }),
      getRemoteDeletedContactsIds: vi.fn(async () => [] as string[]),
    },
    communicationStore: {
      admit: vi.fn(async () => undefined),
      createCallMessage: async (...call: [string, unknown, unknown, unknown, boolean, unknown, string?]) =>
        void noted.push({ callId: call[0], by: call[1], to: call[2], isDeclined: call[4], id: call[6] }),
    },
    panelsStore: {
      ...{ showPanel: vi.fn(), setFullscreenPanel: vi.fn() },
      ...{ isInSight: () => true, oVisiblePanels: new Set(['ActiveCall']) },
    },
    selectionStore: { cContacts: [] as { id: string }[], setupContacts: vi.fn(), updateContact: vi.fn() },
    chatStore: { oResults: {}, openDeletedUsersModal: async () => undefined },
  } as unknown as SessionStore
  // A deep map would store an observable copy of the plain session object, and the manager would
  // belong to another object than the one found here.
  const oSessions = observable.map<string, SessionStore>({}, { deep: false })
  Object.assign(root, { sessionsStore: { cActiveSession: session, oSessions, setActiveSessionId: vi.fn() } })
  const manager = new CallsManager(session)
  Object.assign(session, { callManagerStore: manager })
  // Comes last, so that whoever goes through the sessions finds a manager in each.
  runInAction(() => oSessions.set(userId, session))
  const hear = (type: string, payload: object) => {
    if (!isReached()) return
    processor.run(() => {
      if (type === 'cl:ri') manager.handleMessageRequestIn(payload as never)
      else if (type === 'cl:mi') manager.handleMessageMergedIn(payload as never)
      else for (const handler of [...handlers]) if (handler.type === type) handler.callback(payload as never)
    })
  }
  return {
    ...{ device, processor, session, manager, settings, sounds, noted, hear, root },
    get isReached() {
      return isReached()
    },
    /** Somebody else comes or goes. */
    hearPresence(id: string, isOnline: boolean) {
      if (!isReached()) return
      processor.run(() => {
        for (const [tell, watched] of watchers) if (watched === id) tell(id, isOnline)
      })
    },
    hang: () => (isStuck = true),
    // `isKnown` falls before the state changes, so what a reaction to the change tries to send is
    // refused already. Both flags change in one action, so no reaction sees just one of them.
    disconnect() {
      isKnown = false
      processor.run(() => runInAction(() => Object.assign(state, { isConnected: false, isRegistered: false })))
    },
    connect() {
      isStuck = false
      processor.run(() => runInAction(() => (state.isConnected = true)))
    },
    /** With what the back end knows of this device's calls. */
    register(calls: ServerCall[]) {
      this.connect()
      // Before the calls are compared, so that whatever the manager sends about them gets out.
      // `isRegistered` follows at the end: who reacts to it finds the calls up to date.
      isKnown = true
      processor.run(() => {
        manager.actualizeActiveCalls(calls)
        runInAction(() => (state.isRegistered = true))
      })
    },
    /** The states of each call's people. */
    get people() {
      // One string for each call, with its people joined by commas: two others who talk give
      // 'Speaking,Speaking'.
      return manager.cCallsList.map(({ oParticipants }) => oParticipants.map(({ cStatus }) => cStatus).join())
    },
  }
}

export type TestPhone = ReturnType<typeof createDevice>
export type Exchange = ReturnType<typeof createExchange>

/** Devices that call one another by the back end's own rules. Their links are stand-ins, and so is time. */
export function createExchange() {
  // Has to come before `createCalls` below, which is handed `Date.now` as it is at that moment:
  // the rules would otherwise go by real time.
  vi.useFakeTimers()
  shareTimers()
  vi.stubGlobal('RTCPeerConnection', TestPeerConnection)
  vi.stubGlobal('MediaStream', class {})
  // The page's own elements would take real streams only.
  vi.spyOn(HTMLMediaElement.prototype, 'srcObject', 'set').mockReturnValue()
  const tracks: TestTrack[] = []
  // One request brings one track: sound if `audio` is asked for, a picture if not. It is listed in
  // `tracks` before the delay, so a test can find a track that its caller has not received yet.
  const getUserMedia = vi.fn(async (wanted: { audio?: unknown }) => {
    const track = new TestTrack(wanted.audio ? 'audio' : 'video')
    tracks.push(track)
    await new Promise(resolve => setTimeout(resolve, 2)) // a device takes its time
    return { getTracks: () => [track] }
  })
  // One for the whole exchange: whichever device captures, it gets this same track.
  const screen = new TestTrack('video')
  const getDisplayMedia = async () => ({
    getTracks: () => [screen],
    getVideoTracks: () => [screen],
    getAudioTracks: () => [],
  })
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, getDisplayMedia } })

  /** By the device's id: the first one of a user has the user's own. */
  const phones = new Map<string, TestPhone>()
  // What the back end believes. A device that is away stays in `phones` but leaves this set, so it
  // can come back later.
  const online = new Set<Device>()
  /** Who has another device in the pocket: it rings, and nobody answers it. */
  const pockets = new Set<string>()
  const isOnline = (id: string) => pockets.has(id) || [...online].some(({ userId }) => userId === id)
  const sent: string[] = []
  let ids = 0
  const rules = createCalls({
    reaches: (_from, to) => isOnline(to),
    isOnline,
    newId: () => `id${ids++}`,
    now: Date.now,
  })
  const deliver = (messages: Outgoing[] | null) => {
    for (const { userId, deviceId, exceptDeviceId, type, payload } of messages ?? []) {
      // With a `deviceId` just that device is meant, otherwise all of the user's except
      // `exceptDeviceId`. If a user has the devices a and b and a is excepted, b alone hears it;
      // if neither id is given, both do.
      const isMeant = ({ device }: TestPhone) =>
        device.userId === userId && (deviceId ? device.deviceId === deviceId : device.deviceId !== exceptDeviceId)
      // Heard after the sender's current step, in the order of sending. The receivers are picked
      // at that later moment, so a phone signed out in between gets nothing.
      queueMicrotask(() => [...phones.values()].filter(isMeant).forEach(phone => phone.hear(type, payload)))
    }
  }
  /** Whoever looks at messages before the back end does. */
  const witnesses: ((phone: TestPhone, type: string, payload: Message['payload']) => void)[] = []
  const tellPresence = (userId: string) => {
    for (const other of phones.values()) other.hearPresence(userId, isOnline(userId))
  }
  /** The back end hears nothing of it any more. */
  const lose = (phone: TestPhone) => {
    // First of all, because both the rules and `tellPresence` ask `isOnline`. A user with another
    // device online still counts as there.
    online.delete(phone.device)
    rules.suspend(phone.device)
    tellPresence(phone.device.userId)
  }
  return {
    ...{ phones, pockets, rules, sent, getUserMedia, tracks, screen, witnesses },
    add(userId: string, deviceId = userId) {
      const phone: TestPhone = createDevice(
        { userId, deviceId },
        ({ type, payload }) => {
          sent.push(type)
          for (const look of witnesses) look(phone, type, payload)
          deliver(rules.apply(phone.device, type as CallType, payload as never))
        },
        isOnline,
      )
      // A second device of the same user needs an id of its own, or it would take the first one's
      // place here.
      phones.set(deviceId, phone)
      online.add(phone.device)
      return phone
    },
    /** The device has no network any more. */
    leave(phone: TestPhone) {
      phone.disconnect()
      lose(phone)
    },
    /** As `leave`, but the device still believes to be connected. */
    hang(phone: TestPhone) {
      phone.hang()
      lose(phone)
    },
    /** Somebody has closed the laptop. */
    sleep(phone: TestPhone) {
      phone.processor.sleep()
      TestPeerConnection.breakLinksOf(phone.processor)
      lose(phone)
    },
    async comeBack(phone: TestPhone) {
      const { device } = phone
      // One that hangs or sleeps still takes itself for connected. It has to notice the loss
      // first, or its return would change nothing that its stores could react to.
      if (!phone.isReached) {
        phone.processor.wake()
        phone.disconnect()
      }
      online.add(device)
      // Before `resume`: what was missed would be dropped by a device that isn't connected.
      phone.connect()
      deliver(rules.resume(device))
      const calls = rules.listFor(device)
      queueMicrotask(() => phone.register(calls)) // nothing comes between what was missed and the list
      // Runs the microtasks queued above, so that the calls are in order before anybody hears of a
      // presence.
      await vi.advanceTimersByTimeAsync(0)
      tellPresence(device.userId)
      for (const other of phones.values()) phone.hearPresence(other.device.userId, isOnline(other.device.userId))
    },
    /** By the user, or by the back end, which then is the first to know. */
    signOut(phone: TestPhone, isForced: boolean) {
      const end = () => phone.processor.run(() => phone.manager.destroy())
      if (!isForced) end()
      deliver(rules.leaveAll(phone.device))
      if (isForced) end()
      // Before `lose`, which then no longer tells this phone anything. The messages of `leaveAll`
      // are still queued at this point and miss it too.
      phones.delete(phone.device.deviceId)
      lose(phone)
    },
    async cutOff(phone: TestPhone, ms: number) {
      this.leave(phone)
      // The links of all devices break, not just those of this phone.
      for (const link of TestPeerConnection.all.values()) link.setState('disconnected')
      await this.pass(ms)
      await this.comeBack(phone)
      await this.wait(2000)
    },
    /** The back end looks now and then at what goes on for too long. */
    async pass(ms: number) {
      // Goes by steps of a second, with a look by the back end after each: 2500 ms become 1000,
      // 1000 and 500, and three looks.
      for (let past = 0; past < ms; past += 1000) {
        await this.wait(Math.min(1000, ms - past))
        deliver(rules.expire())
      }
    },
    /** Lets everything happen that is due until then. */
    wait: (ms = 10) => vi.advanceTimersByTimeAsync(ms),
    // Several ids make one call to all of them. The wait of 10 ms at the end covers the 2 ms that
    // a microphone or camera takes.
    async call(from: TestPhone, ...ids: string[]) {
      Object.assign(from.session.selectionStore, { cContacts: ids.map(id => ({ id })) })
      await from.manager.makeCall(false)
      await this.wait()
    },
    async connect(from: TestPhone, to: TestPhone) {
      await this.call(from, to.session.userId)
      // Takes the first call in the list, so `to` must not be in another one already.
      to.manager.cCallsList[0].acceptCall(false)
      await this.wait()
    },
    end() {
      // While time is still faked, so that the managers end with the same timers they began with.
      // The links are kept in a list that outlives the exchange and has to be emptied for the next
      // test.
      for (const { manager } of phones.values()) manager.destroy()
      TestPeerConnection.all.clear()
      vi.unstubAllGlobals()
      vi.useRealTimers()
      vi.restoreAllMocks()
    },
  }
}

/**
 * Set anew before each test. Importers see the current value, but a copy made at the top of a test
 * file would stay undefined.
 */
export let exchange: Exchange
export let anna: TestPhone
export let ben: TestPhone

/** Anna and Ben are there anew for each test of the file. */
export function startBeforeEach() {
  beforeEach(() => {
    exchange = createExchange()
    anna = exchange.add(ANNA)
    ben = exchange.add(BEN)
  })
  afterEach(() => exchange.end())
}

/**
 * Looked up at each use, as a call can end or give way to another. Without a call it is undefined.
 */
export const callOf = ({ manager }: TestPhone) => manager.cCallsList[0]
export const linkOf = (phone: TestPhone) =>
  callOf(phone).oParticipants[0].connection.peerConnection as unknown as TestPeerConnection
/**
 * Anna's calls come first, then Ben's. A device without a call adds nothing, so an empty list
 * means that both are out.
 */
export const people = () => [anna.people, ben.people].flat()
export const TALKING = ['Speaking', 'Speaking']
/** Less than an offer waits until it is said again. */
export const SOON = 2000
