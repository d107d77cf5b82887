import { Dialog as Layer } from '@ariakit/react/dialog'
import { type ReactNode, useId, useRef, useState } from 'react'
import { t } from '../../texts'
import styles from './Dialog.module.css'
import { findFirst, hasKeyboard } from './first-field'
import { QidoButton } from './QidoButton'

type Props = {
  title: string
  /** Large ones have tabs or a form, small ones say or ask one thing. */
  size?: 'large' | 'form' | 'small'
  hasCloseButton?: boolean
  onClose: () => void
  children?: ReactNode
  footer?: ReactNode
  icon?: ReactNode
}

/** What opened the dialog may go together with it, such as the row of what was deleted. */
function goOn(opener: HTMLElement | null, hadFocus: boolean) {
  const frame = window.frameElement
  if (frame && frame.ownerDocument.activeElement !== frame) return false // somebody writes in the window around the page
  const below = [...document.querySelectorAll<HTMLElement>('[role=dialog]')].at(-1)
  if (!opener) (below ?? (hadFocus ? findFirst(document.body) : null))?.focus()
  return opener !== null
}

export function Dialog({ title, size = 'small', hasCloseButton = true, onClose, children, footer, icon }: Props) {
  const titleId = useId()
  const first = useRef<HTMLElement>(null)
  const [hadFocus] = useState(() => document.activeElement !== document.body)
  return (
    <Layer
      open
      onClose={onClose}
      hideOnInteractOutside={false}
      preventBodyScroll={false}
      getPersistentElements={() => document.querySelectorAll('.Toastify')}
      initialFocus={first}
      autoFocusOnHide={opener => goOn(opener, hadFocus)}
      backdrop={false}
      render={box => (
        <div className={styles.veil}>
          <div {...box} />
        </div>
      )}
      ref={box => {
        first.current = (hasKeyboard() && box?.querySelector<HTMLElement>('[data-first]')) || box
      }}
      aria-modal="true"
      aria-labelledby={titleId}
      className={`${styles.box} ${styles[size]}`}
    >
      {/* Ariakit would add a hidden button with an English name to what has none that is marked so. */}
      <header data-dialog-dismiss="">
        {icon}
        <h2 id={titleId}>{title}</h2>
        {hasCloseButton && (
          <QidoButton fillMode="flat" startIcon="times" aria-label={t('buttons.close')} onClick={onClose} />
        )}
      </header>
      {children}
      {footer && <footer>{footer}</footer>}
    </Layer>
  )
}
