/*
 * Shows as many buttons as fit in a row and moves the others into a menu. An observer turns the
 * size of the bar into a number of places, `splitButtons` divides the items by it, and each new
 * size divides them again.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { ActionButton } from '../ActionButton/ActionButton'
import { Button } from '../Button/Button'
import { classNames } from '../class-names'
import type { IconName } from '../Icon/Icon'
import { PopupActions } from '../PopupActions/PopupActions'
import { useTranslation } from '../use-translation'
import { splitButtons } from './split-buttons'
import styles from './FlexButtons.module.css'

/**
 * The icon is also the React key, so no two items of a bar may share one.
 */
export type FlexButton = {
  icon: IconName
  text: string
  active?: boolean
  /** A badge. */
  indicator?: ReactNode
  /**
   * Called from the bar and from the menu alike; the badge is drawn in the bar only.
   */
  onClick: () => void
}

/** A bar of buttons. What it has no room for goes into a menu, the last one first. */
export function FlexButtons({ items, className }: { items: readonly FlexButton[]; className?: string }) {
  const t = useTranslation()
  // State and not a ref: setting it renders again, and the effect then finds the element to
  // observe.
  const [bar, setBar] = useState<HTMLElement | null>(null)
  // 0 means not measured yet. No item is drawn until then, so the full row does not flash up
  // before it is cut.
  const [places, setPlaces] = useState(0)
  useEffect(() => {
    if (!bar) return
    // Takes each button to be as wide as the bar is high: 400 by 40 pixels give 10 places. A bar
    // narrower than its height still counts as one.
    const observer = new ResizeObserver(() => setPlaces(Math.max(1, Math.floor(bar.clientWidth / bar.clientHeight))))
    observer.observe(bar)
    return () => observer.disconnect()
  }, [bar])
  const { shown, hidden } = splitButtons(places ? items : [], places)
  return (
    <div ref={setBar} className={classNames(styles.bar, className)}>
      {shown.map(({ icon, text, active, indicator, onClick }) => (
        <Button
          key={icon}
          icon={icon}
          tooltipText={text}
          active={active}
          pressed={active}
          indicator={indicator}
          onClick={onClick}
        />
      ))}
      {hidden.length > 0 && (
        <PopupActions openerTooltipText={t('buttons.more_options')} openerActive={hidden.some(({ active }) => active)}>
          {() =>
            hidden.map(({ icon, text, active, onClick }) => (
              <ActionButton key={icon} icon={icon} checked={active} onClick={onClick}>
                {text}
              </ActionButton>
            ))
          }
        </PopupActions>
      )}
    </div>
  )
}
