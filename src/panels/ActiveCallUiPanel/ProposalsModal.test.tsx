/*
 * Plays a double click on the add button in a list that shrinks with each answer, and checks that
 * the second press reaches nobody. Call takes the parent's part: it records the answered id and
 * drops that contact, so that the next one moves up under the same button. Time is faked, so the
 * dialog settles only when the test moves the clock.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import type { ShortContact } from 'src/storage/records'
import { ProposalsModal } from './ProposalsModal'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('whoever adds somebody with two presses does not ring the next one, who has moved up', () => {
  vi.useFakeTimers()
  const answers: (string | null)[] = []
  // oxlint-disable-next-line mobx/missing-observer -- reads no store
  function Call() {
    const [contacts, setContacts] = useState(['Ben', 'Clara'].map(id => ({ id, name: id }) as ShortContact))
    const answer = (id: string | null) => {
      answers.push(id)
      setContacts(contacts.filter(contact => contact.id !== id))
    }
    return <ProposalsModal contacts={contacts} onAnswer={answer} />
  }
  render(<Call />)
  const press = () => fireEvent.click(screen.getAllByRole('button', { name: 'buttons.add' })[0])
  const wait = () => act(() => void vi.advanceTimersByTime(500))
  wait()
  press()
  press()
  // Clara has just moved up, so the buttons that answer for everybody must report nothing either.
  for (const name of ['buttons.ok', 'buttons.cancel']) {
    const answerAll = screen.getByRole('button', { name })
    fireEvent.click(answerAll)
    expect(answerAll).toHaveProperty('disabled', false) // a browser would take the focus from it
  }
  expect(answers).toEqual(['Ben'])
  wait()
  press()
  expect(answers).toEqual(['Ben', 'Clara'])
})
