/*
 * Unpacks the archive of a series and offers an address for each document in it, or the error view
 * when that fails.
 */
import { actionBound, observableRef } from 'mobx'
import { readContent } from './read-content'
import { ViewerSrc } from './viewer-src'

/** The documents of a series, which are packed like its images. */
export class ViewerDicomPdfStore extends ViewerSrc {
  @observableRef accessor oUrls: readonly string[] = []

  protected override async load() {
    try {
      const [archive, { readDocuments }] = await Promise.all([
        readContent(this._session, this.src),
        import('src/imaging/read-documents'),
      ])
      // Sends a missing archive down the same path as an unreadable one.
      if (!archive) throw new Error('It is gone')
      const documents = await readDocuments(archive)
      // No addresses are made for a store destroyed during the reading.
      if (!this.destroyed) this.setUrls(documents.map(this.toAddress))
    } catch (error) {
      console.error('A document of a study can not be shown', error)
      this.viewError()
    }
  }

  @actionBound private setUrls(urls: readonly string[]) {
    this.oUrls = urls
  }
}
