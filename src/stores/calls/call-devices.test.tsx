/*
 * Plays calls between anna and ben and checks what becomes of cameras and microphones when
 * settings, visibility or permissions change. The tests act through the call store or the settings
 * of one side, let time pass with exchange.wait, and then look at the local streams, at the sender
 * of the link or at what the other side shows. Devices come from the getUserMedia mock in
 * exchange, which single tests replace to delay or refuse a request.
 */
import { inflateSync } from 'node:zlib'
import { runInAction } from 'mobx'
import { describe, expect, it, vi } from 'vitest'
import { StreamType } from 'src/core/records/call-enums'
import { anna, BEN, ben, callOf, exchange, linkOf, SOON, startBeforeEach } from './test-calls'

startBeforeEach()

it('until the first picture has come, its place shows what lies behind it', async () => {
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video')
  await exchange.wait()
  const { poster } = callOf(anna).localStreams[StreamType.Main].oVideo!.node as HTMLVideoElement
  const image = Buffer.from(poster.split(',')[1], 'base64')
  // The compressed data of a PNG chunk begins right after its four-letter name, hence the 4.
  // Inflating ends with the zlib stream, so the bytes behind it do no harm.
  const pixels = inflateSync(image.subarray(image.indexOf('IDAT') + 4))
  expect([...pixels]).toEqual([0, 0, 0, 0, 0]) // one, of which nothing is seen
})

it('a picture that nobody sees is not sent, until somebody looks', async () => {
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video', true)
  const { streamsControllers, remoteStreams } = callOf(ben).oParticipants[0]
  const { setRemote, oRemote } = streamsControllers[StreamType.Main]
  for (const visible of [true, false, true]) {
    // Ben tells what he needs of the picture. This travels to anna as sizes, changes her sender,
    // and comes back as active in her delayed announcement.
    setRemote({ ...oRemote, width: 640, height: 360, visible })
    await exchange.wait(20_000) // it stays so, whatever else is settled
    const { sender } = linkOf(anna).getTransceivers()[1]
    // When visible is false, oVideo has to be there still with active false: a missing picture
    // would give undefined and fail.
    expect([visible, Boolean(sender.track), remoteStreams[StreamType.Main].oVideo?.active]).toEqual(
      Array(3).fill(visible),
    )
  }
})

it('another camera takes the place of the first one for everybody', async () => {
  await exchange.connect(anna, ben)
  const { setRemote, oRemote } = callOf(ben).oParticipants[0].streamsControllers[StreamType.Main]
  // Ben has to look at the picture, or the sender would carry no track to compare.
  setRemote({ ...oRemote, width: 640, height: 360, visible: true })
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait(10_000)
  const { sender } = linkOf(anna).getTransceivers()[1]
  const first = sender.track
  runInAction(() => Object.assign(anna.settings, { cActiveVideoConstraints: { deviceId: 'other' } }))
  await exchange.wait(SOON)
  // The first track has to be ended and not merely taken off the sender, or the old camera would
  // stay on.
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
  // Clearing drops the calls made so far, so that the count at the end covers only what follows
  // the choice of a background.
  getUserMedia.mockClear().mockImplementation(async wanted => {
    await new Promise(resolve => setTimeout(resolve, 1000)) // as long as real cameras take
    return open(wanted)
  })
  runInAction(() => Object.assign(anna.settings, { oVideoModificator: { type: 'BackgroundBlur' } }))
  // Checked without any wait: the bare picture has to be gone by the time the setting has changed,
  // not when the new camera is ready a second later.
  expect([track.readyState, own.oVideo]).toEqual(['ended', null])
  await exchange.wait(1000)
  await vi.dynamicImportSettled() // what draws the background comes before the camera
  await exchange.wait(10_000) // nothing can be drawn here: the camera stays off
  expect(own.oVideo).toBeNull()
  // Exactly one request for a camera shows that it was tried, and that the failure did not lead to
  // further attempts.
  expect(getUserMedia.mock.calls.filter(([wanted]) => 'video' in wanted)).toHaveLength(1)
})

it('a background that is chosen while the camera opens holds for its first picture', async () => {
  await exchange.connect(anna, ben)
  const { updateTracks } = callOf(anna).localStreams[StreamType.Main]
  // The spy still calls the real function, so the stream behaves as usual while each track put
  // onto it is recorded.
  const shown = vi.fn(updateTracks)
  Object.assign(callOf(anna).localStreams[StreamType.Main], { updateTracks: shown })
  void callOf(anna).toggleMainLocalTrack('video', true)
  // There is no wait after the toggle, so the choice falls into the time in which the camera is
  // still opening.
  runInAction(() => Object.assign(anna.settings, { oVideoModificator: { type: 'BackgroundBlur' } }))
  await exchange.wait(10_000)
  // The second argument is the video track. Not even a brief picture without the background may
  // have been put onto the stream.
  expect(shown.mock.calls.filter(([, video]) => video)).toEqual([])
})

// Each case makes its decision between restCamera and the call of the function it returned. Waking
// may bring the camera back only if nothing in between has decided against it.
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

it('whoever changes the microphone twice is heard by the second one, also when the first one opens last', async () => {
  await exchange.connect(anna, ben)
  const { oAudio } = callOf(anna).localStreams[StreamType.Main]
  const open = exchange.getUserMedia.getMockImplementation()!
  let openFirst = () => {}
  const first = new Promise<void>(resolve => (openFirst = resolve))
  // Only the first request is held up; the second one gets the usual implementation. So the
  // devices are asked for as first, second, but open as second, first.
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
  // The late device must not replace the one chosen after it, so the very same object is expected.
  expect(callOf(anna).localStreams[StreamType.Main].oAudio).toBe(second)
  // Compared with the microphone from before both changes: if the settings had no effect at all,
  // the other two checks would hold for that one as well.
  expect([second, second?.track.readyState]).not.toContain(oAudio)
  expect(second?.track.readyState).toBe('live')
})

it('a device that nobody allows stays off, and the tile says why', async () => {
  // Only one request is refused, the one for the microphone at the start of the call; later ones
  // succeed.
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
  // A working camera must not clear the message, which is about the microphone.
  expect(callOf(anna).oMessage).toBe('forms.errors.media_device_refused')
  void callOf(anna).toggleMainLocalTrack('audio', true) // allowed by now
  await exchange.wait()
  expect(callOf(anna).oMessage).toBeNull()
})

it('a camera that the browser does not name before it has asked is in the call, too', async () => {
  Object.assign(anna.root.inputDevicesStore, { oCameras: {} })
  const cActiveCameraSettings = { resolution: 'Medium', framerate: 'F15' }
  // With neither constraints nor a selected camera, only the chosen quality is left to build the
  // request from. Medium has to arrive as an ideal width of 1280.
  Object.assign(anna.settings, { cActiveVideoConstraints: null, cActiveCameraSettings, oSelectedCamera: null })
  await exchange.connect(anna, ben)
  void callOf(anna).toggleMainLocalTrack('video', true)
  await exchange.wait()
  expect(exchange.getUserMedia).toHaveBeenLastCalledWith({ video: expect.objectContaining({ width: { ideal: 1280 } }) })
  expect([callOf(anna).oMessage, Boolean(callOf(anna).localStreams[StreamType.Main].oVideo)]).toEqual([null, true])
})

it('whoever has left the chosen headset at home speaks and hears without it', async () => {
  // This is the error browsers give when an exact device cannot be found. The request is then
  // expected again without the device, as plain audio: true.
  exchange.getUserMedia.mockRejectedValueOnce(Object.assign(new Error(), { name: 'OverconstrainedError' }))
  vi.spyOn(console, 'info').mockReturnValue()
  Object.assign(anna.settings, { cActiveAudioConstraints: { deviceId: { exact: 'headset' } } })
  await exchange.call(anna, BEN)
  expect(exchange.getUserMedia).toHaveBeenLastCalledWith({ audio: true })
  expect(callOf(anna).localStreams[StreamType.Main].oAudio).not.toBeNull()
})
