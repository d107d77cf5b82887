/*
 * Drives a whole menu by keyboard, with plain, disabled, radio and checkbox rows and a submenu,
 * and checks roles, focus and what gets chosen. Every test opens the menu from its focused button
 * and sends keys to whatever has the focus then, so a list of keys reads as a path through the
 * menu. One shared mock records the choices.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PopupActions } from '../PopupActions/PopupActions'
import { ActionButton } from './ActionButton'
import { ActionGroup } from './ActionGroup'
import { ActionSubmenu } from './ActionSubmenu'

const choose = vi.fn()
// The mock outlives a test, and the choices are compared as a complete list.
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

async function open() {
  render(
    <PopupActions openerTooltipText="Edit">
      {() => (
        <>
          <ActionButton shortcut="Ctrl+C" onClick={() => choose('copy')}>
            Copy
          </ActionButton>
          <ActionButton disabled="Nothing was copied yet" onClick={() => choose('paste')}>
            Paste
          </ActionButton>
          <ActionSubmenu text="Font">
            <ActionButton activeIcon onClick={() => choose('Arial')}>
              Arial
            </ActionButton>
            <ActionButton activeIcon={false} onClick={() => choose('Georgia')}>
              Georgia
            </ActionButton>
          </ActionSubmenu>
          <ActionGroup title="View">
            <ActionButton checked="mixed" onClick={() => choose('aids')}>
              Aids
            </ActionButton>
          </ActionGroup>
        </>
      )}
    </PopupActions>,
  )
  const opener = screen.getByRole('button', { name: 'Edit' })
  opener.focus()
  // Opens the menu and puts the focus on its first row, so an empty list of keys stands at Copy.
  await press('ArrowDown')
}

async function press(...keys: string[]) {
  // Waits after each key, because the next one goes to the element that has the focus by then.
  for (const key of keys) await act(async () => void fireEvent.keyDown(document.activeElement!, { key }))
}

/**
 * Undefined where the row has no such attribute, as with the Font row, which then falls back to
 * its own text.
 */
const textOf = (row: Element, attribute: string) => document.getElementById(row.getAttribute(attribute)!)?.textContent

it('tells what each row is and can do', async () => {
  await open()
  // Opens the submenu first, since its rows are not in the page while it is closed.
  await press('f', 'ArrowRight')
  const rows = Array.from(document.querySelectorAll('[role^=menuitem]'), row => [
    row.getAttribute('role'),
    textOf(row, 'aria-labelledby') ?? row.textContent,
    ...['aria-checked', 'aria-disabled', 'aria-haspopup'].map(name => row.getAttribute(name)).filter(Boolean),
    textOf(row, 'aria-describedby'),
  ])
  expect(rows).toEqual([
    ['menuitem', 'Copy', 'Ctrl+C'],
    ['menuitem', 'Paste', 'true', 'Nothing was copied yet'],
    ['menuitem', 'Font', 'menu', undefined],
    ['menuitemradio', 'Arial', 'true', undefined],
    ['menuitemradio', 'Georgia', 'false', undefined],
    ['menuitemcheckbox', 'Aids', 'mixed', undefined],
  ])
  expect(screen.getByRole('group', { name: 'View' })).toBeTruthy()
})

// The arrows wrap round at the end, a letter jumps to the row that begins with it, ArrowLeft
// leaves only the submenu, and Escape closes everything and returns to the opener.
it.each<[string[], string]>([
  [[], 'Copy'],
  [['ArrowDown'], 'Paste'],
  [['End'], 'Aids'],
  [['End', 'ArrowDown'], 'Copy'],
  [['End', 'Home'], 'Copy'],
  [['f'], 'Font'],
  [['f', 'ArrowRight'], 'Arial'],
  [['f', 'ArrowRight', 'g'], 'Georgia'],
  [['f', 'ArrowRight', 'ArrowLeft'], 'Font'],
  [['Escape'], 'Edit'],
  [['f', 'ArrowRight', 'Escape'], 'Edit'],
])('%j leads to %s', async (keys, expected) => {
  await open()
  await press(...keys)
  const focused = document.activeElement!
  // Contains, not equals: the text of the Copy row also holds its shortcut.
  expect(focused.getAttribute('aria-label') ?? focused.textContent).toContain(expected)
})

// A disabled row takes the focus but not the choice, so Enter on Paste calls nothing and the menu
// stays; a checkbox row is chosen and stays open too.
it.each<[string[], string | null, boolean]>([
  [['Enter'], 'copy', false],
  [['ArrowDown', 'Enter'], null, true],
  [['End', 'Enter'], 'aids', true],
  [['f', 'ArrowRight', 'g', 'Enter'], 'Georgia', false],
])('%j chooses %s', async (keys, chosen, staysOpen) => {
  await open()
  await press(...keys)
  expect(choose.mock.calls).toEqual(chosen ? [[chosen]] : [])
  expect(screen.queryByRole('menu') !== null).toBe(staysOpen)
})

it.each([
  ['ltr', 'ArrowRight'],
  ['rtl', 'ArrowLeft'],
])('rows beside each other are gone through in the direction of reading: %s', async (dir, key) => {
  // Set before rendering, so that the menu opens with this direction.
  document.documentElement.dir = dir
  render(
    <PopupActions horizontal openerTooltipText="Zoom">
      {() => ['Fit', 'Full size', 'Closer'].map(name => <ActionButton key={name}>{name}</ActionButton>)}
    </PopupActions>,
  )
  screen.getByRole('button', { name: 'Zoom' }).focus()
  await press('ArrowDown', key)
  expect(document.activeElement?.textContent).toBe('Full size')
  // Unmounting doesn't touch the document element, so the direction is put back by hand.
  document.documentElement.dir = 'ltr'
})
