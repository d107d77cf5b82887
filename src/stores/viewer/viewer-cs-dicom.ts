import { DICOM_MIME } from 'src/core/media/file-types'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { findBlob } from 'src/storage/media/blob-addresses'
import { readContent } from './read-content'
import { ViewerCsSource } from './viewer-cs-source'

/** A series of medical images, or a single one. */
export class ViewerCsDicom extends ViewerCsSource {
  override readonly modality = (this.src.dicomMetadata?.modality ?? Modality.OT) as Modality
  /** Held from the start: to fetch a large file by its address takes as much room once more, which browsers refuse. */
  private readonly original = findBlob(this.src.srcs[0] as string)

  protected async open() {
    const toolkit = Promise.all([import('src/imaging/series-files'), import('./cs-dicom-renderer-store')])
    const [content, [{ openImage, openSeries }, { CsDicomRendererStore }]] = await Promise.all([
      this.original ?? readContent(this._session, this.src),
      toolkit,
    ])
    if (!content) throw new Error('The file of a series is gone')
    const files = await (this.src.type === DICOM_MIME ? openImage(content) : openSeries(content))
    if (!files.length) throw new Error('There are no images in the archive of a series')
    return () => new CsDicomRendererStore(files, this.viewError)
  }
}
