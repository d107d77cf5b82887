import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { AttachmentType } from 'src/core/media/file-types'
import { FileOpener } from 'src/core/plugins/file-opener'
import { fetchRange, NATIVE_FILE_URL_MARKER } from 'src/storage/media/addresses'
import { ViewerSrc } from './viewer-src'

/** Sound and film. */
export class ViewerPlayerStore extends ViewerSrc {
  override readonly canZoom = false

  /** An iPhone serves stored files as pages, of which its player takes no sound. Films go to the device's own player. */
  protected override async load() {
    const { srcs, size, type, attachmentType } = this.src
    const [source] = srcs
    if (!Environment.isIosApp || attachmentType !== AttachmentType.Audio || typeof source !== 'string') {
      return super.load()
    }
    const sound = await fetchRange(source, 0, size)
    if (this.destroyed) return
    if (sound) this.setUrl(this.toAddress(new Blob([sound], { type })))
    else this.viewError()
  }

  /** Some films only the device's own player can show. */
  @bind @log() async openExternalPlayer(): Promise<void> {
    const [source] = this.src.srcs
    const [, path] = typeof source === 'string' ? source.split(NATIVE_FILE_URL_MARKER) : []
    try {
      if (!path) throw new Error('It lies in no file of the device')
      await FileOpener.open({ filePath: decodeURIComponent(path), contentType: this.src.type, openWithDefault: true })
    } catch (error) {
      console.warn('The device does not play a film either', error)
      this.viewError()
    }
  }
}
