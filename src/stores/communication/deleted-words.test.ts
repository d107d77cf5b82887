/*
 * Runs a device on a real database in a temporary directory, and searches the raw bytes of its
 * files for a word before and after the message with it is deleted. Reading the files directly
 * also covers remains that no query would return.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { createNativeEngine } from '../../../shell/sqlite'
import { TestWorld } from '../transfer/test-delivery'

const [OWN, ANNA] = ['1000000000000001', '2000000000000002']
/** Neighbours in a search index share their first letters. */
const WORD = 'Zunderkolibri'

it('the words of a deleted message are at once in no file of the database, whatever was written before', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'deleted-words-'))
  const engine = createNativeEngine({ directory })
  const world = new TestWorld(engine)
  // The engine has to end before its directory is removed, and this runs even when an expectation
  // fails.
  onTestFinished(async () => {
    world.end()
    await engine.end()
    rmSync(directory, { recursive: true })
  })
  const device = await world.addDevice(OWN)
  await device.start()
  const store = device.session.communicationStore
  const receive = async (eHtml: string, createdAt: number) => {
    const message = { id: randomUUID(), type: MessageType.Editor, senderId: ANNA, createdAt, eHtml }
    const receivers = [{ listType: ListType.To, contactId: OWN }]
    const content = { child: false, message, receivers, files: [] }
    return store.saveMessageContentReceivedFromDevice(content, undefined, undefined, new Map(), {
      internal: false,
      userId: ANNA,
      deviceId: 'phone',
    })
  }
  // Looks for "nderkolibri" in any case: an index may store only the letters that differ from the
  // neighbouring word, and may fold case. Latin-1 turns each byte into one character, so binary
  // files can be searched, too.
  const findFiles = () =>
    readdirSync(directory).filter(name =>
      readFileSync(join(directory, name), 'latin1').toLowerCase().includes(WORD.slice(2).toLowerCase()),
    )
  for (let i = 0; i < 100; i++) await receive(`<p>${'Finding '.repeat(200)} ${i * 7919}</p>`, i)
  const id = await receive(`<p>${WORD}</p>`, 100) // it is the chat's preview, too
  await device.db.Message.reindex.fts() // makes the log long: what is written later doesn't reach its end
  // Proves that the search can find the word at all; otherwise the empty result below would mean
  // nothing.
  expect(findFiles()).not.toEqual([])
  await store.deleteMessage(id, false)
  expect(findFiles()).toEqual([])
})
