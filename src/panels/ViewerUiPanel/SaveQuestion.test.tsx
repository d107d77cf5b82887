/*
 * Checks where the focus goes when the question about unsaved marks opens, and that neither Enter
 * nor Escape answers it.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { TileName } from 'src/core/viewer/viewer-sources'
import { SaveActionType, type ViewerCsSave } from 'src/stores/viewer/tools/viewer-cs-save'
import { SaveQuestion } from './SaveQuestion'

afterEach(cleanup)

it.each([
  ['that images dropped on a letter lead to leaves it the keys', true],
  ['that somebody has asked for has them', false],
])('the question %s; none of them throws marks away', (_, comesByItself) => {
  const cb = vi.fn()
  const action = { actionTypes: [SaveActionType.AddImage], loading: false, comesByItself, cb }
  const saves = { oSaveActions: new Map([[TileName.Tile1, action]]) } as unknown as ViewerCsSave
  // Stands for a letter that somebody is writing: it has the focus when images are dropped on it,
  // just before the question is rendered.
  const letter = document.body.appendChild(document.createElement('textarea'))
  letter.focus()
  fireEvent.drop(letter)
  render(<SaveQuestion saves={saves} tile={TileName.Tile1} />)
  expect(document.activeElement === letter).toBe(comesByItself)
  // The keys go to whatever has the focus, so both cases are covered: the letter and the question.
  for (const key of ['Enter', 'Escape']) fireEvent.keyDown(document.activeElement!, { key })
  letter.remove()
  expect(cb).not.toHaveBeenCalled()
})
