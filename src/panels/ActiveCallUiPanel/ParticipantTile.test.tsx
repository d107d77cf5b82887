/*
 * Checks two moments in which a tile could mislead: somebody rings before their contact is known,
 * and a microphone is asked for but not yet given. Both tests run calls between two users of a
 * test exchange and stop an answer at the decisive point, one for good and the other until the
 * test lets it go.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { RootContext, SessionContext } from 'src/components/contexts'
import { StreamType } from 'src/core/records/call-enums'
import { ANNA, BEN, createExchange } from 'src/stores/calls/test-calls'
import { OwnTile } from './OwnTile'
import { ParticipantTile } from './ParticipantTile'

// Takes the rendered tiles away, so that the queries of the next test don't find them.
afterEach(cleanup)

it('somebody rings under a name and with a portrait, also before theirs are known', async () => {
  const exchange = createExchange()
  onTestFinished(exchange.end)
  const anna = exchange.add(ANNA)
  exchange.add(BEN)
  // This promise never settles, so the contact stays unknown for the whole test, however long the
  // call rings.
  vi.spyOn(anna.session.contactsStore, 'getShortContact').mockReturnValue(new Promise(() => undefined))
  await exchange.call(anna, BEN)
  const [participant] = anna.manager.cCallsList[0].oParticipants
  const callStream = participant.remoteStreams[StreamType.Main]
  render(
    <SessionContext value={anna.session}>
      <ParticipantTile
        participant={participant}
        callStream={callStream}
        avatarSize={80}
        mini={false}
        selected={false}
      />
    </SessionContext>,
  )
  const tile = screen.getByRole('figure', { name: /^content.descriptions.incognito-\w+$/ })
  expect(tile.querySelector('svg, img')).not.toBeNull()
  expect(tile.textContent).toContain('content.descriptions.ringing')
})

it('a microphone that the browser still asks about does not look as if it were on', async () => {
  const exchange = createExchange()
  onTestFinished(exchange.end)
  const anna = exchange.add(ANNA)
  const ben = exchange.add(BEN)
  // Kept before the mock is changed below, as the new implementation still needs the old one to
  // open the stream.
  const open = exchange.getUserMedia.getMockImplementation()!
  // Does nothing until a request for the microphone has put its own resolve function here.
  let allow = () => {}
  // Each request waits for its promise first, which holds the call in the state where the browser
  // is still asking.
  exchange.getUserMedia.mockImplementation(async wanted => {
    await new Promise<void>(resolve => (allow = resolve))
    return open(wanted)
  })
  await exchange.connect(ben, anna)
  const [call] = anna.manager.cCallsList
  render(
    <RootContext value={anna.root}>
      <SessionContext value={anna.session}>
        <OwnTile callStream={call.localStreams[StreamType.Main]} avatarSize={80} mini={false} selected={false} />
      </SessionContext>
    </RootContext>,
  )
  // The query gives null where nothing is found and doesn't throw, so the absence of the icon can
  // be checked as well.
  const isOff = () => screen.queryByRole('img', { name: 'content.labels.microphone_is_off' }) !== null
  // Compared as a pair, so the icon is checked while the request is still open: processing and off
  // at the same time.
  expect([call.processingAudio, isOff()]).toEqual([true, true])
  allow()
  // Inside act, so React has rendered what the granted microphone changes before the tile is
  // looked at again.
  await act(() => exchange.wait())
  expect([Boolean(call.localStreams[StreamType.Main].oAudio), isOff()]).toEqual([true, false])
})
