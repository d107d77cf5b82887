/*
 * What users see, hear and read on their own side of a call is checked here: microphone, shared
 * screen, sounds, the large picture, history and ringing. The tests drive simulated phones through
 * `exchange`, let time pass, and then look at the call, at the media tracks or at what
 * `emitWarning` and `emitError` were given. Devices are made to fail only after the call is
 * connected, because its first microphone has to open normally.
 */
import { runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import { RemoteParticipantStatus } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import { ANNA, anna, BEN, ben, callOf, CLARA, exchange, startBeforeEach } from './test-calls'

// Hoisted above the imports, so that the property is already there when the imported modules are
// loaded.
vi.hoisted(() => Object.defineProperty(navigator, 'mediaDevices', { value: { getDisplayMedia: true } }))

startBeforeEach()

const { Requesting, Speaking } = RemoteParticipantStatus

it('a laptop that wakes with an old call in it rings when its user is invited again', async () => {
  await exchange.connect(anna, ben)
  const { id: callId } = callOf(ben)
  const users = [
    { quorlId: ANNA, status: Speaking },
    { quorlId: BEN, status: Requesting },
  ]
  exchange.sent.length = 0
  // The call id is the old one, but the request is new and Ben is back at Requesting: an
  // invitation that he has not answered yet.
  ben.register([{ callId, owner: ANNA, requestId: 'new', users }])
  await exchange.wait()
  expect(callOf(ben)).toMatchObject({ id: callId, requestId: 'new', cIsIncoming: true })
  // Nothing may be sent: the laptop must not accept by itself because it was in this call before.
  expect(exchange.sent).toEqual([])
  expect(exchange.tracks.filter(({ readyState }) => readyState === 'live')).toHaveLength(1)
})

it.each([
  ['takes the place of a headset that dies', true, []],
  ['is missed where it can be read', false, ['content.labels.microphone_is_not_available']],
])('another microphone %s', async (_, isThere, told) => {
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await exchange.connect(anna, ben)
  const own = callOf(ben).localStreams[StreamType.Main]
  const lost = exchange.tracks.find(({ id }) => id === own.oAudio?.track.id)!
  if (!isThere) exchange.getUserMedia.mockRejectedValue(new DOMException('', 'NotFoundError'))
  // Stopping a track from code fires no `ended` event, so the test dispatches it by hand, as a
  // browser does when the device itself goes away.
  lost.stop()
  lost.dispatchEvent(new Event('ended'))
  await exchange.wait()
  expect([own.oAudio?.track.readyState === 'live', tell.mock.calls.map(([{ message }]) => message)]).toEqual([
    isThere,
    told,
  ])
})

it('whoever chooses a microphone that can’t be opened reads that nobody hears them, wherever they look', async () => {
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await exchange.connect(anna, ben)
  exchange.getUserMedia.mockRejectedValue(new DOMException('', 'NotReadableError'))
  // New constraints make the call open its microphone anew, after a delay of 300 ms that the wait
  // below covers. As that fails, the old track is given up too and `oAudio` ends as null.
  runInAction(() => Object.assign(ben.settings, { cActiveAudioConstraints: { deviceId: { exact: 'headset' } } }))
  await exchange.wait(1000)
  expect(callOf(ben).localStreams[StreamType.Main].oAudio).toBeNull()
  expect(tell).toHaveBeenCalledWith({ message: 'content.labels.microphone_is_not_available', flash: true })
})

it('whoever was chosen is called, also when somebody else is by the time that the devices are ready', async () => {
  Object.assign(anna.settings, { areDevicesReadyForCom: () => false })
  await exchange.call(anna, BEN)
  // The selection changes while the call is still waiting for the devices. It has to go to Ben,
  // who was chosen at the press, and not to Clara.
  Object.assign(anna.session.selectionStore, { cContacts: [{ id: CLARA }] })
  await anna.manager.resolvePreparedCall()
  expect(callOf(anna).oParticipants.map(({ userId }) => userId)).toEqual([BEN])
})

// The last column holds the sounds after the hold. Where music was playing, its end says enough;
// where there was none or the call was out of sight, `MessageIn` has to say it.
it.each([
  ['with music, which ends', 'en', true, []],
  ['out of sight', 'en', false, ['MessageIn']],
  ['in a language without music', 'it', true, ['MessageIn']],
])('whoever waits %s hears that they are heard again', async (_, oInterfaceLanguage, isSeen, expected) => {
  Object.assign(ben.settings, { oInterfaceLanguage })
  if (!isSeen) Object.assign(ben.session.panelsStore, { oVisiblePanels: new Set() })
  await exchange.connect(anna, ben)
  callOf(anna).holdCall()
  await exchange.wait()
  callOf(anna).resumeCall(false)
  await exchange.wait()
  expect([...ben.sounds.keys()]).toEqual(expected)
  callOf(anna).holdCall()
  await exchange.wait()
  // Emptied so that only the sound of the ending is compared, which is the same in every row, also
  // for a call that ends on hold.
  ben.sounds.clear()
  callOf(anna).closeCall()
  await exchange.wait()
  expect([...ben.sounds.keys()]).toEqual(['HangUp'])
})

it('the full view opens again at the first press after whoever was shown large has left', async () => {
  const clara = exchange.add(CLARA)
  await exchange.call(anna, BEN, CLARA)
  for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
  await exchange.wait()
  const call = callOf(anna)
  call.setSelectedStream({ participantId: BEN, streamType: StreamType.Main })
  callOf(ben).closeCall()
  await exchange.wait()
  // The chosen picture belonged to Ben, so nothing is shown large after he has left. One press
  // must then find Clara, without a first one spent on clearing the old choice.
  expect(call.cActiveStream).toBeNull()
  call.toggleSelectedStream()
  expect(call.cActiveStream?.participant?.userId).toBe(CLARA)
})

it('a call that was taken into hold has not been talked in until it is taken up', async () => {
  await exchange.call(anna, BEN)
  const call = callOf(ben)
  // The second argument takes the call straight into hold. Its `Start` event must wait for
  // `resumeCall`, or the time on hold would count as talk.
  call.acceptCall(false, true)
  const listTypes = () => call.historyData[BEN].map(({ type }) => type)
  expect(listTypes()).not.toContain(CallHistoryEventType.Start)
  call.resumeCall(false)
  expect(listTypes().at(-1)).toBe(CallHistoryEventType.Start)
})

it('the choice of a screen does not outlast the hold of its call', async () => {
  await exchange.connect(anna, ben)
  await callOf(anna).showSharingSources()
  expect(callOf(anna).oShowDesktopSources).toBe(true)
  callOf(anna).holdCall()
  expect(callOf(anna).oShowDesktopSources).toBe(false)
})

it('a shell that fails to share a screen is not silent about it', async () => {
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue(undefined as never)
  await exchange.connect(anna, ben)
  // Both questions to the shell fail, with different results: without an answer about access the
  // choice of screens still opens, whereas a source that can't be set ends in an error message.
  const fail = () => Promise.reject(new Error('no answer'))
  Object.assign(anna.root.desktopApi!, { getScreenSharingAccessStatus: fail, setSharingSource: fail })
  await callOf(anna).showSharingSources()
  expect(callOf(anna).oShowDesktopSources).toBe(true)
  await callOf(anna).startScreensharing({ sourceId: 'screen', shareAudio: false })
  expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.screen_sharing_denied' })
})

it('a call that was refused, and only says so, is not taken for one that rings', async () => {
  Object.assign(ben.settings, { oRejectCalls: true })
  await exchange.call(anna, BEN)
  expect(callOf(anna).isRefused).toBe(true)
  await exchange.call(ben, ANNA)
  // The refused call still exists on Anna's phone, marked by `isRefused`. Only Ben's call back may
  // count as incoming, hence one and not two.
  expect(anna.root.sessionsCallsStore!.cIncomingCalls).toHaveLength(1)
  expect(ben.people).toEqual(['RemoteAccepting'])
})
