import type { ReactNode } from 'react'
import { FloatActions } from '../PopupActions/FloatActions'
import { Portal, PortalTarget } from '../Portal/Portal'
import { useTranslation } from '../use-translation'

type Props = {
  /** Where the pointer is, in window coordinates. */
  at: { left: number; top: number }
  onClose: () => void
  children: ReactNode
}

/** A menu at the pointer. Whoever opens it keeps the place of the `contextmenu` event and forgets it in `onClose`. */
export function ContextMenu({ at: { left, top }, onClose, children }: Props) {
  const t = useTranslation()
  return (
    <Portal target={PortalTarget.CtxMenu}>
      <FloatActions actionsRect={{ left, top }} label={t('buttons.more_options')} onClose={onClose}>
        {children}
      </FloatActions>
    </Portal>
  )
}
