/*
 * Fills the message table of an engine that writes to a temporary directory, deletes one message
 * of 400 and searches the raw bytes of the files there for its word. The word must be found before
 * the deletion, or finding nothing afterwards would prove nothing.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { MessageType } from 'src/core/message-enums'
import { createNativeEngine } from '../../shell/sqlite'
import type { MessageRecord } from './records'
import { openTestDatabase } from './test-database'

const ME = '1000000000000009'
/** Neighbours in a search index share their first letters. */
const WORD = 'Zunderkolibri'

const message = (id: number, eHtml: string): MessageRecord => ({
  ...{ id: String(id), type: MessageType.Editor, createdAt: id, savedAt: id, draft: false, read: true },
  eHtml,
})

it('the words of a deleted message are at once in no file of the database, whatever was written before', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'deleted-words-'))
  const engine = createNativeEngine({ directory })
  onTestFinished(async () => {
    await engine.end()
    rmSync(directory, { recursive: true })
  })
  const { db } = await openTestDatabase(engine, ME)
  // Latin1 turns each byte into one character, so binary pages can be searched like text. The
  // first two letters are left out ("nderkolibri"), because an index may store only the part of a
  // term that differs from its neighbour.
  const findFiles = () =>
    readdirSync(directory).filter(name =>
      readFileSync(join(directory, name), 'latin1').toLowerCase().includes(WORD.slice(2).toLowerCase()),
    )
  for (let id = 0; id < 400; id++) {
    const text = id === 200 ? `<p>${WORD}</p>` : `<p>${'Finding '.repeat(50)} ${id * 7919}</p>`
    await db.Message.create([], message(id, text), [])
  }
  await db.Message.reindex.fts() // makes the log long: what is written later doesn't reach its end
  expect(findFiles()).not.toEqual([])
  await db.Message.delete(['200'])
  expect(findFiles()).toEqual([])
})
