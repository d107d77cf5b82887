import { MenuItem } from '@ariakit/react/menu'
import { Fragment } from 'react'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { hasFocusAround } from 'src/components/UI/use-borrowed-focus'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'
import { VIEWER_LAYOUTS } from 'src/core/viewer/viewer-sources'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { VIEWER_3D_LAYOUTS, ViewerAction, type ViewerBind, ViewerMouseTool } from 'src/core/viewer/viewer-tools'
import styles from './ToolMenu.module.css'

type Props = {
  label: TextKey
  icon: IconName
  binds: readonly ViewerBind[]
  /** One of the group's tools is on the pointer. */
  isActive?: boolean
  isOn: (bind: ViewerBind) => boolean
  /** Why nothing in it can be chosen. */
  reason?: string
  onChoose: (bind: ViewerBind) => void
  /** A press on the glyph; else that opens the menu, as it always does under a finger. */
  onPress?: () => void
}

const TOOLS: readonly ViewerBind[] = Object.values(ViewerMouseTool)
/** One of them is on at a time. */
const CHOICES = [...TOOLS, ...Object.keys(VIEWER_LAYOUTS), ...VIEWER_3D_LAYOUTS]
const SWITCHES: readonly ViewerBind[] = [
  ViewerAction.CtrstInvert,
  ViewerAction.MoveCinePlay,
  ViewerAction.MiscToggleLabel,
  ViewerAction._3dReferenceLines,
  ViewerAction._3dCrossLines,
]

/** What stays on the pointer, and what is done at once: a line parts them. */
const isParted = (binds: readonly ViewerBind[], i: number) =>
  i > 0 && TOOLS.includes(binds[i - 1]) && !TOOLS.includes(binds[i])

/** Tools in a row under their glyph. One line of text names the group, then the tool that is pointed at. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ToolMenu({ label, icon, binds, isActive, isOn, reason, onChoose, onPress }: Props) {
  const t = useTranslation()
  const roleOf = (bind: ViewerBind) => {
    if (CHOICES.includes(bind)) return { role: 'menuitemradio', 'aria-checked': isOn(bind) }
    return SWITCHES.includes(bind) ? { role: 'menuitemcheckbox', 'aria-checked': isOn(bind) } : {}
  }
  return (
    <PopupActions
      horizontal
      showOnHover={!Environment.isMobileOs}
      getPopupClassName={() => styles.tray}
      className={styles.slot}
      renderOpener={(isOpen, toggle) => (
        <Button
          icon={icon}
          label={t(label)}
          opens="menu"
          expanded={isOpen}
          active={isActive}
          className={isOpen ? styles.open : undefined}
          onClickEvent={Environment.isMobileOs || !onPress ? toggle : undefined}
          onClick={onPress}
        />
      )}
    >
      {() => (
        <>
          {binds.map((bind, i) => (
            <Fragment key={bind}>
              {isParted(binds, i) && <hr className={styles.line} />}
              <MenuItem
                {...roleOf(bind)}
                tabIndex={-1}
                className={styles.tool}
                disabled={reason !== undefined}
                accessibleWhenDisabled
                focusOnHover={({ currentTarget }) => hasFocusAround(currentTarget)}
                onClick={() => onChoose(bind)}
              >
                <Icon name={VIEWER_BINDS[bind].icon} size={24} />
                <span className={styles.name}>{t(VIEWER_BINDS[bind].label)}</span>
              </MenuItem>
            </Fragment>
          ))}
          <span className={classNames(styles.group, reason && styles.reason)}>{reason ?? t(label)}</span>
        </>
      )}
    </PopupActions>
  )
}
