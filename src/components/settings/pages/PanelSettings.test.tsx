/*
 * Checks that the panel pages translate between controls and stored settings, and that the options
 * fit the initial settings. The first test works through rendered pages; the second reads the
 * tables of rows and needs no page.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { SessionStore } from 'src/stores/session/session-store'
import { createTestRoot, createTestSession } from 'src/stores/settings/test-settings'
import { SessionContext } from '../../contexts'
import { CALLER_SETTINGS, CONFERENCE_SETTINGS, DIALOG_SETTINGS } from './panel-settings'
import { ConferencePanelSettings, DialogPanelSettings } from './PanelSettings'

afterEach(cleanup)

/**
 * Returns the settings store behind the rendered page, so that a test can compare it after using
 * the controls.
 */
function show(Page: typeof DialogPanelSettings) {
  const session = createTestSession(createTestRoot().root) as unknown as SessionStore
  render(
    <SessionContext value={session}>
      <Page />
    </SessionContext>,
  )
  return session.userSettingsStore
}

const choose = (setting: string, option: string) => {
  // The list opens on mouse down, not on click, and its options exist only afterwards.
  fireEvent.mouseDown(document.getElementById(setting)!)
  fireEvent.click(screen.getByRole('option', { name: option }))
}

it('numbers stay numbers, and what switches something off is shown the other way round', () => {
  const dialog = show(DialogPanelSettings)
  choose('QmailVisibleLines', '3')
  choose('ChatGridSize', 'forms.options.large')
  choose('ExternalJobTimeout', '16')
  // The option is labelled in days but stored in milliseconds: 1,382,400,000 for sixteen days.
  const sixteenDays = 16 * 24 * 3600 * 1000
  expect(dialog).toMatchObject({ oQmailVisibleLines: 3, oChatGridSize: 'Large', oExternalJobTimeout: sixteenDays })
  cleanup()
  const conference = show(ConferencePanelSettings)
  const feedback = document.getElementById('DisabledCallFeedback') as HTMLInputElement
  // Checked at first because the stored setting says disabled and is false; switching it off must
  // store true.
  expect(feedback.checked).toBe(true)
  fireEvent.click(feedback)
  expect(conference.oDisabledCallFeedback).toBe(true)
})

/**
 * Only rows with `options` are choices; the others are switches.
 */
const choices = [...DIALOG_SETTINGS, ...CALLER_SETTINGS, ...CONFERENCE_SETTINGS]
  .flatMap(({ rows }) => rows)
  .flatMap(row => ('options' in row ? [row] : []))

it.each(choices)('$setting offers what holds at first', ({ setting, options }) => {
  const { userSettingsStore: user } = createTestSession(createTestRoot().root)
  // Compared as strings, as the page does. Without a matching option the select would have nothing
  // to show for the initial value.
  expect(options.map(({ value }) => value)).toContain(String(user[`o${setting}`]))
})
