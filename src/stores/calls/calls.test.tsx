import { inflateSync } from 'node:zlib'
import { runInAction } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base-store'
import { FeedbackScore, StreamType } from 'src/core/call-enums'
import { RAM } from 'src/core/debug'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { MessageType } from 'src/core/message-enums'
import type { ShortContact } from 'src/storage/records'
import { MessageAnnouncer } from '../communication/message-announcer'
import { StatusesStore } from '../statuses-store'
import { runOn } from '../settings/test-settings'
import { ANNA, BEN, CLARA, createExchange, type TestPhone } from './test-calls'
import { TestPeerConnection } from './test-peers'

// Whether screens can be shared is known before the app begins.
vi.hoisted(() => Object.defineProperty(navigator, 'mediaDevices', { value: { getDisplayMedia: true } }))

let exchange: ReturnType<typeof createExchange>
let anna: TestPhone
let ben: TestPhone
beforeEach(() => {
  exchange = createExchange()
  anna = exchange.add(ANNA)
  ben = exchange.add(BEN)
})
afterEach(() => exchange.end())

const callOf = ({ manager }: TestPhone) => manager.cCallsList[0]
const linkOf = (phone: TestPhone) =>
  callOf(phone).oParticipants[0].connection.peerConnection as unknown as TestPeerConnection
const people = () => [anna.people, ben.people].flat()
const TALKING = ['Speaking', 'Speaking']
/** Less than an offer waits until it is said again. */
const SOON = 2000

describe('a link', () => {
  it.each([
    ['the side that offers', () => anna],
    ['the side that answers', () => ben],
  ])('is replaced at once when %s alone has noticed that it is broken', async (_, notice) => {
    await exchange.connect(anna, ben)
    expect(people()).toEqual(TALKING)
    const before = [anna, ben].map(phone => linkOf(phone).id)
    linkOf(notice()).setState('disconnected')
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
    for (const phone of [anna, ben]) expect(before).not.toContain(linkOf(phone).id)
  })

  it('comes back when one side is told later than the other that both are there again', async () => {
    await exchange.connect(anna, ben)
    for (const phone of [anna, ben]) {
      const [participant] = callOf(phone).oParticipants
      participant.setIsOnline(false)
      linkOf(phone).setState('disconnected')
    }
    expect(people()).toEqual(['reconnecting', 'reconnecting'])
    callOf(ben).oParticipants[0].setIsOnline(true) // offers
    await exchange.wait(100)
    callOf(anna).oParticipants[0].setIsOnline(true)
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('stands after a call was held and taken up again faster than the answers come', async () => {
    await exchange.connect(anna, ben)
    for (const phone of [anna, ben, anna]) {
      callOf(phone).holdCall()
      callOf(phone).resumeCall(false)
    }
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it.each([1, 2, 3, 4, 5, 6, 7, 8])(
    'stands after the last one was given up %i ms into the agreement on it',
    async ms => {
      await exchange.connect(anna, ben)
      for (const phone of [anna, ben]) {
        callOf(phone).holdCall()
        callOf(phone).resumeCall(false)
        await exchange.wait(ms)
        callOf(phone).holdCall()
        await exchange.wait(1)
        callOf(phone).resumeCall(false)
        await exchange.wait(SOON)
        expect([ms, ...people()]).toEqual([ms, ...TALKING])
      }
    },
  )

  it('that did not come about is tried again', async () => {
    await exchange.connect(anna, ben)
    linkOf(ben).setState('disconnected')
    linkOf(ben).setState('failed')
    await exchange.wait(10_000)
    expect(people()).toEqual(TALKING)
  })

  it('carries sound and picture again, however fast it was replaced', async () => {
    await exchange.connect(anna, ben)
    const { setRemote, oRemote } = callOf(ben).oParticipants[0].streamsControllers[StreamType.Main]
    setRemote({ ...oRemote, width: 640, height: 360, visible: true })
    void callOf(anna).toggleMainLocalTrack('video', true)
    await exchange.wait(SOON)
    const readTracks = () =>
      linkOf(anna)
        .getTransceivers()
        .map(({ sender }) => sender.track?.readyState)
    expect(readTracks()).toEqual(['live', 'live', undefined, undefined])
    linkOf(ben).setState('disconnected') // offers, so that the next link stands within milliseconds
    await exchange.wait(SOON)
    expect(readTracks()).toEqual(['live', 'live', undefined, undefined])

    void callOf(anna).toggleMainLocalTrack('video', false)
    void callOf(anna).toggleMainLocalTrack('video', true)
    await exchange.wait()
    void callOf(anna).oParticipants[0].streamsControllers[StreamType.Main].updateLocalVideoTrackOnSender()
    linkOf(anna).setState('disconnected') // while the other camera takes its place
    await exchange.wait(SOON)
    expect(readTracks()).toEqual(['live', 'live', undefined, undefined])
    expect(callOf(ben).oParticipants[0].remoteStreams[StreamType.Main].oVideo?.active).toBe(true)
  })
})

it.each([0, 1, 2, 3, 5])('ended %i ms after it was taken, a call leaves no device on and no link open', async ms => {
  await exchange.call(anna, BEN)
  callOf(ben).acceptCall(true)
  if (ms) await exchange.wait(ms)
  callOf(anna).closeCall()
  await exchange.wait(SOON)
  expect([people(), TestPeerConnection.all.size]).toEqual([[], 0])
  expect([...RAM.STORES.keys()].filter(name => /^Call[A-Z-]/.test(name))).toEqual([])
  expect(exchange.tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'ended', 'ended'])
})

it('until the first picture has come, its place shows what lies behind it', async () => {
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video')
  await exchange.wait()
  const { poster } = callOf(anna).localStreams[StreamType.Main].oVideo!.node as HTMLVideoElement
  const image = Buffer.from(poster.split(',')[1], 'base64')
  const pixels = inflateSync(image.subarray(image.indexOf('IDAT') + 4))
  expect([...pixels]).toEqual([0, 0, 0, 0, 0]) // one, of which nothing is seen
})

it('a picture that nobody sees is not sent, until somebody looks', async () => {
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video', true)
  const { streamsControllers, remoteStreams } = callOf(ben).oParticipants[0]
  const { setRemote, oRemote } = streamsControllers[StreamType.Main]
  for (const visible of [true, false, true]) {
    setRemote({ ...oRemote, width: 640, height: 360, visible })
    await exchange.wait(20_000) // it stays so, whatever else is settled
    const { sender } = linkOf(anna).getTransceivers()[1]
    expect([visible, Boolean(sender.track), remoteStreams[StreamType.Main].oVideo?.active]).toEqual(
      Array(3).fill(visible),
    )
  }
})

it('another camera takes the place of the first one for everybody', async () => {
  await exchange.connect(anna, ben)
  const { setRemote, oRemote } = callOf(ben).oParticipants[0].streamsControllers[StreamType.Main]
  setRemote({ ...oRemote, width: 640, height: 360, visible: true })
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait(10_000)
  const { sender } = linkOf(anna).getTransceivers()[1]
  const first = sender.track
  runInAction(() => Object.assign(anna.settings, { cActiveVideoConstraints: { deviceId: 'other' } }))
  await exchange.wait(SOON)
  expect([first?.readyState, sender.track?.readyState]).toEqual(['ended', 'live'])
})

it('whoever chooses a background is not seen without it for another moment', async () => {
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait()
  const own = callOf(anna).localStreams[StreamType.Main]
  const { track } = own.oVideo!
  const { getUserMedia } = exchange
  const open = getUserMedia.getMockImplementation()!
  getUserMedia.mockClear().mockImplementation(async wanted => {
    await new Promise(resolve => setTimeout(resolve, 1000)) // as long as real cameras take
    return open(wanted)
  })
  runInAction(() => Object.assign(anna.settings, { oVideoModificator: { type: 'BackgroundBlur' } }))
  expect([track.readyState, own.oVideo]).toEqual(['ended', null])
  await exchange.wait(1000)
  await vi.dynamicImportSettled() // what draws the background comes before the camera
  await exchange.wait(10_000) // nothing can be drawn here: the camera stays off
  expect(own.oVideo).toBeNull()
  expect(getUserMedia.mock.calls.filter(([wanted]) => 'video' in wanted)).toHaveLength(1)
})

it('a background that is chosen while the camera opens holds for its first picture', async () => {
  await exchange.connect(anna, ben)
  const { updateTracks } = callOf(anna).localStreams[StreamType.Main]
  const shown = vi.fn(updateTracks)
  Object.assign(callOf(anna).localStreams[StreamType.Main], { updateTracks: shown })
  void callOf(anna).toggleMainLocalTrack('video', true)
  runInAction(() => Object.assign(anna.settings, { oVideoModificator: { type: 'BackgroundBlur' } }))
  await exchange.wait(10_000)
  expect(shown.mock.calls.filter(([, video]) => video)).toEqual([])
})

describe('a camera that rests while it is tried out elsewhere', () => {
  it.each<[string, () => void, boolean]>([
    ['goes on again', () => undefined, true],
    [
      'stays off once somebody has switched it off',
      () => void callOf(anna).toggleMainLocalTrack('video', false),
      false,
    ],
    [
      'stays off when the call was held and taken up without it',
      () => {
        callOf(anna).holdCall()
        callOf(anna).resumeCall(false)
      },
      false,
    ],
  ])('%s', async (_, decide, isOn) => {
    await exchange.connect(anna, ben)
    void callOf(anna).toggleMainLocalTrack('video', true)
    await exchange.wait()
    const wake = callOf(anna).media.restCamera()
    const own = callOf(anna).localStreams[StreamType.Main]
    expect(own.oVideo).toBeNull()
    decide()
    await exchange.wait()
    wake()
    await exchange.wait()
    expect(Boolean(own.oVideo)).toBe(isOn)
  })
})

describe('a request', () => {
  it('that comes twice changes nothing; a busy line refuses others', async () => {
    await exchange.connect(anna, ben)
    const [{ id, oParticipants }] = ben.manager.cCallsList
    const participants = [{ quorlId: ANNA, status: 'Speaking' }]
    ben.hear('cl:ri', { callId: id, owner: ANNA, requestId: 'again', participants })
    await exchange.wait()
    expect(people()).toEqual(TALKING)
    expect(callOf(ben).oParticipants).toBe(oParticipants)

    Object.assign(ben.settings, { oBusyToneOnActiveCall: true })
    const clara = exchange.add(CLARA)
    await exchange.call(clara, BEN)
    expect([ben.manager.cCallsList.length, clara.manager.cCallsList.length]).toEqual([1, 1])
    await exchange.wait(3000) // the tone that says so
    expect(clara.people).toEqual([])
  })

  it('that nobody answers is missed, not declined, and noted once on each side; its caller reads so', async () => {
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.call(anna, BEN)
    await exchange.wait(119_980)
    expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
    await exchange.wait(20)
    expect(ben.people).toEqual([])
    await exchange.wait(3000) // the tone that says so
    expect(people()).toEqual([])
    expect([anna.noted, ben.noted].map(list => list.map(({ isDeclined }) => isDeclined))).toEqual([[false], [false]])
    expect(tell.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.participant_declined'])
  })

  it('to somebody whose device falls asleep while it rings ends after a minute, and all others read why', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    callOf(clara).acceptCall(false)
    await exchange.wait()
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    exchange.sleep(ben)
    await exchange.pass(61_000)
    const told = tell.mock.calls.map(([{ message }]) => message)
    expect([anna.people, told]).toEqual([['Speaking'], Array(2).fill('flash.warnings.participant_not_reached')])
  })

  it('waits while its devices are chosen, and takes that question along when it ends', async () => {
    Object.assign(ben.settings, { areDevicesReadyForCom: () => false })
    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(true)
    expect(ben.root.sessionsCallsStore!.cPreparing).toBe(ben.manager)
    expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
    callOf(anna).closeCall()
    await exchange.wait()
    expect(ben.root.sessionsCallsStore!.cPreparing).toBeNull()

    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(true)
    await ben.manager.resolvePreparedCall()
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('rings and is missed once, however often somebody calls at the same time', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(clara, BEN)
    const participants = [ANNA, BEN].map(quorlId => ({ quorlId, status: 'Requesting' }))
    for (let i = 0; i < 1000; i++)
      ben.hear('cl:ri', { callId: `call${i}`, owner: ANNA, requestId: `request${i}`, participants })
    expect(ben.manager.cCallsList.map(({ caller }) => caller)).toEqual([CLARA, ANNA])
    ben.hear('cl:ei', { callId: 'call999' })
    expect(ben.noted.map(({ callId }) => callId)).toEqual(['call999'])
  })

  it('without anybody else in it is no call', () => {
    ben.hear('cl:ri', {
      callId: 'x',
      owner: ANNA,
      requestId: '1',
      participants: [{ quorlId: BEN, status: 'Requesting' }],
    })
    expect(ben.people).toEqual([])
  })
})

describe('two people who call one another', () => {
  it.each([
    ['before they have heard of it', 0],
    ['while the other call rings', 10],
  ])('%s talk in one call, which is noted once', async (_, ms) => {
    for (const [from, to] of [
      [anna, BEN],
      [ben, ANNA],
    ] as const) {
      Object.assign(from.session.selectionStore, { cContacts: [{ id: to }] })
      void from.manager.makeCall(true)
      if (ms) await exchange.wait(ms)
    }
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
    callOf(anna).closeCall()
    await exchange.wait()
    expect([anna.noted.length, ben.noted.length]).toEqual([1, 1])
  })

  it('hear nothing of whoever was silent before', async () => {
    await exchange.call(anna, BEN)
    void callOf(anna).toggleMainLocalTrack('audio', false)
    const participants = [{ quorlId: BEN, status: 'Speaking' }]
    anna.hear('cl:ri', { callId: 'crossing', owner: BEN, requestId: 'request', participants })
    await exchange.wait()
    expect(callOf(anna)).toMatchObject({ id: 'crossing', cIsIncoming: false })
    expect(callOf(anna).localStreams[StreamType.Main].oAudio).toBeNull()
  })
})

it('whoever is called, or invited to a call, may call back', async () => {
  exchange.add(CLARA)
  await exchange.call(anna, BEN)
  callOf(ben).acceptCall(false)
  await exchange.wait(SOON)
  await callOf(anna).inviteParticipants([CLARA])
  const { admit } = anna.session.communicationStore
  expect(vi.mocked(admit).mock.calls).toEqual([[[BEN]], [[CLARA]]])
})

it('whoever calls on a slow line rings within three seconds, and can take another call then', async () => {
  const clara = exchange.add(CLARA)
  await exchange.call(clara, ANNA)
  anna.session.contactsStore.getRemoteDeletedContactsIds = () => new Promise(() => undefined)
  void exchange.call(anna, BEN)
  await exchange.wait(3000)
  expect([ben.people, anna.manager.oMakingCall]).toEqual([['LocalAccepting'], false])
  callOf(anna).acceptCall(false)
  await exchange.wait(SOON)
  expect(clara.people).toEqual(['Speaking'])
})

it('pressed twice, the button makes one call, and takes up one that is held', async () => {
  for (let press = 0; press < 3; press++) await exchange.call(anna, BEN)
  expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
  callOf(ben).acceptCall(false)
  await exchange.wait()
  callOf(anna).holdCall()
  await exchange.call(anna, BEN)
  await exchange.wait(SOON)
  expect(people()).toEqual(TALKING)
})

it('whoever changes the microphone twice is heard by the second one, also when the first one opens last', async () => {
  await exchange.connect(anna, ben)
  const { oAudio } = callOf(anna).localStreams[StreamType.Main]
  const open = exchange.getUserMedia.getMockImplementation()!
  let openFirst = () => {}
  const first = new Promise<void>(resolve => (openFirst = resolve))
  exchange.getUserMedia.mockImplementationOnce(async wanted => {
    await first
    return open(wanted)
  })
  for (const deviceId of ['first', 'second']) {
    runInAction(() => Object.assign(anna.settings, { cActiveAudioConstraints: { deviceId } }))
    await exchange.wait(SOON)
  }
  const second = callOf(anna).localStreams[StreamType.Main].oAudio
  openFirst()
  await exchange.wait(SOON)
  expect(callOf(anna).localStreams[StreamType.Main].oAudio).toBe(second)
  expect([second, second?.track.readyState]).not.toContain(oAudio)
  expect(second?.track.readyState).toBe('live')
})

it('a device that nobody allows stays off, and the tile says why', async () => {
  exchange.getUserMedia.mockRejectedValueOnce(Object.assign(new Error(), { name: 'NotAllowedError' }))
  vi.spyOn(console, 'info').mockReturnValue()
  await exchange.call(anna, BEN)
  const { oMessage, oMessageTitle } = callOf(anna)
  expect([oMessageTitle, oMessage]).toEqual([
    'content.labels.microphone_is_not_available',
    'forms.errors.media_device_refused',
  ])
  expect(callOf(anna).localStreams[StreamType.Main].cIsActive).toBe(false)
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait()
  expect(callOf(anna).oMessage).toBe('forms.errors.media_device_refused')
  void callOf(anna).toggleMainLocalTrack('audio', true) // allowed by now
  await exchange.wait()
  expect(callOf(anna).oMessage).toBeNull()
})

it('a camera that the browser does not name before it has asked is in the call, too', async () => {
  Object.assign(anna.root.inputDevicesStore, { oCameras: {} })
  const cActiveCameraSettings = { resolution: 'Medium', framerate: 'F15' }
  Object.assign(anna.settings, { cActiveVideoConstraints: null, cActiveCameraSettings, oSelectedCamera: null })
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait()
  expect(exchange.getUserMedia).toHaveBeenLastCalledWith({ video: expect.objectContaining({ width: { ideal: 1280 } }) })
  expect([callOf(anna).oMessage, Boolean(callOf(anna).localStreams[StreamType.Main].oVideo)]).toEqual([null, true])
})

it('whoever has left the chosen headset at home speaks and hears without it', async () => {
  exchange.getUserMedia.mockRejectedValueOnce(Object.assign(new Error(), { name: 'OverconstrainedError' }))
  vi.spyOn(console, 'info').mockReturnValue()
  Object.assign(anna.settings, { cActiveAudioConstraints: { deviceId: { exact: 'headset' } } })
  await exchange.call(anna, BEN)
  expect(exchange.getUserMedia).toHaveBeenLastCalledWith({ audio: true })
  expect(callOf(anna).localStreams[StreamType.Main].oAudio).not.toBeNull()
})

it('the others are heard on the chosen loudspeaker, and on the default one while it is not there', async () => {
  await exchange.connect(anna, ben)
  const { node } = callOf(ben).oParticipants[0].remoteStreams[StreamType.Main].oAudio!
  const outputs = ['']
  Object.defineProperty(node, 'sinkId', { get: () => outputs.at(-1) })
  node.setSinkId = async id => void outputs.push(id)
  runOn('browser')
  const change = (target: object, values: object) => runInAction(() => Object.assign(target, values))
  change(ben.root.soundsStore, { oSpeakers: { headset: {} } })
  change(ben.settings, { oSelectedSpeaker: 'headset' })
  change(ben.root.soundsStore, { oSpeakers: {} })
  change(ben.root.soundsStore, { oSpeakers: { headset: {} } })
  change(ben.settings, { oSelectedSpeaker: 'default' })
  expect(outputs).toEqual(['', 'headset', '', 'headset', ''])
})

describe('a held call', () => {
  it('taken straight into hold says so first, and ends after its limit on both sides', async () => {
    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(false, true)
    await exchange.wait()
    expect(exchange.sent.slice(-2)).toEqual(['cl:ho', 'cl:ao'])
    expect(exchange.getUserMedia).toHaveBeenCalledTimes(1) // the caller's
    expect(people()).toEqual(['RemoteHolding', 'LocalHolding'])
    await exchange.wait(899_980)
    expect(people()).toHaveLength(2)
    await exchange.wait(20)
    expect(people()).toEqual([])
  })

  it('is in sight also while the window shows another session, and leads to its own chat', async () => {
    let tellName = (_contact: ShortContact) => {}
    ben.session.contactsStore.getShortContact = () => new Promise(resolve => (tellName = resolve))
    await exchange.connect(anna, ben)
    const { sessionsStore } = ben.root
    const showPanel = vi.fn()
    const other = { panelsStore: { showPanel }, callManagerStore: { cCallsList: [], oCallsFeedbacks: [] } }
    runInAction(() => (sessionsStore.oSessions as Map<string, unknown>).set(CLARA, other))
    callOf(ben).holdCall()
    expect(showPanel.mock.calls).toEqual([['CallerBoard']])
    callOf(ben).openChatWithParticipants()
    expect(sessionsStore.setActiveSessionId).toHaveBeenCalledWith(BEN)
    const { setupContacts, updateContact } = ben.session.selectionStore
    expect(setupContacts).toHaveBeenCalledWith([expect.objectContaining({ id: ANNA })])
    callOf(ben).closeCall()
    const named = { id: ANNA, name: 'Anna' } as ShortContact
    tellName(named)
    await exchange.wait()
    expect(updateContact).toHaveBeenCalledWith(named)
  })

  it('comes into sight when the other one is over', async () => {
    const clara = exchange.add(CLARA)
    await exchange.connect(anna, ben)
    await exchange.call(clara, BEN)
    ben.manager.cCallsList[1].acceptCall(false)
    await exchange.wait(SOON)
    const showPanel = vi.spyOn(ben.session.panelsStore, 'showPanel').mockClear()
    callOf(clara).closeCall()
    await exchange.wait()
    expect(showPanel.mock.calls).toEqual([['CallerBoard']])
    callOf(anna).closeCall()
    await exchange.wait()
    expect([ben.people, showPanel.mock.calls.length]).toEqual([[], 1])
  })

  it('makes room for another one, of any session', async () => {
    const clara = exchange.add(CLARA)
    await exchange.connect(anna, ben)
    await exchange.call(clara, BEN)
    ben.manager.cCallsList[1].acceptCall(false)
    await exchange.wait()
    expect(ben.people).toEqual(['LocalHolding', 'Speaking'])
    ben.manager.cCallsList[0].resumeCall(false)
    await exchange.wait()
    expect([ben.people, clara.people]).toEqual([['Speaking', 'LocalHolding'], ['RemoteHolding']])
  })
})

it('of several calls that ring or wait, one can be answered at once, also when the chosen one has ended', async () => {
  const clara = exchange.add(CLARA)
  const calls = ben.root.sessionsCallsStore!
  await exchange.call(anna, BEN)
  await exchange.call(clara, BEN)
  expect(calls.oSelectedIncomingCallId).toBe(callOf(anna).id)
  callOf(anna).closeCall()
  await exchange.wait()
  expect(calls.oSelectedIncomingCallId).toBe(callOf(clara).id)
  await exchange.call(anna, BEN)
  for (const call of ben.manager.cCallsList) call.acceptCall(false, true)
  expect([calls.oSelectedIncomingCallId, calls.oSelectedHeldCallId]).toEqual([null, callOf(anna).id])
  callOf(anna).closeCall()
  await exchange.wait()
  expect(calls.oSelectedHeldCallId).toBe(callOf(clara).id)
})

it('the board opens for each call that comes, and not again for one that still rings', async () => {
  Object.assign(ben.session.panelsStore, { isInSight: () => false })
  await exchange.call(anna, BEN)
  await exchange.call(exchange.add(CLARA), BEN)
  callOf(ben).acceptCall(false)
  await exchange.wait()
  expect([ben.manager.oShowCallerBoardModal, ben.people]).toEqual([false, ['Speaking', 'LocalAccepting']])
  await exchange.call(exchange.add('4'.repeat(16)), BEN)
  expect(ben.manager.oShowCallerBoardModal).toBe(true)
  for (const call of ben.manager.cCallsList.slice(1)) call.declineCall()
  expect(ben.manager.oShowCallerBoardModal).toBe(false)
})

describe('after a lost connection', () => {
  /** As the back end takes a device that is back. */
  const register = async (phone: TestPhone) => {
    const device = { userId: phone.session.userId, deviceId: phone.session.userId }
    phone.register(exchange.rules.listFor(device))
    await exchange.wait(SOON)
  }

  it('what was pressed meanwhile holds: taken, held, taken up again', async () => {
    await exchange.call(anna, BEN)
    ben.disconnect()
    callOf(ben).acceptCall(false)
    await register(ben)
    expect(people()).toEqual(TALKING)
    ben.disconnect()
    callOf(ben).holdCall()
    await register(ben)
    expect(people()).toEqual(['RemoteHolding', 'LocalHolding'])
    ben.disconnect()
    callOf(ben).resumeCall(false)
    await register(ben)
    expect(people()).toEqual(TALKING)
  })

  it('whoever is in a call tries every few seconds to be back in time', async () => {
    await exchange.connect(anna, ben)
    const { connect } = ben.root.socketApi
    exchange.leave(ben)
    await exchange.wait(50_000)
    expect(vi.mocked(connect).mock.calls.length).toBeGreaterThanOrEqual(10)
    await exchange.comeBack(ben)
    vi.mocked(connect).mockClear()
    await exchange.wait(50_000)
    expect(connect).not.toHaveBeenCalled()
  })

  it('a call that was held and taken up again meanwhile goes on, though the others were told of the first only', async () => {
    await exchange.connect(anna, ben)
    exchange.leave(ben)
    callOf(ben).holdCall()
    callOf(ben).resumeCall(false)
    await exchange.wait()
    expect(anna.people).toEqual(['RemoteHolding'])
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('a call that has rung nowhere is over, and its caller reads why', async () => {
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    exchange.hang(anna)
    await exchange.call(anna, BEN)
    expect(anna.people).toEqual(['RemoteAccepting'])
    await exchange.comeBack(anna)
    expect([people(), warn.mock.calls.map(([{ message }]) => message)]).toEqual([[], ['flash.warnings.call_lost']])
  })

  it('a call that has rung nowhere ends also where the connection stays away', async () => {
    exchange.hang(anna)
    await exchange.call(anna, BEN)
    exchange.leave(anna)
    await exchange.wait(59_000)
    expect(anna.people).toEqual(['RemoteAccepting'])
    await exchange.wait(1000)
    expect(anna.people).toEqual([])
  })

  it('a call is not made when the connection breaks right after the press, which is said', async () => {
    const tell = vi.spyOn(BaseStore, 'emitError')
    anna.session.contactsStore.getRemoteDeletedContactsIds = async () => {
      exchange.leave(anna)
      return []
    }
    await exchange.call(anna, BEN)
    expect([anna.people, tell.mock.calls]).toEqual([[], [[{ message: 'flash.errors.no_connection' }]]])
  })

  it('what its owner orders meanwhile does not happen, which is said', async () => {
    await exchange.connect(anna, ben)
    exchange.leave(anna)
    const tell = vi.spyOn(BaseStore, 'emitError')
    const call = callOf(anna)
    call.requestRemoveParticipantTrack(BEN, StreamType.Main, 'audio')
    call.requestRemoveParticipantStream(BEN, StreamType.Sharing)
    call.requestSwitchOwner(BEN)
    expect(tell.mock.calls.flat()).toEqual(Array(3).fill({ message: 'flash.errors.no_connection' }))
    expect(call.members.cIsLedHere).toBe(true)
  })

  it('the dead call keeps the line free for the next one', async () => {
    Object.assign(ben.settings, { oBusyToneOnActiveCall: true })
    await exchange.connect(anna, ben)
    exchange.leave(ben)
    callOf(anna).closeCall()
    await exchange.call(anna, BEN) // reaches his other devices
    const participants = [ANNA, BEN].map((quorlId, i) => ({ quorlId, status: ['Speaking', 'Requesting'][i] }))
    ben.register([{ callId: 'next', owner: ANNA, requestId: 'next', users: participants }] as never)
    expect([ben.people, callOf(ben).id]).toEqual([['LocalAccepting'], 'next'])
  })

  it('who was away for too long and is invited again has not accepted that', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    exchange.pockets.add(BEN)
    exchange.sleep(ben)
    await exchange.pass(70_000)
    await callOf(anna).inviteParticipants([BEN])
    await exchange.pass(1000)
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(ben.people).toEqual(['LocalAccepting,LocalAccepting'])
    expect(exchange.tracks.filter(({ readyState }) => readyState === 'live')).toHaveLength(2)
  })

  it('whoever was removed meanwhile stays out, until they are invited again', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    anna.disconnect()
    callOf(anna).kickParticipant(CLARA)
    const tell = vi.spyOn(BaseStore, 'emitError')
    await callOf(anna).inviteParticipants([CLARA])
    expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.no_connection' })
    await register(anna)
    expect([...people(), ...clara.people]).toEqual(TALKING)
    await callOf(anna).inviteParticipants([CLARA])
    await exchange.wait()
    await register(anna)
    expect(clara.people).toEqual(['LocalAccepting,LocalAccepting'])
  })

  it.each([
    ['knows why others are gone who removes them', () => callOf(anna).kickParticipant(CLARA), []],
    ['reads why they are gone who waits in vain', () => exchange.wait(60_000), ['flash.warnings.call_lost']],
  ])('somebody %s', async (_name, lose, expected) => {
    exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    callOf(ben).acceptCall(false)
    await exchange.wait(SOON)
    anna.disconnect()
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await lose()
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(expected)
  })

  it.each([
    ['has missed no call that was taken on the phone', 'cl:ao', 3, []],
    ['has missed no call that was taken on the phone', 'cl:ao', 12, []],
    ['has missed one that the phone has missed', 'cl:do', 3, [false]],
  ])('a laptop that was closed while it rang %s (%s, %i minutes)', async (_, type, minutes, noted) => {
    exchange.pockets.add(BEN)
    await exchange.call(anna, BEN)
    const news = { callId: callOf(ben).id, notAvailable: true }
    exchange.sleep(ben)
    exchange.rules.apply({ userId: BEN, deviceId: 'phone' }, type as never, news as never)
    await exchange.pass(minutes * 60_000)
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(ben.people).toEqual([])
    expect(ben.noted.map(({ isDeclined }) => isDeclined)).toEqual(noted)
  })

  it('a laptop that is opened hours after a call does not ring on', async () => {
    await exchange.call(anna, BEN)
    exchange.sleep(ben)
    await exchange.pass(12 * 60_000)
    ben.processor.wake()
    expect([ben.people, ben.sounds.has('Ring'), ben.noted]).toEqual([['LocalAccepting'], false, []])
  })

  it('a call that was declined or ended meanwhile neither rings again nor goes on', async () => {
    const accept = () => callOf(ben).acceptCall(false)
    const ends: Record<string, (() => void)[]> = {
      declined: [ben.disconnect, () => callOf(ben).declineCall()],
      ended: [accept, ben.disconnect, () => callOf(ben).closeCall()],
      'taken and ended': [ben.disconnect, accept, () => callOf(ben).closeCall()],
    }
    for (const [name, steps] of Object.entries(ends)) {
      await exchange.call(anna, BEN)
      for (const step of steps) {
        step()
        await exchange.wait()
      }
      await register(ben)
      expect([name, ...people()]).toEqual([name])
    }
  })

  it.each([
    [5, TALKING],
    [30, TALKING],
    [90, []],
  ])('of %i seconds the two of them are %j', async (seconds, expected) => {
    await exchange.connect(anna, ben)
    await exchange.cutOff(ben, seconds * 1000)
    expect(people()).toEqual(expected)
    for (const { noted } of [anna, ben]) expect(noted).toHaveLength(expected.length ? 0 : 1)
  })

  it('two calls ring on that somebody has come to lead both of', () => {
    const users = [ANNA, BEN].map((quorlId, i) => ({ quorlId, status: ['Holding', 'Requesting'][i] }))
    ben.register(['one', 'two'].map(callId => ({ callId, owner: ANNA, requestId: callId, users })) as never)
    expect(ben.manager.cCallsList.map(({ id }) => id)).toEqual(['one', 'two'])
  })

  it('a call that the back end no longer knows is over, and one of another device none of ours', async () => {
    await exchange.connect(anna, ben)
    ben.disconnect()
    ben.register([])
    expect(ben.people).toEqual([])
    expect(anna.people).toEqual(['Speaking'])
  })
})

it('a laptop that was closed during a call has not talked all night', async () => {
  await exchange.connect(anna, ben)
  const { historyData } = callOf(ben)
  await exchange.wait(60_000)
  vi.setSystemTime(Date.now() + 8 * 3_600_000)
  await exchange.wait(10_000)
  ben.disconnect()
  ben.register([])
  expect(ben.people).toEqual([])
  for (const events of Object.values(historyData)) {
    expect(events).toHaveLength(2)
    expect(Math.round((events[1].time - events[0].time) / 10_000)).toBe(6)
  }
})

describe('one hears', () => {
  const heard = ({ sounds }: TestPhone) => Object.fromEntries(sounds)

  it('that it rings, on both sides, until the call is taken; the window asks for a look', async () => {
    await exchange.call(anna, BEN)
    expect([heard(anna), heard(ben)]).toEqual([{ DialTone: 'here' }, { Ring: 'everywhere' }])
    expect(ben.root.desktopApi!.toggleFlashFrame).toHaveBeenCalledWith(true)
    expect(ben.root.desktopApi!.showApp).toHaveBeenCalledTimes(1)
    callOf(ben).acceptCall(false)
    await exchange.wait()
    expect([heard(anna), heard(ben)]).toEqual([{}, {}])
  })

  it.each([false, true])('another call during a call only if one wants to: %s', async isWanted => {
    Object.assign(ben.settings, { oRingDuringActiveCall: isWanted })
    await exchange.connect(anna, ben)
    await exchange.call(exchange.add(CLARA), BEN)
    expect(heard(ben)).toEqual(isWanted ? { Ring: 'everywhere' } : {})
    expect(ben.root.sessionsCallsStore!.cIncomingCalls).toHaveLength(1)
  })

  it.each([
    ['en', { HeldSoundEn: 'here' }, {}],
    ['it', {}, { MessageIn: 'here' }], // no music ends: something else says that one is heard again
  ])(
    'that the others hold the call, in the language %s, and can turn that off',
    async (oInterfaceLanguage, expected, after) => {
      Object.assign(ben.settings, { oInterfaceLanguage })
      await exchange.connect(anna, ben)
      callOf(anna).holdCall()
      await exchange.wait()
      expect(heard(ben)).toEqual(expected)
      callOf(ben).toggleHoldSound()
      expect(heard(ben)).toEqual({})
      callOf(ben).toggleHoldSound()
      callOf(anna).resumeCall(false)
      await exchange.wait()
      expect(heard(ben)).toEqual(after)
    },
  )

  it('that somebody can’t take the call, for a moment', async () => {
    Object.assign(ben.settings, { oRejectCalls: true })
    await exchange.call(anna, BEN)
    expect([heard(anna), anna.people]).toEqual([{ NotAvailable: 'here' }, ['RemoteAccepting']])
    await exchange.wait(3000)
    expect([heard(anna), anna.people]).toEqual([{ NotAvailable: 'here', HangUp: 'here' }, []])

    await exchange.call(anna, BEN)
    Object.assign(ben.settings, { oRejectCalls: false })
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.call(anna, BEN) // at once, by the same button
    expect([people(), tell.mock.calls]).toEqual([['RemoteAccepting', 'LocalAccepting'], []])
  })
})

/** A full disk takes nobody new. */
const refuseContacts = ({ session }: TestPhone) =>
  (session.contactsStore.getShortContact = () => Promise.reject(new Error('disk full')))

describe('a conference', () => {
  let clara: TestPhone
  beforeEach(() => {
    clara = exchange.add(CLARA)
  })
  const all = () => [anna, ben, clara].map(phone => phone.people.join('; '))
  const TOGETHER = Array(3).fill('Speaking,Speaking')

  it('begins with several people at once, whoever takes the call first', async () => {
    await exchange.call(anna, BEN, CLARA)
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(['RemoteAccepting,Speaking', 'LocalAccepting,LocalAccepting', 'Speaking,RemoteAccepting'])
    callOf(ben).acceptCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
    callOf(ben).closeCall()
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
  })

  it('grows by whom its owner invites, and by whom others propose to the owner', async () => {
    refuseContacts(anna)
    await exchange.connect(anna, ben)
    await callOf(ben).inviteParticipants([CLARA])
    await exchange.wait()
    expect([exchange.sent.includes('cl:ipo'), clara.people]).toEqual([false, []])
    expect(callOf(anna).oProposeList).toMatchObject([{ id: CLARA }])
    await callOf(anna).resolveParticipantsProposals(null, true)
    await exchange.wait()
    expect(callOf(anna).oSearchStore).toBeNull()
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
  })

  it('rings anew for whoever has not taken it the first time', async () => {
    await exchange.connect(anna, ben)
    for (const answer of ['declineCall', 'acceptCall'] as const) {
      await callOf(anna).inviteParticipants([CLARA])
      await exchange.wait()
      expect(clara.people).toEqual(['LocalAccepting,LocalAccepting'])
      callOf(clara)[answer](false)
      await exchange.wait(SOON)
    }
    expect(all()).toEqual(TOGETHER)
  })

  it.each<[string, () => unknown]>([
    ['called together with others', () => exchange.call(anna, BEN, CLARA)],
    ['invited to another call', () => callOf(anna).inviteParticipants([CLARA])],
  ])('whoever still rings and is %s, is not said to be out of reach', async (_, callAnew) => {
    await exchange.connect(anna, ben)
    await exchange.call(anna, CLARA)
    callOf(anna).resumeCall(false)
    await exchange.wait(SOON)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await callAnew()
    await exchange.wait()
    expect([clara.people.length, warn.mock.calls]).toEqual([1, []])
  })

  it('asks its owner about a hundred people at most, and looks up nobody else', async () => {
    await exchange.connect(anna, ben)
    const lookUp = vi.spyOn(anna.session.contactsStore, 'getShortContact')
    for (const digit of ['5', '6']) {
      const strangers = Array.from({ length: 100 }, (_, i) => digit + String(i).padStart(15, '0'))
      await callOf(anna).proposeNewParticipants(strangers)
    }
    expect([callOf(anna).oProposeList.length, lookUp.mock.calls.length]).toEqual([100, 100])
  })

  it('looks up a hundred people at most at once, however many are proposed meanwhile', async () => {
    await exchange.connect(anna, ben)
    const lookUp = vi.spyOn(anna.session.contactsStore, 'getShortContact').mockReturnValue(new Promise(() => {}))
    for (let i = 0; i < 10; i++) {
      const strangers = Array.from({ length: 60 }, (_, j) => `5${String(i * 60 + j).padStart(15, '0')}`)
      void callOf(anna).proposeNewParticipants(strangers)
    }
    expect(lookUp).toHaveBeenCalledTimes(100)
  })

  it('says so when its owner cannot hear a proposal', async () => {
    await exchange.connect(anna, ben)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(anna).holdCall()
    await exchange.wait()
    for (const isHeld of [true, false]) {
      if (!isHeld) callOf(anna).resumeCall(false)
      await exchange.wait(SOON)
      await callOf(ben).inviteParticipants([CLARA])
    }
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual([
      'flash.warnings.participant_not_reached',
      'content.descriptions.sent_proposal',
    ])
  })

  it('goes on under somebody else when its owner leaves', async () => {
    await exchange.connect(anna, ben)
    await callOf(anna).inviteParticipants([CLARA])
    await exchange.wait()
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).closeCall()
    await exchange.wait(SOON)
    expect(all()).toEqual(['', 'Speaking', 'Speaking'])
    expect([callOf(ben).oRemoteOwner, callOf(clara).oRemoteOwner]).toEqual([null, BEN])
    callOf(ben).kickParticipant(CLARA)
    await exchange.wait()
    expect(all()).toEqual(['', '', ''])
    // Each has one note with each of the others whom they called, or who called them.
    const readNotes = ({ noted }: TestPhone) => noted.map(({ by, to, id }) => [by, to, Boolean(id)])
    expect([anna, ben, clara].map(readNotes)).toEqual([
      [
        [undefined, BEN, false],
        [undefined, CLARA, false],
      ],
      [[ANNA, BEN, true]],
      [[ANNA, CLARA, true]],
    ])
  })

  it('that was handed over stays the call of whoever has made it', async () => {
    await exchange.connect(anna, ben)
    callOf(anna).requestSwitchOwner(BEN)
    await exchange.wait()
    expect([callOf(anna).oRemoteOwner, callOf(ben).oRemoteOwner]).toEqual([BEN, null])
    callOf(ben).closeCall()
    await exchange.wait()
    expect(anna.noted).toMatchObject([{ by: undefined, to: BEN, id: undefined }])
    expect(ben.noted).toMatchObject([{ by: ANNA, to: BEN, id: expect.any(String) }])
  })

  it('is led on by its owner when whoever was to lead it has hung up in the same moment', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    callOf(ben).closeCall()
    callOf(anna).requestSwitchOwner(BEN)
    await exchange.wait()
    await callOf(anna).inviteParticipants([BEN])
    await exchange.wait()
    expect([ben.people.length, callOf(anna).members.cIsLedHere]).toEqual([1, true])
  })

  it('is decided about no more by whoever has handed it over, unless that came too late', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    callOf(ben).closeCall()
    callOf(anna).requestSwitchOwner(BEN)
    expect(callOf(anna).members.cIsLedHere).toBe(false)
    await exchange.wait()
    expect(callOf(anna).members.cIsLedHere).toBe(true)

    callOf(anna).requestSwitchOwner(CLARA)
    callOf(anna).kickParticipant(CLARA)
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
  })

  it('tells whom its owner has removed why the others are gone', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(anna).kickParticipant(BEN)
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.removed_from_call'])
  })

  it('is led by whom the others have been told, also by somebody who was away then', async () => {
    await exchange.call(anna, BEN, CLARA)
    callOf(ben).acceptCall(false)
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    ben.disconnect()
    callOf(anna).closeCall()
    await exchange.wait()
    ben.register(exchange.rules.listFor({ userId: BEN, deviceId: BEN }))
    await exchange.wait(SOON)
    expect(all()).toEqual(['', 'Speaking', 'Speaking'])
    expect([callOf(ben).oRemoteOwner, callOf(clara).oRemoteOwner]).toEqual([null, BEN])
  })

  /** Ben waits in a call of his own with Anna, who talks with Clara. */
  const prepareMerge = async (isTaken: boolean) => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    if (isTaken) waiting.acceptCall(false, true)
    await exchange.wait()
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.wait()
    return waiting
  }
  const readRequest = () => callOf(ben).oParticipants[0].oMergeRequestedCall

  it.each([false, true])('is made of two calls when the other side agrees; taken before: %s', async isTaken => {
    refuseContacts(ben)
    await prepareMerge(isTaken)
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
    expect([anna, ben, clara].map(({ manager }) => manager.oCallsFeedbacks.length)).toEqual([0, 0, 0])
  })

  it('takes in a guest who was invited for one call only, and who leaves the app with it', async () => {
    const removeItself = vi.fn()
    Object.assign(ben.session, { isGuest: true, removeItself })
    Object.assign(ben.root.oUrlParserManagerStore, { oUrlComParserStore: { oValues: {}, cHasQmail: false } })
    await exchange.connect(anna, clara)
    Object.assign(ben.session.selectionStore, { cContacts: [{ id: ANNA }] })
    await ben.manager.makeCall(false, ANNA)
    await exchange.wait()
    anna.manager.cCallsList[1].requestMergeCall(callOf(anna).id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    expect([...all(), removeItself.mock.calls.length]).toEqual([...TOGETHER, 0])
    callOf(anna).closeCall()
    callOf(clara).closeCall()
    await exchange.wait()
    expect(removeItself).toHaveBeenCalledOnce()
  })

  it('is joined also by whoever was without a connection when it was made', async () => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    await exchange.call(anna, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    const merging = exchange.cutOff(clara, 20_000)
    await exchange.wait()
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    await merging
    const everybody = Array(4).fill('Speaking,Speaking,Speaking')
    expect([...all(), dora.people.join()]).toEqual(everybody)
  })

  it.each([
    ['was away', false, false],
    ['was away and talked with them', true, false],
    ['had a line that hung', false, true],
  ])('is no lost call for whoever has asked and %s when the others agreed', async (_name, isThere, hangs) => {
    const waiting = await prepareMerge(true)
    if (isThere) waiting.resumeCall(false)
    await exchange.wait(SOON)
    if (hangs) anna.hang()
    else exchange.leave(anna)
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    if (hangs) exchange.leave(anna)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.comeBack(anna)
    await exchange.wait(SOON)
    expect([all(), warn.mock.calls]).toEqual([TOGETHER, []])
  })

  it.each([
    ['has taken both', true, false],
    ['has taken both and is away when it is made', true, true],
    ['is still asked into the other one', false, false],
  ])('goes on for whoever %s', async (_name, isTaken, isAway) => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    await exchange.call(anna, CLARA, dora.session.userId)
    if (isTaken) clara.manager.cCallsList[1].acceptCall(false, true)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    if (isAway) exchange.leave(clara)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    if (isAway) await exchange.comeBack(clara)
    await exchange.wait(SOON)
    expect([...all(), dora.people.join()]).toEqual(Array(4).fill('Speaking,Speaking,Speaking'))
    expect(warn.mock.calls).toEqual([])
  })

  it('leaves nobody alone in a call who declines the other one just when it is made', async () => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    await exchange.call(anna, CLARA, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    clara.manager.cCallsList[1].declineCall()
    await exchange.wait(SOON)
    expect([anna, ben, dora, clara].map(({ people }) => people)).toEqual([...Array(3).fill(['Speaking,Speaking']), []])
  })

  it('that somebody else has declined already is not agreed to in silence', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    const { callId } = readRequest()!
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(clara).confirmMerge(callId)
    await exchange.wait()
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.merge_declined'])
  })

  it('puts nobody back into the own call whom a broken line kept from hanging up', async () => {
    const waiting = await prepareMerge(true)
    await exchange.wait(SOON)
    exchange.leave(anna)
    callOf(anna).closeCall()
    waiting.resumeCall(false)
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    await exchange.comeBack(anna)
    await exchange.wait(SOON)
    expect(anna.manager.cCallsList).toEqual([])
  })

  it('is asked for when whoever has to agree is back, and an answer is heard by who was away then', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    waiting.acceptCall(false, true)
    await exchange.wait()
    exchange.leave(ben)
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.pass(3000)
    await exchange.comeBack(ben)
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])

    exchange.leave(anna)
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    expect(waiting.oMergeRequested).toBe(true)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    for (let times = 0; times < 2; times++) {
      await exchange.comeBack(anna)
      expect([waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([false, true])
    }
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.merge_declined'])
  })

  it('is asked for once more when the line has lost the question', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    exchange.hang(anna)
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.comeBack(anna)
    await exchange.wait()
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])
  })

  it('is not asked for without a connection, which is said', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const tell = vi.spyOn(BaseStore, 'emitError')
    anna.disconnect()
    const waiting = anna.manager.cCallsList[1]
    waiting.requestMergeCall(callOf(anna).id)
    expect([waiting.oMergeRequested, tell.mock.calls]).toEqual([false, [[{ message: 'flash.errors.no_connection' }]]])
  })

  it('is not made when the other side declines, or when the call that it was to join has ended', async () => {
    const waiting = await prepareMerge(true)
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    expect([readRequest(), waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([null, false, true])

    waiting.requestMergeCall(callOf(anna).id)
    await exchange.wait()
    const { callId } = readRequest()!
    expect(waiting.oMergeRequested).toBe(true)
    callOf(clara).closeCall()
    await exchange.wait()
    expect(waiting.oMergeRequested).toBe(false)
    callOf(ben).confirmMerge(callId)
    await exchange.wait()
    expect([readRequest(), waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([null, false, false])
    expect(all()).toEqual(['LocalHolding', 'RemoteHolding', ''])
  })

  it('is declined by whoever is asked and says nothing for a minute', async () => {
    const waiting = await prepareMerge(true)
    await exchange.wait(59_000)
    expect([Boolean(readRequest()), waiting.oMergeDeclined]).toEqual([true, false])
    await exchange.wait(1000) // the back end doesn't look meanwhile
    expect([readRequest(), waiting.oMergeDeclined]).toEqual([null, true])
  })

  it('is made also while whoever has asked for it talks with those who have to agree', async () => {
    const waiting = await prepareMerge(true)
    waiting.resumeCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(['LocalHolding; Speaking', 'Speaking', 'RemoteHolding'])
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
  })
})

describe('a shared screen', () => {
  it('is shown large to the others, until it ends', async () => {
    await exchange.connect(anna, ben)
    await callOf(anna).startScreensharing()
    await exchange.wait(SOON)
    const shown = { participantId: ANNA, streamType: StreamType.Sharing }
    expect(callOf(ben).oSelectedStream).toEqual(shown)
    expect(callOf(ben).cActiveStream?.id).toBe(`${ANNA}-Sharing`)
    callOf(anna).stopScreensharing()
    await exchange.wait(SOON)
    expect([callOf(ben).oSelectedStream, callOf(ben).cActiveStream]).toEqual([null, null])
  })

  it('that the owner ends is gone, and whoever showed it is told', async () => {
    await exchange.connect(anna, ben)
    await callOf(ben).startScreensharing()
    callOf(anna).requestRemoveParticipantStream(BEN, StreamType.Sharing)
    await exchange.wait()
    expect(exchange.screen.readyState).toBe('ended')
    expect(callOf(ben).oMessage).toBe('content.descriptions.sharing_stopped')
  })

  it('ends with the call that becomes a part of another one, and whoever showed it is told', async () => {
    await exchange.connect(anna, ben)
    await callOf(ben).startScreensharing()
    const users = [{ quorlId: CLARA, status: 'Speaking' }]
    const newCall = { callId: 'larger', owner: CLARA, users, requestId: 'request' }
    ben.manager.handleMessageMergedIn({ callId: callOf(ben).id, newCall } as never)
    expect(exchange.screen.readyState).toBe('ended')
    expect(callOf(ben)).toMatchObject({ id: 'larger', oMessage: 'content.descriptions.sharing_stopped' })
  })

  it('shows no text of what arrives meanwhile, in whosever name', async () => {
    runOn('shell', { isDesktopApp: true })
    const show = vi.spyOn(desktopApi, 'newChatMessage').mockResolvedValue(undefined)
    const { contactsStore, userSettingsStore } = anna.session
    const announcer = new MessageAnnouncer({ _root: anna.root, userId: CLARA, contactsStore, userSettingsStore })
    const eHtml = '<p>My test was positive</p>'
    const message = {
      id: 'message',
      type: MessageType.Editor,
      createdAt: 1,
      savedAt: 1,
      draft: false,
      read: false,
      eHtml,
    }
    const texts = async () => {
      announcer.announce(message, [], BEN)
      await exchange.wait()
      return show.mock.lastCall?.[3].trim()
    }
    await exchange.connect(anna, ben)
    expect(await texts()).toBe('My test was positive')
    await callOf(anna).startScreensharing()
    expect(await texts()).toBe('')
    callOf(anna).stopScreensharing()
    expect(await texts()).toBe('My test was positive')
    runOn('browser', { isDesktopApp: false })
  })

  it.each([
    ['because of the person, who knows it', 'Permission denied', 'NotAllowedError', undefined, 0],
    ['because of the system', 'Permission denied by system', 'NotAllowedError', undefined, 1],
    ['because it is broken', 'Could not start video source', 'NotReadableError', undefined, 1],
    [
      'though it was chosen in the app',
      'Permission denied',
      'NotAllowedError',
      { sourceId: '1', shareAudio: false },
      1,
    ],
  ])('that can’t be recorded %s, is missed in words or not at all', async (_, message, name, source, times) => {
    await exchange.connect(anna, ben)
    const tell = vi.spyOn(BaseStore, 'emitError')
    vi.spyOn(navigator.mediaDevices, 'getDisplayMedia').mockRejectedValue(new DOMException(message, name))
    await callOf(anna).startScreensharing(source)
    expect(tell.mock.calls).toEqual(Array(times).fill([{ message: 'flash.errors.screen_sharing_denied' }]))
  })

  it('that is allowed after the call was held goes off at once', async () => {
    await exchange.connect(anna, ben)
    const sharing = callOf(anna).startScreensharing()
    callOf(anna).holdCall()
    await sharing
    expect(callOf(anna).localStreams[StreamType.Sharing].cIsActive).toBe(false)
    expect(exchange.screen.readyState).toBe('ended')
  })
})

describe('a rating', () => {
  it.each([
    [9900, 0],
    [10_000, 1],
  ])('is asked for after %i ms: %i times', async (duration, count) => {
    await exchange.connect(anna, ben)
    await exchange.wait(duration)
    callOf(ben).closeCall()
    expect(ben.manager.oCallsFeedbacks).toHaveLength(count)
  })

  it('stays to be sent again where it did not arrive, which is said', async () => {
    await exchange.connect(anna, ben)
    await exchange.wait(10_000)
    callOf(ben).closeCall()
    const tell = vi.spyOn(BaseStore, 'emitError')
    const send = vi.spyOn(RestApi, 'sendFeedbackForm').mockResolvedValueOnce({ success: false, errors: [] })
    send.mockResolvedValue({ success: true, code: 200, data: null, errors: [] } as never)
    const rating = { comment: 'No sound', score: FeedbackScore.Awful }
    const sending = ben.manager.resolveFeedback(rating)
    await ben.manager.resolveFeedback(rating) // pressed twice
    await sending
    expect([ben.manager.oCallsFeedbacks.length, tell.mock.calls.length, send.mock.calls.length]).toEqual([1, 1, 1])
    await ben.manager.resolveFeedback(rating)
    expect([ben.manager.oCallsFeedbacks.length, tell.mock.calls.length]).toEqual([0, 1])
  })

  it('is not asked for when nobody has answered', async () => {
    await exchange.call(anna, BEN)
    await exchange.wait(12_000)
    callOf(anna).closeCall()
    expect(anna.manager.oCallsFeedbacks).toEqual([])
  })
})

function haveToAskClara({ session }: TestPhone) {
  const statuses: StatusesStore = new StatusesStore(
    'ComStatuses',
    id => queueMicrotask(() => statuses.updateStatus(id, id !== CLARA)),
    () => undefined,
  )
  Object.assign(session, { comStatusesStore: statuses })
}

it('of whoever lets a conference ring, all others read just that, also who would have to ask them first', async () => {
  exchange.add(CLARA)
  haveToAskClara(ben)
  await exchange.call(anna, BEN, CLARA)
  callOf(ben).acceptCall(false)
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await exchange.wait(120_000)
  expect(tell.mock.calls.map(([{ message }]) => message)).toEqual(Array(2).fill('flash.warnings.participant_declined'))
})

it.each([
  ['is called', () => exchange.call(anna, CLARA)],
  ['is invited to a call', () => callOf(anna).inviteParticipants([CLARA])],
])('of whoever wants to be asked first, and %s, that is told', async (_, ring) => {
  haveToAskClara(anna)
  await exchange.connect(anna, ben)
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await ring()
  await exchange.wait()
  const told = tell.mock.calls.map(([{ message }]) => message)
  expect(told.filter(message => message.startsWith('flash.warnings.participant'))).toEqual([
    'flash.warnings.participant_not_permitted',
  ])
})

it('a call to people whose accounts are gone is none, and a failure leaves the next one possible', async () => {
  const { contactsStore } = anna.session
  contactsStore.getRemoteDeletedContactsIds = async ids => [...ids]
  await exchange.call(anna, BEN)
  contactsStore.getRemoteDeletedContactsIds = () => Promise.reject(new Error('no answer'))
  await expect(exchange.call(anna, BEN)).rejects.toThrow('no answer')
  expect([exchange.sent, anna.manager.oMakingCall]).toEqual([[], false])
  contactsStore.getRemoteDeletedContactsIds = async () => []
  await exchange.call(anna, BEN)
  expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
})
