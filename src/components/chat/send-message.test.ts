/*
 * Checks to whom a message goes, if to anybody, when the draft or the choice changes while the
 * viewer is asking about marks. A real DraftAddressees works on an observable choice and content;
 * leaveDraft plays the steps before it answers yes, and queueing writes down text and receiver
 * instead of sending.
 */
import { observable, runInAction } from 'mobx'
import { expect, it, onTestFinished } from 'vitest'
import { DraftAddressees } from 'src/stores/selection/draft-addressees'
import type { SessionStore } from 'src/stores/session/session-store'
import { sendMessage } from './send-message'

const choose = (id: string) => ({ cChoice: { ids: new Set([id]), added: new Set() }, oParticipants: new Map() })

type Step = { chosen?: string; text?: string }

/** Sends a message for Ben, with marks about which the viewer asks, and answers to whom what has left. */
async function send(untilTheAnswer: readonly Step[]): Promise<string[]> {
  // Shallow, so that the choice is replaced as a whole and its sets stay plain.
  const selectionStore = observable(choose('ben'), undefined, { deep: false })
  const editorStore = observable({
    oContent: 'For Ben',
    get cIsEmpty(): boolean {
      return !this.oContent
    },
    updateContent: () => undefined,
  })
  const sent: string[] = []
  const session = {
    ...{ selectionStore, editorStore, chatStore: { cCanSendMessage: true } },
    communicationStore: {
      setToListWarning: () => undefined,
      async queueOutgoingQmailCreation() {
        // Asked at the moment of sending: a choice that is no longer the one the text was written
        // for keeps the message back.
        if (!draftAddressees.askWhetherMeant())
          sent.push(`${editorStore.oContent} to ${[...selectionStore.cChoice.ids].join()}`)
        // Not taken, so sendMessage doesn't go on to focus a field.
        return false
      },
    },
    viewerStore: {
      async leaveDraft() {
        for (const { chosen, text } of untilTheAnswer) {
          if (chosen) runInAction(() => Object.assign(selectionStore, choose(chosen)))
          if (text !== undefined) runInAction(() => (editorStore.oContent = text))
        }
        return true
      },
    },
  } as unknown as SessionStore
  // It needs the session to be built, and is put into it just before sending.
  const draftAddressees = new DraftAddressees(session)
  onTestFinished(() => draftAddressees.destroy())
  await sendMessage(Object.assign(session, { draftAddressees }))
  return sent
}

it.each<[string, Step[], string[]]>([
  ['nothing else', [], ['For Ben to ben']],
  ['it gets a picture', [{ text: 'For Ben, see' }], ['For Ben, see to ben']],
  ['somebody else is chosen', [{ chosen: 'clara' }], []],
  ['another one is begun', [{ text: '' }, { chosen: 'clara', text: 'For Cl' }], []],
])('while the viewer asks about the marks of a message, %s', async (_, steps, expected) => {
  expect(await send(steps)).toEqual(expected)
})
