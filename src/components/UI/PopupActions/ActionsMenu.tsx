import { MenuList, useMenuStore } from '@ariakit/react/menu'
import type { ComponentProps, KeyboardEvent } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'

type Props = ComponentProps<'div'> & { onClose: () => void; horizontal?: boolean }

/** Gives the rows of a popup the keys and roles of a menu. Choosing a row closes it. */
export function ActionsMenu({ onClose, horizontal, ...box }: Props) {
  const menu = useMenuStore({
    parent: null,
    open: true,
    setOpen: isOpen => isOpen || onClose(),
    defaultActiveId: null,
    focusLoop: true,
    orientation: horizontal ? 'horizontal' : 'vertical',
    rtl: getReadingDirection() === -1,
  })
  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // The focus is back at the opener before the browser moves it on from there.
    if (event.key === 'Tab') onClose()
    else box.onKeyDown?.(event)
  }
  return <MenuList store={menu} {...box} onKeyDown={handleKeyDown} />
}
