import { DICOM_MIME } from 'src/core/media/file-types'
import { openImage, openPlainSeries, type OpenedSeries } from 'src/imaging/files/series-files'
import { addFile, freeImages, loadImage, removeFiles } from 'src/imaging/pixels/toolkit'

/** A series on which somebody is about to press: what it holds, and its first image. */
export class SeriesAhead {
  /** Null for an archive that would have to be unpacked. */
  readonly opened: Promise<OpenedSeries | null>
  private firstId: string | undefined
  private isOver = false

  constructor(content: Blob, type: string) {
    this.opened = type === DICOM_MIME ? Promise.resolve(openImage(content)) : openPlainSeries(content)
    this.readFirst().catch(() => undefined) // whoever opens it is told
  }

  private async readFirst() {
    const first = (await this.opened)?.files[0]
    if (!first || this.isOver) return
    this.firstId = addFile(first)
    await loadImage(this.firstId, false)
  }

  /** By which Cornerstone knows the first image, if it has come so far. It belongs to the caller from now on. */
  takeFirst(): string | undefined {
    const id = this.firstId
    this.firstId = undefined
    this.isOver = true
    return id
  }

  /** Nobody has pressed. */
  drop() {
    const id = this.takeFirst()
    if (!id) return
    removeFiles([id]) // also what is still being read
    freeImages([id])
  }
}
