/*
 * Checks that the outbox compares a save with the write begun last, not with one that ended
 * earlier, using a fake database that writes in turn.
 */
import { expect, it } from 'vitest'
import { type OutgoingQmail, Outbox, QmailStage } from './outbox'

it('the last change of a message is stored though others are still being stored', async () => {
  const stored = new Map<string, QmailStage>()
  let last = Promise.resolve()
  // As the database does: one after the other, each taking a while.
  const createDelete = (added: Iterable<readonly [string, unknown]>) =>
    (last = last.then(async () => {
      await new Promise(resolve => setTimeout(resolve, 1))
      for (const [id, value] of added) stored.set(id, (value as OutgoingQmail).stage!)
    }))
  const outbox = new Outbox({ OutgoingQmail: { createDelete } } as unknown as ConstructorParameters<typeof Outbox>[0])
  const save = (stage: QmailStage) => {
    const selectionData = { contactsIdsLists: new Map(), emailsLists: new Map() }
    return outbox.save([{ id: '1', stage, selectionData, urlToFileInput: new Map() } as unknown as OutgoingQmail])
  }
  const returning = save(QmailStage.Returned)
  const other = save(QmailStage.Waiting)
  await returning
  // The row says Waiting by now, so this save counts as a change and is written third. Did it
  // still say Returned from the first save, this one would be skipped and Waiting would stay
  // stored.
  await Promise.all([other, save(QmailStage.Returned)])
  expect(stored.get('1')).toBe(QmailStage.Returned)
})
