/*
 * Reads the documents out of a series and keeps one address for each in `oUrls`, in place of the
 * base class's loading.
 */
import { actionBound, observableRef } from 'mobx'
import { ViewerSrc } from './viewer-src'

/** The documents of a series, which are packed like its images. */
export class ViewerDicomPdfStore extends ViewerSrc {
  @observableRef accessor oUrls: readonly string[] = []

  protected override async load() {
    try {
      const [{ readDicomFiles }, { readDocuments }] = await Promise.all([
        import('./open-dicom'),
        import('src/imaging/files/read-documents'),
      ])
      const documents = await readDocuments(await readDicomFiles(this._session, this.src))
      // The store may have been destroyed during the awaits above; then no addresses are made that
      // nobody would use.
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
