/*
 * Renders a failing part beside a healthy one, then mends it and presses the retry button.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { Guard } from './Guard'

afterEach(() => void vi.restoreAllMocks())

it('a part that fails leaves the rest, and can be tried again', () => {
  // React logs errors that a boundary catches; this keeps them out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue()
  let broken = true
  // oxlint-disable-next-line mobx/missing-observer -- reads no store
  const Part = () => {
    if (broken) throw new Error('broken')
    return <p>part</p>
  }
  render(
    <>
      <p>rest</p>
      <Guard>
        <Part />
      </Guard>
    </>,
  )
  screen.getByText('rest')
  expect(screen.queryByText('part')).toBeNull()
  // Has to come before the click, as the retry renders the part again.
  broken = false
  fireEvent.click(screen.getByRole('button'))
  screen.getByText('part')
})
