import { bind, log } from 'src/core/decorators'
import { FileOpener } from 'src/core/plugins/file-opener'
import { NATIVE_FILE_URL_MARKER } from 'src/storage/media/addresses'
import { ViewerSrc } from './viewer-src'

/** Sound and film. */
export class ViewerPlayerStore extends ViewerSrc {
  override readonly canZoom = false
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
