/*
 * Lays the available panels out side by side, each in a cell with its content, the questions over
 * it and a handle for resizing. A cell hands its DOM element to panelsStore, which then sets the
 * widths on these elements, past React. The handles do no reckoning of widths: they only tell the
 * store which panel is meant and where the pointer is or how far a key moves the border.
 */
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect } from 'react'
import { useSession } from 'src/components/contexts'
import { Icon } from 'src/components/UI/Icon/Icon'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { PANELS } from 'src/stores/panels/panels'
import type { PanelsStore } from 'src/stores/panels/panels-store'
import { PanelRenderer } from '../PanelRenderer/PanelRenderer'
import { Questions } from '../Questions/Questions'
import { PANEL_COMPONENTS, preparePanels } from '../registry'
import styles from './ResizablePanels.module.css'
import { UnfinishedPanel } from './UnfinishedPanel'

/** The row of panels. The store writes the cells' widths itself. */
export const ResizablePanels = observer(function ResizablePanels() {
  const { panelsStore } = useSession()
  const { cAvailablePanels, cAvailableSlots, oFullscreenPanel, applyPanelsWidth } = panelsStore
  useEffect(preparePanels, [])
  // The lists and the fullscreen panel are dependencies only so that the widths are applied again
  // when one of them changes. It has to be a layout effect: the cells' refs are set by then, and
  // the browser has not painted yet.
  useLayoutEffect(applyPanelsWidth, [applyPanelsWidth, cAvailablePanels, cAvailableSlots, oFullscreenPanel])
  return (
    <div className={styles.row}>
      {cAvailablePanels.map(panel => (
        <Cell key={panel} panel={panel} panelsStore={panelsStore} />
      ))}
    </div>
  )
})

type CellProps = { panel: PanelId; panelsStore: PanelsStore }

const Cell = observer(function Cell({ panel, panelsStore }: CellProps) {
  const t = useTranslation()
  const Panel = PANEL_COMPONENTS[panel]
  const { name } = PANELS[panel]
  // The callback has to stay the same between renders, or React would call the old one with null
  // and the new one with the element each time. When the cell goes, null is stored, so the store
  // keeps no removed element.
  const register = useCallback(
    (element: HTMLElement | null) => {
      panelsStore.panelsState[panel].element = element
    },
    [panelsStore, panel],
  )
  return (
    <section ref={register} className={styles.cell} data-panel={panel} aria-label={name && t.text(name)}>
      <div className={styles.content}>
        <PanelRenderer panel={panel}>
          {Panel ? <Panel /> : <UnfinishedPanel panel={panel} />}
          <Questions over={panel} />
        </PanelRenderer>
      </div>
      <Handle panel={panel} panelsStore={panelsStore} />
    </section>
  )
})

const KEY_STEPS: Record<string, number | undefined> = { ArrowLeft: -16, ArrowRight: 16 }

const Handle = observer(function Handle({ panel, panelsStore }: CellProps) {
  const t = useTranslation()
  // A touch event may have no touches, and then x is undefined and no resizing starts.
  const start = (x: number | undefined) => x && panelsStore.startResizing(panel, x)
  const handleKeyDown = (event: KeyboardEvent) => {
    const step = KEY_STEPS[event.key]
    // Keys other than the two arrows have no step and do nothing. The factor turns the step round
    // with the direction of reading: where it is -1, ArrowRight gives 16 * -1 = -16.
    if (step) panelsStore.nudgeBorder(panel, step * getReadingDirection())
  }
  return (
    <button
      type="button"
      className={styles.handle}
      aria-label={t('buttons.resize_panel')}
      onMouseDown={event => start(event.clientX)}
      onTouchStart={event => start(event.touches[0]?.clientX)}
      onKeyDown={handleKeyDown}
    >
      <span className={styles.plate}>
        <Icon name="arrowLeft" />
        <Icon name="arrowRight" />
      </span>
    </button>
  )
})
