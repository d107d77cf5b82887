import { sha256 } from 'src/core/bytes/sha256'
import { THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import type { FilesApi } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import type { FileRecord } from 'src/storage/records'

type Shown = Pick<FileRecord, 'hash' | 'dir' | 'thumb' | 'info' | 'dicomMetadata'>

/** Names what stands for a file in a text, besides its name: nothing but its author's word says that it shows the file. */
export async function getLook(files: Pick<FilesApi, 'getFileUrl'>, file: Shown): Promise<string> {
  const { hash, dir, thumb, info, dicomMetadata: series } = file
  const url = dir && thumb === ThumbKind.Thumb ? await files.getFileUrl(dir, hash + THUMB_SUFFIX) : undefined
  const preview = url ? await MediaService.getBlobFromUrl(url) : null
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
  const facts = series && [
    series.patientName,
    series.patientSex,
    series.patientBirthDate,
    series.studyDescription,
    series.seriesDescription,
    series.seriesLength,
    series.seriesClock ?? series.seriesDate, // the moment differs between time zones
    series.modality,
    series.sopClassId,
  ]
  const picture = preview && (await sha256(await preview.arrayBuffer()))
  return sha256(JSON.stringify([hash, picture, !!info?.audioHasThumb, facts]))
}
