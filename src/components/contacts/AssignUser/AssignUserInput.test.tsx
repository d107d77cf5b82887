import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import type { AuthStore } from 'src/stores/auth/auth-store'
import { SearchModeType } from 'src/stores/search/search-mode'
import { AuthStoreContext } from '../../contexts'
import type { AssignUserProps } from './AssignUser'
import { AssignUserInput } from './AssignUserInput'

/**
 * The props of the latest picker render; unset until a test has waited for the picker to appear.
 */
let picker: AssignUserProps
// Vitest lifts this call above the imports. That works with `picker` because the variable is
// touched only when the component renders.
vi.mock('./AssignUserModal', () => ({
  AssignUserModal: (props: AssignUserProps) => {
    picker = props
    return 'picker'
  },
}))
afterEach(cleanup)

/**
 * Pads the name to 16 characters: Ines becomes Ines followed by twelve ones. Equal names give
 * equal users, which the toEqual-style checks below rely on.
 */
const user = (name: string) => ({ id: name.padEnd(16, '1'), updatedAt: 0, accountType: AccountType.Private, name })
const mode = { type: SearchModeType.AssignAdmin }
const handlers = { onChange: vi.fn(), onBlur: vi.fn(), handleTriggerValidate: vi.fn(), onProfileClick: vi.fn() }
/**
 * oSearch is what makes the field show its picker, if the mode type matches.
 */
const auth = { oSearch: null as object | null, openSearch: vi.fn(), closeSearch: vi.fn() }

function show(names: string[], props: { disabled?: boolean } = {}) {
  // A test may call show twice, so the counts start anew with each rendering.
  for (const mock of [...Object.values(handlers), auth.openSearch, auth.closeSearch]) mock.mockClear()
  render(
    <AuthStoreContext value={auth as unknown as AuthStore}>
      <AssignUserInput
        {...handlers}
        {...props}
        value={names.map(user)}
        required
        title="Administrators"
        buttonText="Add"
        modalTitle="Who?"
        removeText="Remove"
        viewText="View"
        maxUsersAmount={2}
        searchMode={mode}
      />
    </AuthStoreContext>,
  )
}

// The limit is 2: one user leaves room for the link, two take it away.
it('offers the search while there is room', () => {
  show(['Ines'])
  fireEvent.click(screen.getByText('Add'))
  expect(auth.openSearch).toHaveBeenCalledWith(mode)
  cleanup()
  show(['Ines', 'Ben'])
  expect(screen.queryByText('Add')).toBeNull()
})

it('an empty choice changes nothing; leaving the picker closes the search', async () => {
  auth.oSearch = { mode }
  show(['Ines'])
  // The picker is loaded by a dynamic import, so it isn't there right after rendering.
  await screen.findByText('picker')
  picker.onConfirm([])
  expect(handlers.onChange).not.toHaveBeenCalled()
  picker.onConfirm([user('Ben')])
  expect(handlers.onChange).toHaveBeenCalledWith([user('Ben')])
  picker.onClose()
  // One onClose must report the blur and close the search, once each.
  expect([handlers.onBlur, auth.closeSearch].map(mock => mock.mock.calls.length)).toEqual([1, 1])
  // Reset for the tests that follow; the store is shared, and a search left open would show the
  // picker there too.
  auth.oSearch = null
})

it('a required field is checked again once it is empty; a disabled one gives nobody away', () => {
  show(['Ines'])
  // The opener of the user's menu is found by its collapsed state, not by its text.
  fireEvent.click(screen.getByRole('button', { expanded: false }))
  fireEvent.click(screen.getByText('Remove'))
  expect(handlers.onChange).toHaveBeenCalledWith([])
  expect(handlers.handleTriggerValidate).toHaveBeenCalledOnce()
  cleanup()
  show(['Ines'], { disabled: true })
  fireEvent.click(screen.getByRole('button', { expanded: false }))
  // The menu of a disabled field still opens and shows the profile action, but has no entry for
  // removing.
  expect([screen.queryByText('View') !== null, screen.queryByText('Remove')]).toEqual([true, null])
})
