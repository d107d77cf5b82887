import { bind } from 'src/core/base/decorators'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { findBlob } from 'src/storage/media/blob-addresses'
import { toRemoteImage } from '../sources/read-content'
import type { SeriesAhead } from './series-ahead'
import type { PlaneFile } from './viewer-cs-dicom-biplane'
import { getImagingPart, ViewerCsSource } from './viewer-cs-source'

/** A series of medical images, or a single one. */
export class ViewerCsDicom extends ViewerCsSource {
  override readonly modality = (this.src.dicomMetadata?.modality ?? Modality.OT) as Modality
  /** Held from the start: to fetch a large file by its address takes as much room once more, which browsers refuse. */
  private readonly original = findBlob(this.src.srcs[0] as string)

  private ahead: SeriesAhead | undefined

  /** Two views of an examination become sources of their own first. */
  @bind readFirst(): Promise<unknown> | undefined {
    const isAtHand = this.modality !== Modality.XA && this.src.srcs[0] !== ''
    return isAtHand ? this.loadFirst() : undefined
  }

  private async loadFirst() {
    try {
      const makeStores = await this.prepare()
      if (!this.destroyed) await makeStores().load(0)
    } catch {
      // Its tile says so.
    }
  }

  /** An archive's server is asked for each image when somebody wants to see it. */
  protected async open() {
    const { CsDicomRendererStore, findPlanes, openDicom } = await getImagingPart()
    const { srcs, dicomWadoMetadata: frames } = this.src
    if (frames) {
      const listed = srcs.map((url, i) => ({ content: toRemoteImage(this.src, url as string), frames: frames[i] || 1 }))
      const files = this.modality === Modality.XA ? await findPlanes(listed, this.closing.signal) : listed
      this.splitPlanes(files)
      return () => new CsDicomRendererStore(files, this.viewError)
    }
    const ahead = (this.ahead = this._session.viewerStore.board.oPart?.approached.take(this.src))
    const { files, arrange } =
      (await ahead?.opened.catch(() => null)) ?? (await openDicom(this._session, this.src, this.original))
    if (this.modality === Modality.XA) {
      const arranged = await arrange()
      this.splitPlanes(arranged)
      return () => new CsDicomRendererStore(arranged, this.viewError)
    }
    const single = files.map(content => ({ content, frames: 1 }))
    return () => new CsDicomRendererStore(single, this.viewError, arrange, ahead?.takeFirst())
  }

  /** Each of two views that were taken together becomes a source of its own, in place of this one. */
  private splitPlanes(files: readonly PlaneFile[]) {
    const isNeeded = !this.destroyed && files.some(({ plane }) => plane)
    if (isNeeded) this._session.viewerStore.board.part.splitSeries(this.src.id, files)
  }

  @bind override destroy() {
    super.destroy()
    this.ahead?.drop()
  }
}
