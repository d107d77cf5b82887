import { computedStruct } from 'mobx'
import { bind } from 'src/core/base/decorators'
import { SortedThumbType } from 'src/core/viewer/viewer-sources'
import type { ViewerBoard } from './viewer-board'

const SERIES_TYPES = [SortedThumbType.Series, SortedThumbType.DicomBiPlane]

/** Steps through what is on show, in the order of the strip; the active tile shows where they lead. */
export class StripPaging {
  constructor(private readonly board: ViewerBoard) {}

  /** What stands before and after the active source. */
  @computedStruct get cPagedSrc(): { previousId?: string; nextId?: string } {
    const { cActiveSrc, cOrder } = this.board
    const place = cActiveSrc ? cOrder.indexOf(cActiveSrc.id) : -1
    return place < 0 ? {} : { previousId: cOrder[place - 1], nextId: cOrder[place + 1] }
  }

  private show(id: string | undefined) {
    if (id) void this.board.showInTile(id)
  }

  @bind openFirstSeriesInStudy(studyId: string) {
    const { cSortedThumbs } = this.board
    const head = cSortedThumbs.findIndex(({ id, study }) => study && id === studyId)
    this.show(cSortedThumbs[head + 1].id)
  }

  @bind moveNext() {
    this.show(this.cPagedSrc.nextId)
  }
  @bind movePrev() {
    this.show(this.cPagedSrc.previousId)
  }

  @bind moveNextSeries() {
    this.moveSeries(1)
  }
  @bind movePrevSeries() {
    this.moveSeries(-1)
  }
  /** Past reports and files. */
  private moveSeries(step: 1 | -1) {
    const { cActiveSrc, cSortedThumbs } = this.board
    const series = cSortedThumbs.filter(({ type }) => SERIES_TYPES.includes(type)).map(({ id }) => id)
    const place = series.indexOf(cActiveSrc?.id ?? '')
    if (place >= 0) this.show(series[place + step])
  }
}
