import { expect, it, vi } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { MediaService } from 'src/storage/media-service'
import { MessageFileViewModel } from './message-file-view-model'

it('a drawing that can not be read is not shown: nobody knows what it does', async () => {
  const read = vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(null)
  const db = { files: { getFileUrl: async () => 'file:drawing' } } as never
  const { Original } = ThumbKind
  expect(await MessageFileViewModel.getFilePreview(db, 'day', 'hash', Original, AttachmentType.Svg)).toBeNull()
  expect(read).toHaveBeenCalledWith('file:drawing')
})
