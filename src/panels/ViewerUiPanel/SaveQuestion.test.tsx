import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { TileName } from 'src/core/viewer/viewer-sources'
import { SaveActionType, type ViewerCsSave } from 'src/stores/viewer/tools/viewer-cs-save'
import { SaveQuestion } from './SaveQuestion'

afterEach(cleanup)

it.each([
  ['throws no marks away when images that somebody dropped on it lead to the question', true, []],
  ['answers the question that somebody has asked for', false, [[SaveActionType.DoNotSave]]],
])('Enter in a letter %s', (_, comesByItself, answers) => {
  const cb = vi.fn()
  const action = { actionTypes: [SaveActionType.AddImage], loading: false, comesByItself, cb }
  const saves = { oSaveActions: new Map([[TileName.Tile1, action]]) } as unknown as ViewerCsSave
  const letter = document.body.appendChild(document.createElement('textarea'))
  letter.focus()
  fireEvent.drop(letter)
  render(<SaveQuestion saves={saves} tile={TileName.Tile1} />)
  fireEvent.keyDown(document.activeElement!, { key: 'Enter' })
  letter.remove()
  expect(cb.mock.calls).toEqual(answers)
})
