/*
 * Draws one element that is both a row of the outer menu and the button of an inner one:
 * MenuButton is rendered as a MenuItem, and a menu store of its own links it to the rows beside
 * it. Those rows are mounted only while the submenu is open.
 */
import { Menu, MenuButton, MenuItem, useMenuStore } from '@ariakit/react/menu'
import type { ReactNode } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { Icon, type IconName } from '../Icon/Icon'
import floating from '../PopupActions/FloatActions.module.css'
import text from '../theme/text.module.css'
import styles from './ActionButton.module.css'

type Props = { text: string; icon?: IconName; disabled?: boolean; children: ReactNode }

/** A row of a menu that opens further rows beside it. */
export function ActionSubmenu({ text: label, icon, disabled, children }: Props) {
  // Opens towards the end of the line: to the right when the reading direction is 1, otherwise to
  // the left.
  const menu = useMenuStore({ placement: getReadingDirection() === 1 ? 'right-start' : 'left-start' })
  return (
    <>
      <MenuButton store={menu} disabled={disabled} accessibleWhenDisabled className={styles.row} render={<MenuItem />}>
        {icon && <Icon name={icon} size={20} />}
        <span className={styles.text}>
          <span className={text.cut}>{label}</span>
        </span>
        <Icon name="arrowRight" size={16} />
      </MenuButton>
      <Menu
        store={menu}
        fixed
        overlap
        fitViewport
        unmountOnHide
        hideOnEscape={false} // the menu around it closes with all that belongs to it
        overflowPadding={8}
        shift={-4}
        className={floating.submenu}
      >
        {children}
      </Menu>
    </>
  )
}
