/*
 * Checks when a film runs on after the slider is let go: if it was running before, or if the
 * slider was dragged.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import { CineControls } from './CineControls'

it.each([
  ['a press leaves a stopped film where it was pressed', false, 0, false],
  ['a press lets a running film go on from there', true, 0, true],
  ['a stopped film runs from where it was dragged to', false, 50, true],
])('%s', (_, play, dragged, runsOn) => {
  const toggleCinePlayState = vi.fn()
  // Holds just what the controls read: the play options, the index and the number of images.
  const viewport = {
    ...{ _toolStore: { oCinePlayOptions: { play, fps: 20 }, toggleCinePlayState }, oStackIndex: 5 },
    renderer: { imageIds: Array(40).fill('') },
  }
  const { unmount } = render(
    <CineControls
      source={{ name: 'film', size: 1 } as never}
      viewport={viewport as unknown as CsRendererViewportStore}
      onEnter={() => {}}
      onLeave={() => {}}
    />,
  )
  fireEvent.pointerDown(screen.getByRole('slider'), { clientX: 100 })
  expect(toggleCinePlayState.mock.calls).toEqual([[false]])
  // The controls go while the pointer is still down, so the release must work without them.
  unmount()
  // The second release must change nothing: the calls below allow for one restart at most.
  for (let i = 0; i < 2; i++) fireEvent.pointerUp(document.body, { clientX: 100 + dragged })
  expect(toggleCinePlayState.mock.calls).toEqual(runsOn ? [[false], [true]] : [[false]])
})
