/*
 * Runs the forwarding slots and the folder field of the page against real settings and a real
 * `DicomBridgeStore`; only the contact lookups are faked. Before each test a fresh session is
 * built and the page rendered in it. The tests then type into inputs found by id and compare two
 * things: the error shown at a slot and the list that the settings keep.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import { DicomBridgeStore } from 'src/stores/dicom-bridge/dicom-bridge-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { createTestRoot, createTestSession, runOn } from 'src/stores/settings/test-settings'
import type { UserSettingsStore } from 'src/stores/settings/user-settings-store'
import { SessionContext } from '../../contexts'
import { DicomBridgeSettings } from './DicomBridgeSettings'

/**
 * Ids of fifteen digits that get their check digit here, so they pass the check. GONE is well
 * formed too, but the faked lookup denies that it exists.
 */
const [ANNA, BEN, GONE] = ['100000000000001', '100000000000002', '100000000000003'].map(appendCheckDigit)
/**
 * The way the input shows an id: groups of four digits with a space between them.
 */
const grouped = (id: string) => id.match(/.{4}/g)!.join(' ')

/**
 * May answer true, false or null; null means that the lookup could not tell.
 */
const isRemoteContactExist = vi.fn<(id: string) => Promise<boolean | null>>()
/**
 * Only BEN has a name and a city, so a test can see whose details stand beside a slot.
 */
const getShortContact = async (id: string) =>
  id === BEN ? { id, name: 'Adler', firstName: 'Ben', city: 'Kiel' } : { id }
let settings: UserSettingsStore

beforeEach(() => {
  runOn('shell')
  // Set again before each test, because some tests put in another answer and it would otherwise
  // stay.
  isRemoteContactExist.mockImplementation(async id => id !== GONE)
  const { root } = createTestRoot()
  const parts = createTestSession(root)
  // `Object.assign` returns its target, so `session` and `parts` are one object. The cast is
  // needed because the contacts store has just two methods here.
  const session = Object.assign(parts, {
    contactsStore: { isRemoteContactExist, getShortContact },
  }) as unknown as SessionStore
  // Added in a second step, because the store's constructor takes the session itself. It has to be
  // there before rendering: without it the page renders nothing.
  Object.assign(session, { dicomBridgeStore: new DicomBridgeStore(root, session) })
  settings = session.userSettingsStore
  render(
    <SessionContext value={session}>
      <DicomBridgeSettings />
    </SessionContext>,
  )
})
// Unmounts the page, so that the lookups by id below don't find inputs of an earlier test.
afterEach(cleanup)

const slot = (index: number) => document.getElementById(`quorlId${index}`) as HTMLInputElement
const errorOf = (index: number) => document.getElementById(`quorlId${index}-error`)?.textContent
/**
 * The async `act` lets the answer of the faked lookup arrive and the page render before the test
 * goes on.
 */
const type = (index: number, value: string) =>
  act(async () => void fireEvent.change(slot(index), { target: { value } }))
const forwarding = () => document.getElementById('forward_to_quorl_ids') as HTMLInputElement

it('keeps the digits of a pasted id and refuses a seventeenth', async () => {
  await type(0, ` ${grouped(ANNA).replaceAll(' ', ' - ')}\n`)
  await type(0, `${grouped(ANNA)}7`)
  expect(slot(0).value).toBe(grouped(ANNA))
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual([ANNA, '', '', '', ''])
})

// The first id has its last digit raised by one, with 9 going to 0, so it is surely wrong. Slot 0
// holds ANNA throughout and must stay free of errors; a good id in slot 1 then clears the error
// there.
it.each([
  ['has a wrong check digit', `${ANNA.slice(0, -1)}${(Number(ANNA.at(-1)) + 1) % 10}`, 'forms.errors.user_id_invalid'],
  ['belongs to nobody', GONE, 'forms.errors.user_not_found'],
  ['stands in another slot', ANNA, 'forms.errors.forward_to_user_id_already_exists'],
])('an id that %s is not kept', async (_, id, error) => {
  await type(0, ANNA)
  await type(1, id)
  expect([errorOf(0), errorOf(1)]).toEqual([undefined, error])
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual([ANNA, '', '', '', ''])
  await type(1, BEN)
  expect(errorOf(1)).toBeUndefined()
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual([ANNA, BEN, '', '', ''])
})

it('beside a number stands whose it is, as long as it stands there', async () => {
  await type(0, BEN)
  expect(document.body.textContent).toMatch(/Ben.*Kiel/)
  await type(0, ANNA)
  expect(document.body.textContent).not.toContain('Kiel')
})

it('an id that waits for another slot says so until it is kept', async () => {
  await type(0, ANNA)
  await type(1, ANNA)
  await type(2, BEN)
  expect(errorOf(1)).toBe('forms.errors.forward_to_user_id_already_exists')
  // Emptying slot 0 frees ANNA, and the copy waiting in slot 1 is kept without being typed again.
  await type(0, '')
  expect(errorOf(1)).toBeUndefined()
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual(['', ANNA, BEN, '', ''])

  // Now ANNA waits in slot 0, as slot 1 has it. Cutting off a digit ends the waiting, so emptying
  // slot 1 must not bring the old id back into slot 0.
  await type(0, ANNA)
  await type(0, ANNA.slice(1))
  await type(1, '')
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual(['', '', BEN, '', ''])
})

it('an id is kept when nobody can tell whether it exists', async () => {
  // Null must not be treated like false, which would give `user_not_found`.
  isRemoteContactExist.mockResolvedValue(null)
  await type(4, ANNA)
  expect(settings.oDicomBridgeInboxManualForwardUserIds).toEqual(['', '', '', '', ANNA])
})

it('a late answer about an earlier id counts no more', async () => {
  // Collects the resolvers in the order of the lookups: `answers[0]` belongs to ANNA, `answers[1]`
  // to BEN. They are answered the other way round, and the late false for ANNA must not mark BEN.
  const answers: ((exists: boolean) => void)[] = []
  isRemoteContactExist.mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  await type(0, ANNA)
  await type(0, BEN)
  await act(async () => answers[1](true))
  await act(async () => answers[0](false))
  expect(errorOf(0)).toBeUndefined()
  expect(settings.oDicomBridgeInboxManualForwardUserIds[0]).toBe(BEN)
})

it('forwarding needs an id and ends with the last one', async () => {
  expect(forwarding().disabled).toBe(true)
  await type(2, ANNA)
  fireEvent.click(forwarding())
  expect(settings.oDicomBridgeInboxManualForwardEnabled).toBe(true)
  // Taking away the only id has to switch the setting off as well, not just disable the toggle.
  await type(2, '')
  expect(settings.oDicomBridgeInboxManualForwardEnabled).toBe(false)
  expect(forwarding().disabled).toBe(true)
})

it('the bin forgets the folder', async () => {
  await act(async () => settings.setDicomBridgeStoragePath('/exchange'))
  const folder = document.getElementById('inOutboxFolder') as HTMLInputElement
  // The input shows the stored path, so typed text doesn't stay.
  fireEvent.change(folder, { target: { value: '/typed' } })
  expect(folder.value).toBe('/exchange')
  fireEvent.click(folder.parentElement!.querySelector('button')!)
  expect(settings.oDicomBridgeStoragePath).toBeNull()
  expect(folder.value).toBe('')
})
