/*
 * Draws one button per available panel, without the placeholder, in a strip that the wheel scrolls
 * sideways. The panels store supplies both the list and the set of visible panels. A click goes
 * back to it through togglePanel, and the observer draws the changed state. The badge is looked up
 * with the same visibility flag as the button, so opening a panel can also take its badge away.
 */
import { observer } from 'mobx-react-lite'
import type { RefObject, WheelEvent } from 'react'
import { Button } from 'src/components/UI/Button/Button'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { formatBadgeCount } from 'src/components/UI/Indicator/format-badge-count'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { useTranslation } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/base/panel-id'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { PANELS } from 'src/stores/panels/panels'
import type { SessionStore } from 'src/stores/session/session-store'
import styles from './Header.module.css'
import { getOpenerBadge } from './opener-badges'

/**
 * Without an auth store the comparison fails, and the Auth panel keeps its icon from PANELS like
 * the others.
 */
const iconOf = (panel: PanelId, { _root }: SessionStore): IconName =>
  panel === PanelId.Auth && _root.oAuthStore?.oAuthMode === AuthMode.Register ? 'registration' : PANELS[panel].icon

/**
 * The ref lands on the inner nav, not on the div that scrolls, so its holder can measure the strip
 * and reach the container as its parent.
 */
type Props = { session: SessionStore; ref: RefObject<HTMLElement | null> }

export const PanelOpeners = observer(function PanelOpeners({ session, ref }: Props) {
  const t = useTranslation()
  const { cAvailablePanels, oVisiblePanels, togglePanel } = session.panelsStore
  // A plain wheel turns one way only, and there is no scroll bar to drag.
  const scroll = ({ currentTarget, deltaY }: WheelEvent) => {
    // currentTarget is the div with the handler, whichever button the pointer is over. The browser
    // keeps scrollLeft within its ends.
    currentTarget.scrollLeft += deltaY
  }
  return (
    <div className={styles.openers} onWheel={scroll}>
      <nav ref={ref} className={styles.strip}>
        {cAvailablePanels
          .filter(panel => panel !== PanelId.Placeholder)
          .map(panel => {
            const isVisible = oVisiblePanels.has(panel)
            // A badge may come without a count, as for a hidden call: its indicator then has no
            // number in it.
            const badge = getOpenerBadge(panel, session, isVisible)
            return (
              <Button
                key={panel}
                icon={iconOf(panel, session)}
                tooltipText={t.text(PANELS[panel].name)}
                active={isVisible}
                pressed={isVisible}
                className={styles.opener}
                indicator={
                  badge && (
                    <Indicator communication blinking={badge.blinking}>
                      {badge.count && formatBadgeCount(badge.count)}
                    </Indicator>
                  )
                }
                onClick={() => togglePanel(panel)}
              />
            )
          })}
      </nav>
    </div>
  )
})
