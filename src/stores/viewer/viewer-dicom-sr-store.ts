/*
 * Reads the structured reports out of a series' archive and keeps them as data for the view, or
 * shows the error view when reading fails.
 */
import { actionBound, observableRef } from 'mobx'
import type { SrDocument } from 'src/imaging/sr-document'
import { readContent } from './read-content'
import { ViewerSrc } from './viewer-src'

/** The structured reports of a series; the view turns them into documents in the user's language. */
export class ViewerDicomSrStore extends ViewerSrc {
  override readonly canZoom = false
  /**
   * Stays empty until the whole archive has been read, and also after a failure.
   */
  @observableRef accessor oReports: readonly SrDocument[] = []

  protected override async load() {
    try {
      const [archive, { readReports }] = await Promise.all([
        readContent(this._session, this.src),
        import('src/imaging/read-reports'),
      ])
      // Without an archive there is nothing to parse, so it ends in the catch below.
      if (!archive) throw new Error('It is gone')
      this.setReports(await readReports(archive))
    } catch (error) {
      console.error('A report can not be shown', error)
      this.viewError()
    }
  }

  @actionBound private setReports(reports: readonly SrDocument[]) {
    this.oReports = reports
  }
}
