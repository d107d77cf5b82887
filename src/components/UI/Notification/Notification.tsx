import type { ReactNode } from 'react'
import { NotificationType } from 'src/core/failures/error-queues'
import { Button } from '../Button/Button'
import { classNames } from '../class-names'
import { ConfirmModal } from '../ConfirmModal/ConfirmModal'
import { Icon } from '../Icon/Icon'
import { Portal, PortalTarget } from '../Portal/Portal'
import { useSettled } from '../use-settled'
import { useTranslation } from '../use-translation'
import styles from './Notification.module.css'

type Props = {
  type?: NotificationType
  /** A bar across the top of the window in place of a dialog. */
  isFlash?: boolean
  /** The message, translated. */
  children?: ReactNode
  /** How many bars come after this one. */
  waiting?: number
  onClose?: () => void
}

/** Errors have the bar's own look. */
const LOOK: Partial<Record<NotificationType, string>> = {
  [NotificationType.Warning]: styles.warning,
  [NotificationType.Info]: styles.info,
}

export function Notification({ type = NotificationType.Error, isFlash, children, waiting = 0, onClose }: Props) {
  const t = useTranslation()
  const isSettled = useSettled(children, children)
  if (!isFlash) {
    const close = onClose && (() => isSettled && onClose())
    return (
      <ConfirmModal
        className={styles.dialog}
        error={type === NotificationType.Error}
        warning={type === NotificationType.Warning}
        info={type === NotificationType.Info}
        description={children}
        pseudoDisabled={!isSettled}
        onCancel={close}
        onConfirm={close}
      />
    )
  }
  return (
    <Portal target={PortalTarget.Notification}>
      {/* The close button has no action of its own: its click closes the bar like any other. */}
      <div role="alert" className={classNames(styles.bar, LOOK[type])} onClick={() => onClose?.()}>
        <span className={styles.disc}>
          {type === NotificationType.Info ? (
            <Icon name="information" size={20} />
          ) : (
            <Icon name="exclamationMark" size={16} />
          )}
        </span>
        <div className={styles.message}>{children}</div>
        {waiting > 0 && <span className={styles.waiting}>{t('content.labels.more_notices', { count: waiting })}</span>}
        <Button icon="times" iconSize={20} label={t('buttons.close')} className={styles.close} />
      </div>
    </Portal>
  )
}
