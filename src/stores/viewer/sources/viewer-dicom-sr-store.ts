/*
 * Reads each file of a series into a report and sets them together in `oReports`, in place of the
 * base class's loading.
 */
import { actionBound, observableRef } from 'mobx'
import type { SrDocument } from 'src/imaging/reports/sr-document'
import { ViewerSrc } from './viewer-src'

/** The structured reports of a series; the view turns them into documents in the user's language. */
export class ViewerDicomSrStore extends ViewerSrc {
  override readonly canZoom = false
  @observableRef accessor oReports: readonly SrDocument[] = []

  protected override async load() {
    try {
      // Imported inside the `try`, so a module that fails to load also ends in `viewError`.
      const [{ readDicomFiles }, { readReport }] = await Promise.all([
        import('./open-dicom'),
        import('src/imaging/reports/read-reports'),
      ])
      const files = await readDicomFiles(this._session, this.src)
      // One unreadable file rejects them all, and `oReports` stays as it was.
      this.setReports(await Promise.all(files.map(readReport)))
    } catch (error) {
      console.error('A report can not be shown', error)
      this.viewError()
    }
  }

  @actionBound private setReports(reports: readonly SrDocument[]) {
    this.oReports = reports
  }
}
