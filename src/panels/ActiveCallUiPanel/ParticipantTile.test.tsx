import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { SessionContext } from 'src/components/contexts'
import { StreamType } from 'src/core/call-enums'
import { ANNA, BEN, createExchange } from 'src/stores/calls/test-calls'
import { ParticipantTile } from './ParticipantTile'

afterEach(cleanup)

it('somebody rings under a name and with a portrait, also before theirs are known', async () => {
  const exchange = createExchange()
  onTestFinished(exchange.end)
  const anna = exchange.add(ANNA)
  exchange.add(BEN)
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
