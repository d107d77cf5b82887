import { Modality } from 'src/core/viewer/dicom-kinds'
import { findBlob } from 'src/storage/media/blob-addresses'
import { toRemoteImage } from './read-content'
import { ViewerCsSource } from './viewer-cs-source'

/** A series of medical images, or a single one. */
export class ViewerCsDicom extends ViewerCsSource {
  override readonly modality = (this.src.dicomMetadata?.modality ?? Modality.OT) as Modality
  /** Held from the start: to fetch a large file by its address takes as much room once more, which browsers refuse. */
  private readonly original = findBlob(this.src.srcs[0] as string)

  protected async open() {
    const [{ CsDicomRendererStore }, files] = await Promise.all([import('./cs-dicom-renderer-store'), this.listFiles()])
    return () => new CsDicomRendererStore(files, this.viewError)
  }

  /** An archive's server is asked for each image when somebody wants to see it. */
  private async listFiles() {
    const { srcs, dicomWadoMetadata } = this.src
    if (dicomWadoMetadata) {
      return srcs.map((url, i) => ({
        content: toRemoteImage(this.src, url as string),
        frames: dicomWadoMetadata[i] || 1,
      }))
    }
    const { openDicom } = await import('./open-dicom')
    return openDicom(this._session, this.src, this.original)
  }
}
