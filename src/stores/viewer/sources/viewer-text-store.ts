import { actionBound, observable } from 'mobx'
import { Environment } from 'src/core/environment/environment'
import { decodeText } from 'src/core/media/text-preview'
import { MediaService } from 'src/storage/media-service'
import { ViewerSrc } from './viewer-src'

const KIB = 1024

/** The start of a text file: however long it is, no more of it is read. */
export class ViewerTextStore extends ViewerSrc {
  override readonly canZoom = false
  @observable accessor oText = ''
  /** There is more of it in the file. */
  @observable accessor oIsCut = false

  protected override async load() {
    const [source] = this.src.srcs
    if (!source) return this.viewError()
    const length = (Environment.isMobileOs ? 4 : 16) * KIB
    const start =
      typeof source === 'string' ? await MediaService.fetchRange(source, 0, length) : source.slice(0, length)
    const text = start && decodeText(new Uint8Array(await start.arrayBuffer()))
    if (text) this.setText(text, start.size === length && this.src.size > length)
    else this.viewError()
  }

  @actionBound private setText(value: string, isCut: boolean) {
    this.oText = value
    this.oIsCut = isCut
  }
}
