/*
 * Tests the call rules without a network: a bench plays messages from devices, moves a clock by
 * hand and turns the answers into short texts that can be compared as lists. Since those lists are
 * compared in order, the tests also fix who is told first. Each test builds its own bench, so no
 * call, ring allowance or noted answer passes from one to another. Limits in time are checked on
 * both sides: at exactly the limit nothing happens, one millisecond later it does.
 */
import { MERGE_ANSWER_MS } from 'src/core/records/call-enums'
import { describe, expect, it } from 'vitest'
import { ANSWERS_MS, type CallType, RECONNECTION_MS, RINGING_MS, createCalls } from './calls'
import type { Device } from './outgoing'

/**
 * The ids of the two calls that most tests use. `play` takes H when no other call is named.
 */
const [H, T] = ['h', 't']
/**
 * The first device of a user is named after them, such as 'A1'. A second one has to be asked for,
 * as in `on('B', 'B2')`.
 */
const on = (userId: string, deviceId = `${userId}1`): Device => ({ userId, deviceId })
const [A, B, C, D] = ['A', 'B', 'C', 'D'].map(userId => on(userId))

/** Plays messages and gives what others are told as "receiver type fields", one text each. */
function createBench(unreachable: string[] = []) {
  // Ids count up from 'id0'. The first call's owner takes that one, so the first person rung has
  // 'id1', which some expectations name.
  const world = { time: 0, ids: 0 }
  const calls = createCalls({
    // The list is read anew at each question, so a test may change the array that it passed in and
    // so send somebody away or bring them back.
    reaches: (_from, userId) => !unreachable.includes(userId),
    isOnline: userId => !unreachable.includes(userId),
    newId: () => `id${world.ids++}`,
    now: () => world.time,
  })
  // A refusal stays null, while an accepted message that nobody needs to hear of becomes an empty
  // list. The tests rely on that difference.
  const describeAll = (messages: ReturnType<typeof calls.apply>) =>
    messages &&
    messages.map(({ userId, deviceId, exceptDeviceId, type, payload }) => {
      // A message for one device shows its id, 'B1'. One for all devices shows 'B*', and 'B*-B1'
      // means all but B1.
      const to = deviceId ?? `${userId}*${exceptDeviceId ? `-${exceptDeviceId}` : ''}`
      // The remaining fields are printed in the order in which the payload was built, without
      // their names. Reordering them in the rules changes the expected texts.
      const { callId, ...fields } = payload as { callId: string }
      const told = Object.values(fields).map(value => (typeof value === 'string' ? value : JSON.stringify(value)))
      return [to, type, callId, ...told].join(' ')
    })
  const play = (from: Device, type: string, callId = H, payload: object = {}) =>
    describeAll(calls.apply(from, type as CallType, { channel: from.userId, callId, ...payload } as never))
  /** Everybody after the owner has accepted. */
  const converse = (callId: string, owner: Device, ...others: Device[]) => {
    play(owner, 'cl:ro', callId, { participants: others.map(({ userId }) => userId) })
    for (const other of others) play(other, 'cl:ao', callId)
  }
  // Time moves first and expiry runs after it, so the answer is what falls due at the new time.
  const later = (ms: number) => {
    world.time += ms
    return describeAll(calls.expire())
  }
  return { calls, play, converse, later }
}

describe('answers', () => {
  it('a request names those who ring, and tells the caller who was not reached', () => {
    const { calls, play } = createBench(['C'])
    // B is named twice and A names himself: the one is rung once, the other not at all. C can't be
    // reached, so he isn't among the listed participants either.
    expect(play(A, 'cl:ro', H, { participants: ['B', 'C', 'B', 'A'] })).toEqual([
      'B* cl:ri h A id1 [{"quorlId":"A","status":"Speaking"},{"quorlId":"B","status":"Requesting"}]',
      'A1 cl:nri h C',
    ])
    // The id is taken by the running call, so this is refused. The next call reaches nobody and is
    // not kept, which leaves the size at 1.
    expect(play(B, 'cl:ro', H, { participants: ['A'] })).toBeNull()
    expect(play(A, 'cl:ro', T, { participants: ['C'] })).toEqual(['A1 cl:nri t C'])
    expect(calls.size).toBe(1)
  })

  it('declining ends a call of two; with "not available" its caller is told so, and the other devices have missed it', () => {
    for (const [notAvailable, told] of [
      [false, ['B*-B1 cl:dewi h', 'A1 cl:di h B']],
      [true, ['B*-B1 cl:ei h', 'A1 cl:ei h true']],
    ] as const) {
      const { calls, play } = createBench()
      play(A, 'cl:ro', H, { participants: ['B'] })
      expect(play(B, 'cl:do', H, { notAvailable })).toEqual(told)
      expect(calls.size).toBe(0)
    }
  })

  it('accepting straight into hold is told as both, once', () => {
    const { play } = createBench()
    play(A, 'cl:ro', H, { participants: ['B', 'C'] })
    // Whoever still rings may send this, but it changes nothing and nobody is told. The hold takes
    // effect with the acceptance that follows.
    expect(play(B, 'cl:ho')).toEqual([])
    expect(play(B, 'cl:ao', H, { hold: true })).toEqual([
      'A1 cl:ai h B',
      'C* cl:ai h B',
      'A1 cl:hi h B',
      'C* cl:hi h B',
      'B*-B1 cl:aei h',
    ])
    expect(play(B, 'cl:rso')).toEqual(['A1 cl:rsi h B', 'C* cl:rsi h B'])
  })
})

it('nobody floods others with calls', () => {
  const { calls, play } = createBench()
  // Each call goes to somebody else, so the limit for ringing the same person plays no part. What
  // stops A after 20 is the number of calls on his device.
  const answers = Array.from({ length: 30 }, (_, i) => play(A, 'cl:ro', `call${i}`, { participants: [`B${i}`] }))
  expect(answers.filter(Boolean)).toHaveLength(20)
  expect(play(C, 'cl:ro', H, { participants: ['B'] })).toHaveLength(1)
  play(A, 'cl:eo', 'call0')
  expect(play(A, 'cl:ro', 'later', { participants: ['B'] })).toHaveLength(1)
  // A is back at 20 after ending one and making another, and C's own call is the 21st.
  expect(calls.size).toBe(21)
})

it('the newer call of somebody takes the place of the one that rings, on all devices', () => {
  const { calls, play, converse } = createBench()
  converse(H, A, C)
  play(A, 'cl:ipo', H, { newParticipant: 'B' })
  // C leads the call now, but it was A who had B rung, and that is enough for A's next call to
  // replace it. D's call to B keeps ringing.
  play(A, 'cl:soo', H, { newOwner: 'C' })
  play(D, 'cl:ro', 'other', { participants: ['B'] })
  expect(play(A, 'cl:ro', T, { participants: ['B'] })?.map(told => told.slice(0, 12))).toEqual([
    'B* cl:dewi h',
    'A1 cl:nri h ',
    'C1 cl:nri h ',
    'B* cl:ri t A',
  ])
  expect(calls.listFor(B).map(({ callId }) => callId)).toEqual(['other', T])
  expect(play(B, 'cl:ao')).toBeNull()
  play(B, 'cl:ao', T)
  // Who has taken a call is not rung out of it.
  expect(play(A, 'cl:ro', 'third', { participants: ['B'] })).toHaveLength(1)
})

it('a call takes the place of one that rings and is led by its maker now', () => {
  const { calls, play, converse } = createBench()
  converse(H, A, C)
  play(A, 'cl:ipo', H, { newParticipant: 'B' })
  // When A leaves, C becomes the owner while B still rings on A's behalf. C's own call to B then
  // replaces it because C leads the old one.
  play(A, 'cl:eo')
  play(C, 'cl:ro', T, { participants: ['B'] })
  expect(calls.listFor(B).map(({ callId }) => callId)).toEqual([T])
})

it('whoever waits for somebody who is called elsewhere hears of that before it rings', () => {
  const { play, converse } = createBench()
  converse(H, A, C)
  play(A, 'cl:ipo', H, { newParticipant: 'B' })
  play(A, 'cl:eo')
  // C stays in the old call, as he has accepted it; only B's ringing there is replaced. All
  // replacements are told before the first new ring.
  const told = play(A, 'cl:ro', T, { participants: ['C', 'B'] })
  expect(told?.map(text => text.slice(0, 10))).toEqual(['B* cl:dewi', 'C1 cl:nri ', 'C* cl:ri t', 'B* cl:ri t'])
})

it('somebody who redials quickly always gets through, a program does not', () => {
  const { play, later } = createBench()
  const redial = (times: number, pause: number) => {
    const calls = Array.from({ length: times }, (_, i) => {
      const told = play(A, 'cl:ro', `${pause} ${i}`, { participants: ['B'] })
      play(A, 'cl:eo', `${pause} ${i}`)
      later(pause)
      return told
    })
    return calls.filter(told => told?.some(text => text.includes('cl:ri'))).length
  }
  // The twelfth try comes after 33 seconds. Ten rings are free at once and one more comes each 5
  // seconds, so all twelve get through.
  expect(redial(12, 3000)).toBe(12)
  later(60_000)
  // 900 tries at 10 ms take 9 seconds: ten rings at once and one more after 5 seconds make 11. The
  // refused tries in between don't put that one off.
  expect(redial(900, 10)).toBe(11)
  // The allowance belongs to a pair of caller and callee, so C still rings while B doesn't.
  expect(play(A, 'cl:ro', H, { participants: ['B', 'C'] })).toEqual([
    expect.stringMatching(/^C. cl:ri/),
    'A1 cl:nri h B',
  ])
})

it('only the right people on the right device may act', () => {
  const { play, converse } = createBench()
  converse(H, A, B)
  play(A, 'cl:ipo', H, { newParticipant: 'C' })
  // C has only been invited and still rings. Each row breaks one rule: a stranger, the wrong
  // device, not being in the call yet or any more ringing, not being the owner, or an unsuitable
  // person named in the payload.
  const refused: [Device, string, object?][] = [
    [D, 'cl:eo'],
    [on('A', 'A2'), 'cl:eo'],
    [on('B', 'B2'), 'cl:deo', { participantId: 'A' }],
    [C, 'cl:deo', { participantId: 'A' }],
    [C, 'cl:eo'],
    [B, 'cl:ao'],
    [B, 'cl:do'],
    [B, 'cl:ipo', { newParticipant: 'D' }],
    [B, 'cl:rpo', { participantId: 'A' }],
    [B, 'cl:rrto', { participantId: 'A' }],
    [B, 'cl:rrso', { participantId: 'A' }],
    [B, 'cl:soo', { newOwner: 'B' }],
    [A, 'cl:soo', { newOwner: 'C' }],
    [A, 'cl:deo', { participantId: 'D' }],
    [A, 'cl:ipo', { newParticipant: 'B' }],
    [B, 'cl:cmo', { targetCallId: T }],
  ]
  // A refusal changes nothing, so all rows can share one call. Sender and type are in the compared
  // list to show which row has failed.
  for (const [from, type, payload] of refused) expect([from, type, play(from, type, H, payload)]).toContain(null)
  expect(play(A, 'cl:eo', 'unknown')).toBeNull()
})

it('a conference: invite, mute, stop sharing, remove, hand over, leave', () => {
  const { calls, play, converse } = createBench(['E'])
  converse(H, A, B)
  expect(play(A, 'cl:ipo', H, { newParticipant: 'E' })).toEqual(['A1 cl:nri h E'])
  expect(play(A, 'cl:ipo', H, { newParticipant: 'C' })?.map(told => told.slice(0, 10))).toEqual([
    'B1 cl:ipi ',
    'C* cl:ri h',
  ])
  // C is a member but has not accepted, so the message is allowed and reaches nobody. For a
  // stranger it would be null.
  expect(play(A, 'cl:deo', H, { participantId: 'C', description: {} })).toEqual([])
  play(C, 'cl:ao')
  play(A, 'cl:ipo', H, { newParticipant: 'D' })
  expect(play(A, 'cl:rrto', H, { participantId: 'B' })).toEqual(['B1 cl:rrti h'])
  expect(play(A, 'cl:rrso', H, { participantId: 'C' })).toEqual(['C1 cl:rrsi h'])
  // D still rings and is told on all devices, so that they stop. A, who has removed him, is not
  // told.
  expect(play(A, 'cl:rpo', H, { participantId: 'D' })).toEqual(['B1 cl:rpi h D', 'C1 cl:rpi h D', 'D* cl:rpi h D'])
  expect(play(A, 'cl:soo', H, { newOwner: 'C' })).toEqual(['A1 cl:soi h C', 'B1 cl:soi h C', 'C1 cl:soi h C'])
  // The lead goes to the first who is in the call, here A, and that is told before the departure.
  expect(play(C, 'cl:eo')).toEqual(['A1 cl:soi h A', 'B1 cl:soi h A', 'A1 cl:rpi h C', 'B1 cl:rpi h C'])
  expect(play(A, 'cl:eo')).toEqual(['B1 cl:ei h'])
  expect(calls.size).toBe(0)
})

describe('a merge', () => {
  /** A owns T with D, and holds H with B and C; E rings in H. */
  const prepare = () => {
    // B owns H, so A asks as an ordinary member there, while he is the owner of T as the rules
    // demand. E is not asked because he only rings.
    const bench = createBench()
    bench.converse(H, B, A, C)
    bench.play(B, 'cl:ipo', H, { newParticipant: 'E' })
    bench.play(A, 'cl:ho')
    bench.converse(T, A, D)
    expect(bench.play(A, 'cl:rmo', H, { targetCallId: T })).toEqual(['B1 cl:rmi h A t ["D"]', 'C1 cl:rmi h A t ["D"]'])
    return bench
  }

  it('moves everybody into the other call by the first consent', () => {
    const { calls, play } = prepare()
    // Who has asked can't agree to it himself.
    expect(play(A, 'cl:cmo', H, { targetCallId: T })).toBeNull()
    const told = play(C, 'cl:cmo', H, { targetCallId: T }) ?? []
    // E had not accepted, so the ringing just ends for him. A and D, who were in T before, hear of
    // each newcomer.
    expect(told.filter(text => !text.includes('cl:mi h {'))).toEqual([
      'A1 cl:mi h',
      'E* cl:ei h',
      'A1 cl:pmi t {"quorlId":"B","status":"Speaking"}',
      'D1 cl:pmi t {"quorlId":"B","status":"Speaking"}',
      'A1 cl:pmi t {"quorlId":"C","status":"Speaking"}',
      'D1 cl:pmi t {"quorlId":"C","status":"Speaking"}',
    ])
    expect(told.filter(text => text.includes('cl:mi h {')).map(text => text.slice(0, 2))).toEqual(['B1', 'C1'])
    expect(calls.listFor(B)).toMatchObject([
      { callId: T, owner: 'A', users: ['A', 'D', 'B', 'C'].map(quorlId => ({ quorlId, status: 'Speaking' })) },
    ])
    // H is gone after the first consent, so a second one finds no call.
    expect(play(B, 'cl:cmo', H, { targetCallId: T })).toBeNull()
  })

  it('is answered to everybody who asks for one at the same time', () => {
    const { play, converse } = prepare()
    converse('u', C, D)
    // A's question is still open, so C's is turned down at once. After B has refused A's, C may
    // ask, and both A and B get the question.
    expect(play(C, 'cl:rmo', H, { targetCallId: 'u' })).toEqual(['C1 cl:dmi h'])
    expect(play(B, 'cl:dmo', H, { targetCallId: T })).toEqual(['A1 cl:dmi h'])
    expect(play(C, 'cl:rmo', H, { targetCallId: 'u' })).toHaveLength(2)
  })

  it('is declined by silence', () => {
    const { play, later } = prepare()
    expect(later(MERGE_ANSWER_MS)).toEqual([])
    expect(later(1)).toEqual(['A1 cl:dmi h'])
    // A consent that comes too late is answered to its sender only, with the id of the other call.
    // A has been told already.
    expect(play(B, 'cl:cmo', H, { targetCallId: T })).toEqual(['B1 cl:dmi h t'])
    expect(later(MERGE_ANSWER_MS + 1)).toEqual([])
  })

  it('is declined by a refusal, and when the other call has ended meanwhile', () => {
    const first = prepare()
    expect(first.play(B, 'cl:dmo', H, { targetCallId: T })).toEqual(['A1 cl:dmi h'])
    expect(first.play(C, 'cl:cmo', H, { targetCallId: T })).toEqual(['C1 cl:dmi h t'])
    const second = prepare()
    second.play(D, 'cl:eo', T)
    // D was the only other one in T, so T ended with him. The question is then declined to A, the
    // consent is refused to C, and H goes on.
    expect(second.play(C, 'cl:cmo', H, { targetCallId: T })).toEqual(['A1 cl:dmi h', 'C1 cl:dmi h t'])
    expect(second.calls.listFor(C)).toHaveLength(1)
  })
})

describe('a lost connection', () => {
  it('keeps the place in the call for a minute, on that device only', () => {
    const { calls, play, converse, later } = createBench()
    converse(H, A, B)
    play(B, 'cl:ho')
    // B is in the call on B1, so losing B2 changes nothing.
    calls.suspend(on('B', 'B2'))
    expect(calls.listFor(A)[0].users[1].status).toBe('Holding')
    calls.suspend(B)
    // The second loss must not overwrite what to go back to, or B would return as 'Reconnecting'
    // and not as 'Holding'.
    calls.suspend(B)
    expect(calls.listFor(A)[0].users[1].status).toBe('Reconnecting')
    expect(later(RECONNECTION_MS)).toEqual([])
    // Who was away, too, may have heard nothing but that B is gone.
    expect(calls.resume(B)).toMatchObject([{ userId: 'A', type: 'cl:hi', payload: { callId: H, participantId: 'B' } }])
    expect(calls.resume(B)).toEqual([])
    expect(calls.listFor(B)[0].users[1].status).toBe('Holding')
    expect(calls.listFor(on('B', 'B2'))).toEqual([])
    // Coming back has cleared the state, so the old moment of the loss no longer counts.
    expect(later(RECONNECTION_MS + 1)).toEqual([])
    calls.suspend(B)
    expect(later(RECONNECTION_MS + 1)).toEqual(['A1 cl:ei h'])
    expect(calls.size).toBe(0)
  })

  it.each(['before', 'after'])('%s a call becomes a part of another one, it keeps the place in it', noticed => {
    const { calls, play, converse } = createBench()
    converse(H, A, B, C)
    play(C, 'cl:ho')
    // Noticed before, the lost state moves along with C into T. Noticed after, it is set on his
    // place in T. Both have to end in the same messages.
    if (noticed === 'before') calls.suspend(C)
    play(A, 'cl:ho')
    converse(T, A, D)
    play(A, 'cl:rmo', H, { targetCallId: T })
    play(B, 'cl:cmo', H, { targetCallId: T })
    if (noticed === 'after') calls.suspend(C)
    expect(calls.resume(C)).toMatchObject([
      { userId: 'C', type: 'cl:mi', payload: { callId: H, newCall: { callId: T, owner: 'A' } } },
      ...['A', 'D', 'B'].map(userId => ({ userId, type: 'cl:hi' })),
    ])
    calls.suspend(C)
    // The merge is told at the first return only, since the list of merged calls is emptied by it.
    expect(calls.resume(C).map(({ type }) => type)).not.toContain('cl:mi')
  })

  it('leaves no device ringing whose call another one has answered', () => {
    const { calls, play, later } = createBench()
    const [first, second] = [on('B', 'B1'), on('B', 'B2')]
    const readMissed = (device: Device) => calls.resume(device).map(({ deviceId, type }) => `${deviceId} ${type}`)
    play(A, 'cl:ro', H, { participants: ['B', 'C'] })
    expect(readMissed(second)).toEqual([])
    play(first, 'cl:do')
    // The device that has declined itself hears nothing of it. After the new invitation H rings
    // again, so the old answer is held back from B2, too.
    expect([readMissed(first), readMissed(second)]).toEqual([[], ['B2 cl:dewi']])
    play(A, 'cl:ipo', H, { newParticipant: 'B' })
    expect(readMissed(second)).toEqual([])
    play(second, 'cl:ao')
    // B2 has answered and is in the call, so neither its own answer nor the earlier refusal by B1
    // is told to it.
    expect([readMissed(first), readMissed(second)]).toEqual([['B1 cl:aei'], []])
    play(second, 'cl:eo')
    later(ANSWERS_MS)
    expect(readMissed(first)).toEqual(['B1 cl:aei'])
    later(1)
    expect(readMissed(first)).toEqual([])
  })

  it('does not keep a call ringing for whoever has gone', () => {
    const away: string[] = []
    const { calls, play, converse, later } = createBench(away)
    converse(H, A, B)
    play(A, 'cl:ipo', H, { newParticipant: 'C' })
    away.push('C')
    expect(later(RECONNECTION_MS)).toEqual([])
    away.pop()
    // C was back when this expiry ran, so his 60 seconds start anew. Without that the check would
    // count from the beginning of the ringing.
    expect(later(RECONNECTION_MS)).toEqual([])
    away.push('C')
    expect(later(RECONNECTION_MS + 1)).toEqual(['C* cl:ei h', 'A1 cl:nri h C', 'B1 cl:nri h C'])
    expect(calls.listFor(A)[0].users).toHaveLength(2)
  })

  it('lets a call ring on a device that comes late, and not for ever', () => {
    const { calls, play, later } = createBench()
    play(A, 'cl:ro', H, { participants: ['B'] })
    // The second device gets the same request id as the first ring had, so both speak of the same
    // ringing.
    expect(calls.listFor(on('B', 'B2'))).toMatchObject([{ callId: H, requestId: 'id1' }])
    expect(later(RINGING_MS)).toEqual([])
    expect(later(1)).toEqual(['B* cl:ei h', 'A1 cl:nri h B'])
    expect(calls.size).toBe(0)
  })
})
