/*
 * Checks that TabPage listens for presses inside the app's own page once its frame has loaded,
 * using an event target in place of the page's window.
 */
import { fireEvent, render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { isAskedFor } from 'src/components/UI/own-press'
import { TABRIX_TAB_ID } from 'src/core/study-search/messages'
import type { NavigatorTab } from 'src/stores/web-apps/navigators-store'
import { TabPage } from './TabPage'

it('what the study search brings up after a press in its page was asked for', () => {
  const page = new EventTarget()
  const element = document.createElement('div') // frames load nothing here
  // A div has no contentDocument, so the one that hearPage reads can be put on it.
  Object.assign(element, { contentDocument: { defaultView: page } })
  render(<TabPage isActive tab={{ element, bookmark: { id: TABRIX_TAB_ID } } as unknown as NavigatorTab} />)
  fireEvent.load(element)
  // Without this check an earlier press could make the last line pass.
  expect(isAskedFor()).toBe(false)
  page.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  expect(isAskedFor()).toBe(true)
})
