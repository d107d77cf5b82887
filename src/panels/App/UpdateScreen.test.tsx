/*
 * Renders UpdateScreen over hand-made stores and checks which buttons it offers in each situation,
 * then that cancelling postpones the update. Translations and the list of losses are mocked, so
 * texts and button names are the last parts of their keys. The stores hold just the fields the
 * screen reads.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { RootContext } from 'src/components/contexts'
import type { useTranslation } from 'src/components/UI/use-translation'
import type { RootStore } from 'src/stores/root-store'
import { AppUpdateType } from 'src/stores/updates-store'
import { afterEach, expect, it, vi } from 'vitest'
import { UpdateScreen } from './UpdateScreen'

// 'content.descriptions.mandatory_update' becomes 'mandatory_update'. The function also carries
// itself as `text`, since the real one is used both ways.
vi.mock(import('src/components/UI/use-translation'), () => {
  const t = (key: string) => key.split('.').at(-1)
  return { useTranslation: (() => Object.assign(t, { text: t })) as unknown as typeof useTranslation }
})
vi.mock(import('src/components/settings/SettingsMenu/UpdateLosses'), () => ({ UpdateLosses: () => 'losses' }) as never)
afterEach(cleanup)

const { Mandatory, Optional } = AppUpdateType

// A row gives the name, the type of update, the state and the buttons expected, in their order on
// the page. `sessions` and `registers` are taken out to build their own stores; what remains
// overrides the fields of updatesStore.
it.each<[string, AppUpdateType, Record<string, any>, string[]]>([
  ['that has to be is put off by whoever has something to finish', Mandatory, { sessions: 1 }, ['cancel', 'ok']],
  ['that has to be is put off by whoever fills in a registration', Mandatory, { registers: true }, ['cancel', 'ok']],
  ['that has to be leaves nobody else a choice', Mandatory, {}, ['ok']],
  ['on its way can’t be stopped', Optional, { oUpdateAccepted: true }, []],
  ['that can’t be loaded has a way back', Optional, { oUpdateAccepted: true, oError: true }, ['cancel', 'ok']],
])('an update %s', async (_, type, { sessions = 0, registers = false, ...state }, buttons) => {
  const postponeUpdate = vi.fn<() => void>()
  const updatesStore = { oUpdate: { type, version: '2.0.0' }, oUpdateAccepted: false, oError: false, postponeUpdate }
  // A count of 1 makes a Map with one empty session: the screen looks at the size alone.
  const sessionsStore = { oSessions: new Map(Array.from({ length: sessions }, (_, i) => [i, {}])) }
  const oAuthStore = { registerStore: { oPart: { isChanged: registers } } }
  const root = { updatesStore: { ...updatesStore, ...state }, sessionsStore, oAuthStore }
  render(
    <RootContext value={root as unknown as RootStore}>
      <UpdateScreen />
    </RootContext>,
  )
  // UpdateDownload comes by a dynamic import, so the text has to be awaited before the buttons are
  // counted.
  await screen.findByText(state.oUpdateAccepted ? 'downloading_update' : 'mandatory_update')
  const names = screen.queryAllByRole('button').map(button => button.getAttribute('aria-label') ?? button.textContent)
  expect(names).toEqual(buttons)
  const cancel = screen.queryByRole('button', { name: 'cancel' })
  if (cancel) fireEvent.click(cancel)
  // With a cancel button it was clicked once, and Number(true) expects 1 call; without one,
  // Number(false) expects none.
  expect(postponeUpdate).toHaveBeenCalledTimes(Number(names.includes('cancel')))
})
