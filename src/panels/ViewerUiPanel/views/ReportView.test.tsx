/*
 * Checks how large the letters of a report are and how many reports are rendered before somebody
 * scrolls. The second test writes DICOM reports, reads them back with the real parser and shows
 * them, while a stubbed IntersectionObserver lets it decide when the end comes into sight.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { SessionContext } from 'src/components/contexts'
import { DicomParserService } from 'src/imaging/files/dicom-parser-service'
import { DICOM_TAGS } from 'src/imaging/files/dicom-tags'
import { writeDicom } from 'src/imaging/files/test-dicom'
import { content, REPORT } from 'src/imaging/reports/test-report'
import type { SessionStore } from 'src/stores/session/session-store'
import type { ViewerDicomSrStore } from 'src/stores/viewer/sources/viewer-dicom-sr-store'
import { getFontScale, ReportView } from './ReportView'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

// Below 320 and above 1080 pixels the scale stays put. In between it grows evenly: 700 is (700 -
// 320) / 760 = 0.5 of the way, so 1 + 0.5 × 0.35 = 1.175.
test.each([
  [200, 1],
  [320, 1],
  [700, 1.175],
  [1080, 1.35],
  [2560, 1.35],
])('in a tile of %i px letters are %f times as large', (width, scale) => {
  expect(getFontScale(width)).toBeCloseTo(scale)
})

test('of many long reports, the later ones come when somebody gets to them', async () => {
  let reachEnd = () => {}
  class Observer {
    observe() {}
    disconnect() {}
  }
  class SightObserver extends Observer {
    constructor(tell: (entries: object[]) => void) {
      super()
      // The view makes a new observer after more reports were added, so this always points to the
      // latest one. `act` lets the render finish before the articles are counted.
      reachEnd = () => act(() => tell([{ isIntersecting: true }]))
    }
  }
  // Both have to be in place before the render, whose effects create them.
  vi.stubGlobal('ResizeObserver', Observer)
  vi.stubGlobal('IntersectionObserver', SightObserver)
  const read = async (lines: number) => {
    const service = new DicomParserService()
    const text = content('TEXT', 'Report', {
      [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', `${'a'.repeat(20_000)}\n`.repeat(lines)],
    })
    await service.parse(new Blob([writeDicom({ ...REPORT, ...text })]))
    return service.parseSR()
  }
  // Long reports between short ones show that lines are counted, not reports.
  const oReports = [await read(1), await read(99), await read(99), await read(1), await read(1)]
  const store = { oReports, registerControls: () => () => {} } as unknown as ViewerDicomSrStore
  const session = { userSettingsStore: { oUse24HourTime: true } } as SessionStore
  render(
    <SessionContext value={session}>
      <ReportView source={{ name: 'SR' } as never} store={store} tile={'Tile1' as never} />
    </SessionContext>,
  )
  const counts = [0, 1, 2].map(steps => {
    // The first count is taken before anything is reached.
    if (steps) reachEnd()
    return screen.getAllByRole('article').length
  })
  // The second report passes the first limit, the third alone passes the next, and the last two
  // are short enough to come together.
  expect(counts).toEqual([2, 3, 5])
})
