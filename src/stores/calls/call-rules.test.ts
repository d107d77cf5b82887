/*
 * Checks the rules that a call follows, each as a function of plain data, without a network, a
 * microphone or a camera. Browser objects such as the peer connection and its statistics are
 * imitated by small literals and cast to their types, so only the fields a rule reads have to
 * exist. Some rules need memory between looks: the CPU levels are fed their own last result, the
 * overload check keeps its samples in a map that the caller passes in, and the traffic figures
 * take the earlier reading as an argument. The expected numbers are written out, so a changed
 * threshold shows up here first.
 */
import { describe, expect, it, vi } from 'vitest'
import { CallResponse, CallStatus, ParticipantStatus as Status, StreamQuality } from 'src/core/records/call-enums'
import { readChannelMessage } from './channel-messages'
import { type CpuDirection, lowerLevels, raiseLevels } from './cpu-levels'
import { fixFFsdp } from './fix-sdp'
import { isOverloaded, type VideoSamples } from './overload'
import { getCallStatus, getParticipantStatus, type ParticipantFacts } from './participant-status'
import { type CallStats, getTraffic, withoutVideo } from './traffic'
import { findTransceivers } from './transceivers'
import { getQualityFromScaleResolutionDown, getVideoLimit } from './video-limits'
import { StreamType } from 'src/core/records/call-enums'

const { Stop, Low, Medium, High } = StreamQuality

it('of an offer only the four places of this system are taken', () => {
  // Six transceivers with the mids '0' to '5'. The rule changes the direction on these very
  // objects, which is why the expectation reads `offered` again: the first four now send and
  // receive, the other two are inactive.
  const offered = Array.from({ length: 6 }, (_, i) => ({ mid: String(i), direction: 'recvonly' }))
  const found = findTransceivers({ getTransceivers: () => offered } as unknown as RTCPeerConnection)
  expect(offered.map(({ direction }) => direction)).toEqual([...Array(4).fill('sendrecv'), 'inactive', 'inactive'])
  expect(found?.[StreamType.Sharing].video).toBe(offered[3])
  // Five are left here, so the number alone would do, yet the place with the mid '0' is missing
  // and the result is null.
  expect(findTransceivers({ getTransceivers: () => offered.slice(1) } as unknown as RTCPeerConnection)).toBeNull()
})

it('somebody is where the first fact that counts puts them', () => {
  const nothing: ParticipantFacts = {
    response: null,
    hasEnded: false,
    isHeldHere: false,
    isHeldThere: false,
    isConnected: false,
    isAcceptedHere: false,
    isAway: false,
  }
  // Each line adds a fact to all those before it.
  const steps: [Partial<ParticipantFacts>, Status][] = [
    [{}, Status.LocalAccepting],
    [{ isAcceptedHere: true }, Status.RemoteAccepting],
    [{ response: CallResponse.Accepted }, Status.Negotiating],
    [{ isAway: true }, Status.Reconnecting],
    [{ isConnected: true }, Status.Speaking],
    [{ isHeldThere: true }, Status.RemoteHolding],
    [{ isHeldHere: true }, Status.LocalHolding],
    [{ response: CallResponse.Declined }, Status.Finished],
    [{ response: CallResponse.NotReached }, Status.Finished],
    [{ response: CallResponse.Accepted, hasEnded: true }, Status.Finished],
  ]
  // The facts pile up, so every step checks precedence as well as the new fact. When `isHeldHere`
  // is added, `isHeldThere`, `isConnected` and `isAway` are all still true, and LocalHolding wins
  // over them. The last step sets the response back to Accepted, which leaves `hasEnded` alone to
  // explain Finished.
  let facts = nothing
  for (const [fact, status] of steps) {
    facts = { ...facts, ...fact }
    // The fact stands on both sides only so that a failure shows which step it was.
    expect([fact, getParticipantStatus(facts)]).toEqual([fact, status])
  }
})

// A hold counts for the whole call only if it is everybody's: one person who speaks beside one who
// holds makes it Active. Nobody at all means Finished, the status on which `CallStore` closes
// itself. A call that still rings at the other end is Active too; `CallStore` tells that state
// apart by `cIsCalling`.
it.each([
  [[], CallStatus.Finished],
  [[Status.LocalHolding, Status.LocalHolding], CallStatus.LocalHolding],
  [[Status.RemoteHolding, Status.RemoteHolding], CallStatus.RemoteHolding],
  [[Status.RemoteHolding, Status.Speaking], CallStatus.Active],
  [[Status.RemoteHolding, Status.Reconnecting], CallStatus.Reconnecting],
  [[Status.RemoteAccepting], CallStatus.Active],
])('a call whose people are %j is %s', (people, status) => {
  expect(getCallStatus(people)).toBe(status)
})

describe('a picture', () => {
  const HD = { width: 1280, height: 720 }
  const tile = (width: number | null, height: number | null, quality = Medium, cover = false) => ({
    ...{ width, height, quality, cover },
  })
  // The last number divides both sides of the captured picture. 1280 in a tile of 640 gives 2. A
  // larger tile asked for in Medium gets 1.5, so 853 by 480, and in High the full 1. A covering
  // square of 400 must be filled in height as well, so 720 / 400 = 1.8 counts and not 1280 / 400 =
  // 3.2. A height of 180 is divided by no more than 1.25, which leaves 144. Without a track size
  // or a tile size the quality alone decides: 3 for Low, 1.5 for Medium. A Low from the computer
  // outweighs a High from the viewer.
  it.each([
    ['goes out as large as its tile', HD, tile(640, 360), High, 2],
    ['is no larger than asked for', HD, tile(1920, 1080), High, 1.5],
    ['gets better once it runs', HD, tile(1920, 1080, High), High, 1],
    ['fills a square tile', HD, tile(400, 400, High, true), High, 1.8],
    ['stays one in which a face can be told', { width: 320, height: 180 }, tile(null, null, Low), High, 1.25],
    ['that is small already goes out whole', { width: 160, height: 120 }, tile(40, 30, Low), Low, 1],
    ['of unknown size follows what is asked', null, tile(100, 100, Low), High, 3],
    ['in a tile without size follows what is asked', HD, tile(0, 0), High, 1.5],
    ['is kept small where the computer falls behind', HD, tile(1920, 1080, High), Low, 3],
  ] as const)('%s', (_, track, wanted, cpu, scaleResolutionDownBy) => {
    expect(getVideoLimit(track, wanted, cpu)).toEqual({ active: true, scaleResolutionDownBy })
  })

  // Stop on either side is enough. Only `active` is compared, since the scale has no meaning for a
  // picture that isn't sent.
  it('is not sent to who doesn’t want it, nor by who can’t', () => {
    for (const [quality, cpu] of [
      [Stop, High],
      [High, Stop],
    ])
      expect(getVideoLimit(HD, tile(640, 360, quality), cpu).active).toBe(false)
  })

  it('is called what it looks like', () => {
    // The scales are 3.2, 2 and 1. A scale of 2 is still called Medium, although Medium itself is
    // sent with 1.5 where the tile is large.
    expect([400, 640, 1280].map(width => getQualityFromScaleResolutionDown(1280 / width))).toEqual([Low, Medium, High])
  })
})

describe('after an overload', () => {
  const at = (level: StreamQuality, limit = High) => ({ level, limit })
  // Lowers the levels once, then raises them `looks` times, each time from the state before. The
  // results are spread over the old state, because `hasMain` and `hasSharing` have to survive for
  // the next look.
  const follow = (start: CpuDirection, looks: number) => {
    let state = { ...start, ...lowerLevels(start) }
    return Array.from({ length: looks }, () => {
      state = { ...state, ...raiseLevels(state) }
      return `${state.main.level} ${state.sharing.level}`
    })
  }
  // The overload takes the camera to Stop and its limit from High to Medium. Each look then adds
  // one level: Low, Medium, and Medium again, because the limit holds. The sharing level stays
  // High, as nothing is shared.
  it('the camera comes back step by step, one worse than before', () => {
    const start = { main: at(High), sharing: at(High), hasMain: true, hasSharing: false }
    expect(lowerLevels(start).main).toEqual(at(Stop, Medium))
    expect(follow(start, 3)).toEqual(['Low High', 'Medium High', 'Medium High'])
  })
  // With both pictures there, the first look leaves the camera at Stop while the screen is at
  // High. The camera therefore reaches Medium one look later than it does alone.
  it('a shared screen comes first', () => {
    const start = { main: at(High), sharing: at(High), hasMain: true, hasSharing: true }
    expect(follow(start, 3)).toEqual(['Stop High', 'Low High', 'Medium High'])
  })
  // The camera was already at Stop, so the screen was the only load left to take away. It isn't
  // tried again by itself, however many looks follow here.
  it('a shared screen that was alone stays away', () => {
    const start = { main: at(Stop), sharing: at(High), hasMain: true, hasSharing: true }
    expect(follow(start, 2)).toEqual(['Stop Stop', 'Stop Stop'])
  })
})

describe('the computer falls behind', () => {
  const sent = (framesEncoded: number, totalEncodeTime: number, more = {}) => ({
    'outbound-rtp': { a: { kind: 'video', ssrc: 1, mid: '1', framesEncoded, totalEncodeTime, ...more } },
  })
  const received = (framesReceived: number, framesDropped: number) => ({
    'inbound-rtp': { a: { kind: 'video', ssrc: 1, mid: '1', framesReceived, framesDropped } },
  })
  // Readings lie three seconds apart. From 1 to 3.8 seconds of encoding is 2.8 of 3, about 93
  // percent, which is too much; from 1 to 3 is 67 percent, which is not. Another frame width makes
  // the two readings incomparable. Of 60 pictures received 39 were dropped, or 65 percent, against
  // 19 of 90, or 21 percent. The browser's own reason 'cpu' needs no earlier reading.
  it.each([
    ['a first look tells nothing', [sent(10, 9)], false],
    ['when each picture takes nearly the whole time', [sent(10, 1), sent(40, 3.8)], true],
    ['not while there is time left', [sent(10, 1), sent(40, 3)], false],
    ['not by a picture of another size', [sent(10, 1), sent(40, 3.8, { frameWidth: 640 })], false],
    ['when the browser says so', [sent(10, 1, { qualityLimitationReason: 'cpu' })], true],
    ['when it drops what comes', [received(10, 1), received(70, 40)], true],
    ['not by a few lost pictures', [received(10, 1), received(100, 20)], false],
  ])('%s', (_, readings, expected) => {
    const samples: VideoSamples = new Map()
    const found = readings.map((stats, second) => {
      // Every record gets its time here, `second` being the index of the reading: 0 for the first
      // and 3000 milliseconds for the second.
      for (const record of Object.values(stats).flatMap(Object.values))
        Object.assign(record as object, { timestamp: second * 3000 })
      return isOverloaded(stats as unknown as CallStats, 'pc', samples)
    })
    expect(found.at(-1)).toBe(expected)
    // An overload empties the samples, so the next judgement needs a new first reading. Otherwise
    // the one record stays remembered for comparison.
    expect(samples.size).toBe(expected ? 0 : 1)
  })
})

it('the figures of a picture follow from two readings, and end with it', () => {
  const read = (timestamp: number, bytesSent: number, bandwidth: number) =>
    ({
      'outbound-rtp': {
        a: { id: 'a', timestamp, bytesSent, mid: '1', frameWidth: 640, qualityLimitationDurations: { bandwidth } },
        b: { id: 'b', timestamp, bytesSent: bytesSent / 2, mid: '0' },
      },
    }) as unknown as CallStats
  // Two seconds and 4096 bytes make 2048 bytes a second, shown as 2 KB; the record with mid '0'
  // sends half of that. The bandwidth duration grows from 1 to 2 between the readings, and this
  // growth is what is reported as the problem.
  const [first, second] = [read(0, 0, 1), read(2000, 4096, 2)]
  // A single reading gives no speed, so nothing at all is returned.
  expect(getTraffic(second, null)).toEqual({})
  expect(getTraffic(second, first)).toMatchObject({
    MVO: { speed: { value: 2, key: 'KB' }, problem: 'bandwidth', width: 640 },
    MAO: { speed: { value: 1, key: 'KB' }, problem: null },
  })
  // With the outgoing main video taken out of the newer reading its entry disappears, although the
  // older reading still has it. The audio entry remains.
  expect(Object.keys(getTraffic(withoutVideo(second, true, StreamType.Main), first))).toEqual(['MAO'])
})

it('feedback that Firefox offers for formats it doesn’t describe is left out', () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const offer =
    'v=0\na=rtcp-fb:96 x\nm=video\na=rtpmap:96 VP8/90000\na=rtcp-fb:96 nack\na=rtcp-fb:97 nack\na=rtcp-fb:* y\n'
  // A feedback line stays only if its format has an `rtpmap` in the same media section. The first
  // one for 96 stands before any `m=` line and goes, 97 is never described, and the wildcard goes
  // too. Lines end in a carriage return and a line feed afterwards, although the input had only
  // line feeds.
  expect(fixFFsdp(offer)).toBe('v=0\r\nm=video\r\na=rtpmap:96 VP8/90000\r\na=rtcp-fb:96 nack\r\n')
})

it('what another device says in a call is heard only in the form that it has to have', () => {
  const sizes = { width: 640, height: null, visible: true, quality: 'High', cover: false }
  const video = { exist: true, active: true, size: null }
  const good = [
    { type: 'Hold' },
    { type: 'StreamsSizes', payload: { type: 'Main', sizes } },
    { type: 'Streams', payload: [{ type: 'Sharing', audio: false, video }] },
    { type: 'ProposeParticipants', payload: ['1234567890123456'] },
  ]
  // Accepted messages come back with the same content. Null is allowed for a height that isn't
  // known and for a video without a size.
  for (const message of good) expect(readChannelMessage(JSON.stringify(message))).toEqual(message)
  // Each entry breaks one rule. 'constructor' and 'toString' are names that every plain object
  // inherits, so a careless lookup by type would find something. 1e300 is a valid JSON number but
  // no sensible height, and the 101 identifiers are each well formed but too many together.
  const bad = [
    null,
    [],
    { type: 'constructor' },
    { type: 'StreamsSizes' },
    { type: 'StreamsSizes', payload: { type: 'toString', sizes } },
    { type: 'StreamsSizes', payload: { type: 'Main', sizes: { ...sizes, width: -1 } } },
    { type: 'StreamsSizes', payload: { type: 'Main', sizes: { ...sizes, height: 1e300 } } },
    { type: 'StreamsSizes', payload: { type: 'Main', sizes: { ...sizes, quality: 'Best' } } },
    { type: 'Streams', payload: [{ type: 'Main', audio: 1, video }] },
    { type: 'Streams', payload: [{ type: 'Main', audio: true, video: { ...video, size: {} } }] },
    { type: 'ProposeParticipants', payload: Array(101).fill('1234567890123456') },
    { type: 'ProposeParticipants', payload: ['anna'] },
  ]
  expect(bad.map(message => readChannelMessage(JSON.stringify(message)))).toEqual(bad.map(() => null))
  // Text that can't be parsed gives null as well, rather than an exception.
  expect(readChannelMessage('{')).toBeNull()
})
