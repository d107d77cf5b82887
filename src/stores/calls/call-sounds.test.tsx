/*
 * Plays calls between test phones and checks what each user hears: which output device is used,
 * which elements are played, and which sounds run at each stage. The phones are started anew
 * before each test, and `exchange` carries the messages between them, so a test acts on one phone,
 * waits, and then looks at the other. `sounds` on a phone holds what is sounding at that moment;
 * an empty object therefore means silence. The settings of a phone have to be changed before the
 * call that they are meant to affect.
 */
import { runInAction } from 'mobx'
import { describe, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import { runOn } from '../settings/test-settings'
import { anna, BEN, ben, callOf, CLARA, exchange, people, startBeforeEach, type TestPhone } from './test-calls'

startBeforeEach()

it('the others are heard on the chosen loudspeaker, and on the default one while it is not there', async () => {
  await exchange.connect(anna, ben)
  const { node } = callOf(ben).oParticipants[0].remoteStreams[StreamType.Main].oAudio!
  // Keeps every device the element was sent to, in order. `sinkId` returns the newest entry, so
  // the code under test sees its own last change and can skip a needless one.
  const outputs = ['']
  Object.defineProperty(node, 'sinkId', { get: () => outputs.at(-1) })
  node.setSinkId = async id => void outputs.push(id)
  runOn('browser')
  const change = (target: object, values: object) => runInAction(() => Object.assign(target, values))
  // The choice of the headset is never withdrawn while the device is away. That is why its return
  // alone brings the sound back to it, without a second choice by the user.
  change(ben.root.soundsStore, { oSpeakers: { headset: {} } })
  change(ben.settings, { oSelectedSpeaker: 'headset' })
  change(ben.root.soundsStore, { oSpeakers: {} })
  change(ben.root.soundsStore, { oSpeakers: { headset: {} } })
  change(ben.settings, { oSelectedSpeaker: 'default' })
  expect(outputs).toEqual(['', 'headset', '', 'headset', ''])
})

it('the others are played, the own voice is not: even without a sound that would cost work', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play')
  await exchange.connect(anna, ben)
  const { localStreams, oParticipants } = callOf(ben)
  // The spy records on which element `play` was called, so the two streams can be told apart: only
  // the remote one may be among them.
  const streams = [localStreams, oParticipants[0].remoteStreams].map(({ Main }) => Main.oAudio!)
  expect(streams.map(({ node }) => play.mock.contexts.includes(node))).toEqual([false, true])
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

  // The setting decides about the ringing alone. The second call is listed as incoming either way.
  it.each([false, true])('another call during a call only if one wants to: %s', async isWanted => {
    Object.assign(ben.settings, { oRingDuringActiveCall: isWanted })
    await exchange.connect(anna, ben)
    await exchange.call(exchange.add(CLARA), BEN)
    expect(heard(ben)).toEqual(isWanted ? { Ring: 'everywhere' } : {})
    expect(ben.root.sessionsCallsStore!.cIncomingCalls).toHaveLength(1)
  })

  // English has music for a held call, Italian here has none. Without music its end can't tell
  // that the talk goes on, so MessageIn is played after the resume instead.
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
      // The sound is turned on again before the resume, so that the silence afterwards comes from
      // the end of the hold and not from the mute.
      callOf(ben).toggleHoldSound()
      callOf(anna).resumeCall(false)
      await exchange.wait()
      expect(heard(ben)).toEqual(after)
    },
  )

  it('that somebody can’t take the call, for a moment', async () => {
    Object.assign(ben.settings, { oRejectCalls: true })
    await exchange.call(anna, BEN)
    // The refused call stays for three seconds with its participant still shown as ringing, since
    // `closeCall` marks people as offline but doesn't end them. Only when its timer destroys the
    // call does HangUp sound.
    expect([heard(anna), anna.people]).toEqual([{ NotAvailable: 'here' }, ['RemoteAccepting']])
    await exchange.wait(3000)
    expect([heard(anna), anna.people]).toEqual([{ NotAvailable: 'here', HangUp: 'here' }, []])

    await exchange.call(anna, BEN)
    Object.assign(ben.settings, { oRejectCalls: false })
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.call(anna, BEN) // at once, by the same button
    // The second attempt comes while the refused call may still be waiting to close. It must ring
    // at the other end and cause no warning.
    expect([people(), tell.mock.calls]).toEqual([['RemoteAccepting', 'LocalAccepting'], []])
  })
})
