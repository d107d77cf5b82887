import { bind } from 'src/core/base/decorators'
import { ViewerCsSource } from './viewer-cs-source'

/** Photos and scans, with the tools of medical images. Until these are there, the browser shows the picture by itself. */
export class ViewerCsImageStore extends ViewerCsSource {
  protected async open() {
    await this.load()
    const url = this.oUrl
    if (!url) throw new Error('The picture is gone')
    const { CsPictureRenderer } = await import('./cs-picture-renderer')
    const { cPalettes } = this._session._root.themeStore
    const paper = `hsl(${cPalettes['static-text18']})` // dark letters on a transparent ground would be lost on film
    return () => new CsPictureRenderer(url, paper, this.showPlain)
  }

  /** The browser may be able to show it all the same. */
  @bind showPlain() {
    this._session.viewerStore.board.oPart?.showPlain(this.src.id)
  }
}
