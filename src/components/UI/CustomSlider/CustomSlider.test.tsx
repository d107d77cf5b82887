/*
 * Checks the slider through pointer and key events, with its value never fed back by an owner in
 * the first test and with everything switched off in the second.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { CustomSlider } from './CustomSlider'

afterEach(cleanup)

it('moves while its owner only listens, and reports the last value on release', () => {
  const onChange = vi.fn()
  const onAfterChange = vi.fn()
  render(<CustomSlider value={10} onChange={onChange} onAfterChange={onAfterChange} />)
  const slider = screen.getByRole('slider')
  // The test page has no layout, so the track is given one: it runs from 100 to 300 pixels.
  vi.spyOn(slider, 'getBoundingClientRect').mockReturnValue(new DOMRect(100, 0, 200, 40))

  // A move without a press before it is not a drag.
  fireEvent.pointerMove(document, { clientX: 300, isPrimary: true })
  expect(onChange).not.toHaveBeenCalled()
  fireEvent.pointerDown(slider, { clientX: 150, isPrimary: true })
  fireEvent.pointerMove(document, { clientX: 200, isPrimary: true })
  fireEvent.pointerUp(document, { clientX: 200, isPrimary: true })
  fireEvent.pointerMove(document, { clientX: 300, isPrimary: true })
  // 150 lies 50 pixels into the 200, which is 25 of 100, and 200 lies halfway. The move after the
  // release adds nothing.
  expect(onChange.mock.calls).toEqual([[25], [50]])
  expect(onAfterChange.mock.calls).toEqual([[50]])
  expect(slider.getAttribute('aria-valuenow')).toBe('50')
})

it('stays still while it is disabled', () => {
  const report = vi.fn()
  render(<CustomSlider disabled onChange={report} onAfterChange={report} />)
  fireEvent.pointerDown(screen.getByRole('slider'), { isPrimary: true })
  fireEvent.keyDown(screen.getByRole('slider'), { key: 'End' })
  fireEvent.pointerUp(document)
  expect(report).not.toHaveBeenCalled()
})
