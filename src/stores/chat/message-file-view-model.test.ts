/*
 * Checks when the tile of a file may show a preview and the words that came with it. A drawing
 * that can't be read gets no preview. A file in an answered message is compared with the looks
 * that were seen when it was answered: while they differ, neither preview nor descriptions reach
 * the viewer, and once the matching preview arrives, both do.
 */
import { expect, it, vi } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { MediaService } from 'src/storage/media-service'
import type { FileRecord } from 'src/storage/records'
import { getLook } from '../communication/file-look'
import type { SessionStore } from '../session/session-store'
import { findArrived, getChatSource } from '../viewer/sources/chat-sources'
import { MessageFileViewModel } from './message-file-view-model'

it('a drawing that can not be read is not shown: nobody knows what it does', async () => {
  const read = vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(null)
  const db = { files: { getFileUrl: async () => 'file:drawing' } } as never
  const { Original } = ThumbKind
  expect(await MessageFileViewModel.getFilePreview(db, 'day', 'hash', Original, AttachmentType.Svg)).toBeNull()
  expect(read).toHaveBeenCalledWith('file:drawing')
})

it('of what was answered, nobody is told what its author says of it elsewhere, nor before its preview has come', async () => {
  vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(new Blob(['preview']))
  vi.spyOn(MediaService, 'isServedAsDrawing').mockResolvedValue(false)
  vi.spyOn(MediaService, 'fetchRange').mockResolvedValue(new Blob())
  // Stands for whether the preview has arrived; without it, getFileUrl finds nothing under the
  // name that ends in '-thumb'.
  let isHere = true
  const files = {
    getFileUrl: async (_: string, name: string) => (isHere || !name.endsWith('-thumb') ? `file:${name}` : undefined),
    getFilePath: async () => undefined,
    isFileExist: async () => true,
  }
  const uncheckedFiles = { findDir: async () => 'day' }
  // The record is read when the function is called, so it may be declared further down.
  const db = { files, uncheckedFiles, File: { read: { single: async () => record } } } as never
  const dicomMetadata = { seriesDescription: '50 mg', studyDescription: '50 mg', patientName: '50 mg' }
  const facts = { hash: 'a', dir: 'day', thumb: ThumbKind.Thumb, attachmentType: AttachmentType.MedicalImage }
  const record = { ...facts, id: 'f', dicomMetadata } as FileRecord
  // Taken while the preview is here, as whoever answered would have seen it.
  const looks = [await getLook(files, record)]
  isHere = false
  // The first tile knows the look of the real preview, the second one another look that never
  // matches.
  const tiles = [looks, ['other']].map(
    seen => new MessageFileViewModel(0, record, {} as HTMLElement, { db } as unknown as SessionStore, seen),
  )
  const read = () =>
    Promise.all(
      tiles.map(async ({ oLooksOther, seen }) => {
        const { thumbSrc, ...source } = await getChatSource(db, seen, 1)
        // Its file may arrive while the viewer shows it.
        expect(!!(await findArrived(db, source)).thumbSrc).toBe(!!thumbSrc)
        return [oLooksOther, !!thumbSrc, JSON.stringify(source).includes('50 mg')]
      }),
    )
  // In the order that read returns: looks other, has a preview, still contains the words of the
  // series.
  const [isOther, isSame] = [
    [true, false, false],
    [false, true, true],
  ]
  // The constructor starts loading without being awaited, so the result has to be waited for.
  await vi.waitFor(async () => expect(await read()).toEqual([isOther, isOther]))
  isHere = true
  for (const tile of tiles) await tile.handleThumbReceived()
  // Only the first tile recovers; for the second, the arrival of the preview changes nothing.
  expect(await read()).toEqual([isSame, isOther])
})
