import { observable, runInAction } from 'mobx'
import { afterEach, expect, it } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { DraftAddressees } from './draft-addressees'

let draft: DraftAddressees
afterEach(() => draft.destroy())

const toMap = (people: string) => new Map(Array.from(people, name => [name, { id: name }] as const))

/** For whom each part of a text was written, one after the other; "-" empties it, "self" is a note. */
function write(steps: string[]) {
  const selection = observable({ oParticipants: toMap(''), oSelfMode: false }, undefined, { deep: false })
  const editor = observable({ oContent: '', cIsEmpty: true })
  draft = new DraftAddressees({ selectionStore: selection, editorStore: editor } as unknown as SessionStore)
  for (const step of steps) {
    const people = toMap(step === 'self' ? '' : step)
    if (step !== '-') runInAction(() => Object.assign(selection, { oParticipants: people, oSelfMode: step === 'self' }))
    const oContent = step === '-' ? '' : `${editor.oContent}.`
    runInAction(() => Object.assign(editor, { oContent, cIsEmpty: !oContent }))
  }
  return selection
}

it.each([
  ['the same person', ['B'], 'B', false],
  ['somebody else', ['B'], 'C', true],
  ['somebody else, though it went on there', ['B', 'C'], 'C', true],
  ['more people, the first among them', ['B'], 'BC', false],
  ['others than both', ['BC'], 'D', true],
  ['somebody who was chosen after the text', [''], 'C', false],
  ['the first person who was chosen while it was written', ['', 'B'], 'C', true],
  ['somebody else after a new beginning', ['B', '-', 'C'], 'C', false],
  ['somebody else, where it was a note', ['self'], 'C', true],
  ['nobody, as a note', ['B'], '', false],
])('a text that goes to %s', (_, steps, to, isAsked) => {
  const selection = write(steps)
  runInAction(() => (selection.oParticipants = toMap(to)))
  expect(draft.askWhetherMeant()).toBe(isAsked)
  expect(draft.oIsAsked).toBe(isAsked)
  draft.answer(false)
  expect(draft.askWhetherMeant()).toBe(isAsked)
  draft.answer(true)
  expect(draft.askWhetherMeant()).toBe(false)
})
