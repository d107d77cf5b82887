/*
 * Plays short histories of choosing people and editing a message into a DraftAddressees with a
 * small observable session. Each step changes the selection first and the editor second. Then the
 * people change once more, and the tests check whether the store asks if they are meant and what
 * an answer does.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, expect, it } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { DraftAddressees } from './draft-addressees'

let draft: DraftAddressees
afterEach(() => draft.destroy())

/**
 * Each letter is one person, so "BC" gives the ids B and C, while "me" is an id without a
 * participant. As added stays empty, a newcomer counts as taking somebody's place.
 */
const choose = (people: string) => ({
  cChoice: { ids: new Set(people === 'me' ? ['me'] : people), added: new Set<string>() },
  oParticipants: new Map(people === 'me' ? [] : Array.from(people, id => [id, { id }])),
})

/** One after the other: who is chosen ("me" for a note), and what happens then. */
function follow(steps: readonly (readonly [people: string, event: 'type' | 'drop' | 'attach' | 'fail' | 'clear'])[]) {
  // Shallow, so the sets and maps stay plain; the reactions wake because choose() puts new ones in
  // their place.
  const selection = observable(choose(''), undefined, { deep: false })
  const editor = observable({
    oContent: '',
    oLoadingTasks: 0,
    get cIsEmpty(): boolean {
      return !this.oContent
    },
    get cHasLoadingTasks(): boolean {
      return this.oLoadingTasks > 0
    },
  })
  const session = {
    ...{ selectionStore: selection, editorStore: editor, chatStore: {} },
    communicationStore: { setToListWarning: () => {} },
  }
  draft = new DraftAddressees(session as unknown as SessionStore)
  for (const [people, event] of steps) {
    runInAction(() => Object.assign(selection, choose(people)))
    runInAction(() => {
      if (event === 'type' || event === 'attach') editor.oContent += '.'
      if (event === 'clear') editor.oContent = ''
      if (event === 'drop') editor.oLoadingTasks++
      // A file that arrives adds content and ends its task in one action, so the draft stays begun
      // for the same people. One that fails with no text beside it leaves the draft empty, and the
      // next letter begins it anew.
      if (event === 'attach' || event === 'fail') editor.oLoadingTasks--
    })
  }
  return (people: string) => runInAction(() => Object.assign(selection, choose(people)))
}

it.each<[string, Parameters<typeof follow>[0], string, boolean]>([
  ['a text', [['B', 'type']], 'C', true],
  [
    'a text that went on there',
    [
      ['B', 'type'],
      ['C', 'type'],
    ],
    'C',
    true,
  ], // prettier-ignore
  [
    'a text that was begun anew',
    [
      ['B', 'type'],
      ['B', 'clear'],
      ['C', 'type'],
    ],
    'C',
    false,
  ], // prettier-ignore
  ['a text for whoever came later', [['', 'type']], 'C', false],
  [
    'a text that went on for the first who was chosen',
    [
      ['', 'type'],
      ['B', 'type'],
    ],
    'C',
    true,
  ], // prettier-ignore
  [
    'files that were still being read',
    [
      ['B', 'drop'],
      ['C', 'attach'],
    ],
    'C',
    true,
  ], // prettier-ignore
  [
    'files in a text for nobody yet',
    [
      ['', 'type'],
      ['B', 'drop'],
      ['C', 'attach'],
    ],
    'C',
    true,
  ], // prettier-ignore
  [
    'a text after files of which nothing came',
    [
      ['B', 'drop'],
      ['C', 'fail'],
      ['C', 'type'],
    ],
    'C',
    false,
  ], // prettier-ignore
  ['a note', [['me', 'type']], 'C', true],
  ['a text that becomes a note', [['B', 'type']], 'me', true],
])('%s', (_, steps, to, isAsked) => {
  const open = follow(steps)
  open(to)
  expect([draft.askWhetherMeant(), draft.oIsAsked]).toEqual([isAsked, isAsked])
  // A no only takes the question away, so asking again gives the same result. A yes begins the
  // text for those chosen now.
  draft.answer(false)
  expect(draft.askWhetherMeant()).toBe(isAsked)
  draft.answer(true)
  expect(draft.askWhetherMeant()).toBe(false)
})

it('whoever presses Send means those who are chosen then; the question goes when others are', () => {
  const open = follow([['BC', 'type']])
  open('B')
  // Asking with B chosen narrows the draft from {B, C} to {B}, which is why C is asked about next.
  expect(draft.askWhetherMeant()).toBe(false)
  open('C')
  expect(draft.askWhetherMeant()).toBe(true)
  open('B')
  expect([draft.oIsAsked, draft.askWhetherMeant()]).toEqual([false, false])
})
