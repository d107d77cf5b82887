import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'

/** The page's containers, by their element ids. */
export enum PortalTarget {
  Communication = 'communication',
  Notification = 'notification',
  DocumentsSlider = 'documentsSlider',
  Menu = 'menu',
  Header = 'header',
  Debug = 'debug',
  Modal = 'modal',
  Actions = 'actions',
  FullScreenLoader = 'fullScreenLoader',
  Call = 'call',
  Wysiwyg = 'wysiwyg',
  CtxMenu = 'ctxMenu',
}

type Props = { target: PortalTarget; element?: Element | null; children: ReactNode }

/** Renders into a container of the page, or into the given element. */
export function Portal({ target, element, children }: Props) {
  return createPortal(children, element ?? document.getElementById(target) ?? document.body)
}
