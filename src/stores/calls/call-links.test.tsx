/*
 * Connects two phones, anna and ben, disturbs the link between them and expects it to stand again.
 * Each case first lets them connect, then breaks the link by setting its connection state, by
 * changing presence, or by holding and resuming. After a wait on the shared exchange, `people()`
 * has to give the talking state for both sides once more. The last case also looks at the tracks
 * on the link, since a link can stand and still carry nothing.
 */
import { describe, expect, it } from 'vitest'
import { StreamType } from 'src/core/records/call-enums'
import { anna, ben, callOf, exchange, linkOf, people, SOON, startBeforeEach, TALKING } from './test-calls'

startBeforeEach()

describe('a link', () => {
  it.each([
    ['the side that offers', () => anna],
    ['the side that answers', () => ben],
  ])('is replaced at once when %s alone has noticed that it is broken', async (_, notice) => {
    await exchange.connect(anna, ben)
    expect(people()).toEqual(TALKING)
    // Taken before the break, to prove later that a new link has come and the old one has not just
    // recovered.
    const before = [anna, ben].map(phone => linkOf(phone).id)
    linkOf(notice()).setState('disconnected')
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
    // The side that noticed nothing has to replace its link as well, so neither phone may still
    // have one of the old ids.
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
    // Ben's offer arrives in this time, while Anna is still reconnecting. She has to keep it until
    // she opens a peer connection of her own.
    await exchange.wait(100)
    callOf(anna).oParticipants[0].setIsOnline(true)
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('stands after a call was held and taken up again faster than the answers come', async () => {
    await exchange.connect(anna, ben)
    // Nothing is awaited between the rounds, so the messages of one are still under way when the
    // next begins.
    for (const phone of [anna, ben, anna]) {
      callOf(phone).holdCall()
      callOf(phone).resumeCall(false)
    }
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  // Each delay lets the second hold fall on another moment of the offer and answer.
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
    // Four transceivers, of which two send a live track; a sender without a track reads as
    // undefined.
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
    // Live tracks on Anna's senders do not show that anything arrives, so Ben's side is asked too.
    expect(callOf(ben).oParticipants[0].remoteStreams[StreamType.Main].oVideo?.active).toBe(true)
  })
})
