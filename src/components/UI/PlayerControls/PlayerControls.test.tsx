/*
 * Renders the player bar with spies as its callbacks and checks what a click, a change on the bar
 * and a key on the volume slider pass to them. Nothing here resets the spies between tests, so
 * their counts run on.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { PlayerControls } from './PlayerControls'

afterEach(cleanup)

const actions = { onPlayClick: vi.fn(), onPositionChange: vi.fn(), onVolumeChange: vi.fn() }

it('winds and plays, and leaves the picture beneath alone', () => {
  const onPicture = vi.fn()
  render(
    <div onClick={onPicture}>
      <PlayerControls exist playing={false} position={10} max={60} {...actions} />
    </div>,
  )
  // Buttons come in page order; without `name` there is no third one about the file.
  const [play, volume] = screen.getAllByRole('button')
  fireEvent.click(play)
  expect(actions.onPlayClick).toHaveBeenCalledOnce()
  fireEvent.change(screen.getByRole('slider'), { target: { value: '42' } })
  expect(actions.onPositionChange).toHaveBeenCalledWith(42)
  fireEvent.click(volume)
  // The second slider exists only once the volume popup is open.
  fireEvent.keyDown(screen.getAllByRole('slider')[1], { key: 'End' })
  expect(actions.onVolumeChange).toHaveBeenCalledWith(1)
  expect(onPicture).not.toHaveBeenCalled()
})

it('without a medium neither plays nor sounds', () => {
  render(<PlayerControls exist={false} playing={false} position={0} max={0} {...actions} />)
  for (const button of screen.getAllByRole('button')) expect((button as HTMLButtonElement).disabled).toBe(true)
})
