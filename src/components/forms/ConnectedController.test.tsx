// oxlint-disable mobx/missing-observer -- the forms of this test read no store
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { type Control, useForm } from 'react-hook-form'
import type { FieldProps } from 'src/components/UI/Field/field-props'
import { Input } from 'src/components/UI/Input/Input'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ConnectedController, getAppliedRules } from './ConnectedController'
import { UserDataStoreContext } from './field-access'
import { FORM_RULES } from './form-rules'

type Values = Record<string, string>

/**
 * Shared by the tests, so its calls are cleared before each; a submit from an earlier test would
 * otherwise count in the next.
 */
const submit = vi.fn()
beforeEach(() => submit.mockClear())
afterEach(cleanup)

const { streetRequired } = FORM_RULES
/**
 * The expected rules of an optional field: just `required` falls away, and the limits on length
 * stay.
 */
const { required: _, ...lengths } = streetRequired

// The last two cases set `required: true` as well, to show that a disabled or taken-over field is
// bound by no rule at all, not even by length.
it.each([
  ['not asked for by the configuration', { required: false }, lengths],
  ['asked for', { required: true }, streetRequired],
  ['disabled', { required: true, disabled: true }, {}],
  ['taken over from the company', { required: true, isCompanyInfoUsed: true }, {}],
])('rules of a field that is %s', (_name, state, expected) => {
  expect(getAppliedRules(streetRequired, state)).toEqual(expected)
})

/**
 * Asks for `city` alone. `street` has no entry, and the tests below count on it being optional.
 */
const configuration = { accountTypeFields: { city: { required: true, editable: true } } }

/**
 * Each field gets the rules of the street, whatever its name, so messages for `city` speak of a
 * street too. `as` lets a test put a watching component in place of `Input`.
 */
function Form({ names, as = Input }: { names: string[]; as?: typeof Input }) {
  const { control, handleSubmit } = useForm<Values>({
    defaultValues: Object.fromEntries(names.map(name => [name, ''])),
  })
  const [disabled, setDisabled] = useState(false)
  return (
    <UserDataStoreContext value={configuration}>
      <form onSubmit={event => void handleSubmit(submit)(event)}>
        {names.map(name => (
          <ConnectedController
            key={name}
            as={as}
            control={control as Control<Values>}
            componentProps={{ name, label: name, disabled }}
            rules={streetRequired}
          />
        ))}
        <button type="submit">Send</button>
        <button type="button" onClick={() => setDisabled(!disabled)}>
          Switch
        </button>
      </form>
    </UserDataStoreContext>
  )
}

const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const send = () => fireEvent.click(screen.getByText('Send'))
/**
 * The `queryAll` form gives an empty list when nothing is wrong, where `getAll` would throw.
 */
const errors = () => screen.queryAllByRole('alert').map(error => error.textContent)

it('an empty field passes unless the configuration asks for it; a short text never does', async () => {
  render(<Form names={['street', 'city']} />)
  send()
  // Both fields are empty, yet there is one message, and it belongs to `city`: its label carries
  // the asterisk of a required field.
  await waitFor(() => expect(errors()).toEqual(['forms.errors.street_blank']))
  expect(screen.getByLabelText('city *').getAttribute('aria-invalid')).toBe('true')

  type('city *', 'Kiel')
  // A single character is too short even for an optional field, while `city` now passes.
  type('street', 'x')
  send()
  await waitFor(() => expect(errors()).toEqual(['forms.errors.street_too_short']))
  expect(submit).not.toHaveBeenCalled()

  // Empty again, the optional field no longer holds up the form and is sent as an empty string.
  type('street', '')
  send()
  await waitFor(() => expect(submit).toHaveBeenCalled())
  expect(submit.mock.calls[0][0]).toEqual({ street: '', city: 'Kiel' })
})

it('switching a field off and on again forgets what was wrong, not what was typed', async () => {
  render(<Form names={['street']} />)
  type('street', 'x')
  send()
  await waitFor(() => expect(errors()).toHaveLength(1))
  // Disabling changes the key in `ConnectedController` from `street` to `street__disabled`, so the
  // field is mounted anew without its message. Enabling changes the key back.
  fireEvent.click(screen.getByText('Switch'))
  expect(errors()).toEqual([])
  fireEvent.click(screen.getByText('Switch'))
  expect(errors()).toEqual([])
  expect(screen.getByLabelText<HTMLInputElement>('street').value).toBe('x')
  // The short text is still there and is found wrong again, which proves that the rules are bound
  // after the switch.
  send()
  await waitFor(() => expect(errors()).toHaveLength(1))
})

it('typing draws only the field that is typed in', () => {
  const drawn: (string | undefined)[] = []
  function Watched(props: FieldProps<string>) {
    drawn.push(props.name)
    return <Input {...props} />
  }
  render(<Form names={Array.from({ length: 40 }, (_name, index) => `field${index}`)} as={Watched as typeof Input} />)
  // Forgets the first drawing of all 40 fields, so that just those caused by typing count.
  drawn.length = 0
  type('field7', 'a')
  type('field7', 'ab')
  // Two changes, two drawings. If typing redrew the whole form, there would be 80 entries.
  expect(drawn).toEqual(['field7', 'field7'])
})
