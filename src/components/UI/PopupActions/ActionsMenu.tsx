import { MenuList, useMenuStore } from '@ariakit/react/menu'
import type { ComponentProps, KeyboardEvent } from 'react'

type Props = ComponentProps<'div'> & { onClose: () => void }

/** Gives the rows of a popup the keys and roles of a menu. Choosing a row closes it. */
export function ActionsMenu({ onClose, ...box }: Props) {
  const menu = useMenuStore({ parent: null, open: true, setOpen: isOpen => isOpen || onClose(), focusLoop: true })
  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // The focus is back at the opener before the browser moves it on from there.
    if (event.key === 'Tab') onClose()
    else box.onKeyDown?.(event)
  }
  return <MenuList store={menu} {...box} onKeyDown={handleKeyDown} />
}
