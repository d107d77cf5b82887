import { type ReactNode, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import { t } from '../../texts'
import styles from './Dialog.module.css'
import { useTopLayer } from './layers'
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

export function Dialog({ title, size = 'small', hasCloseButton = true, onClose, children, footer, icon }: Props) {
  const layer = useRef<HTMLDivElement>(null)
  const titleId = useId()
  useTopLayer(layer)
  return createPortal(
    <div
      ref={layer}
      className={styles.veil}
      onKeyDown={event => {
        event.stopPropagation()
        if (event.key === 'Escape') onClose()
      }}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={`${styles.box} ${styles[size]}`}
      >
        <header>
          {icon}
          <h2 id={titleId}>{title}</h2>
          {hasCloseButton && (
            <QidoButton fillMode="flat" startIcon="times" aria-label={t('buttons.close')} onClick={onClose} />
          )}
        </header>
        {children}
        {footer && <footer>{footer}</footer>}
      </div>
    </div>,
    document.body,
  )
}
