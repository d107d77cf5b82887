/*
 * Asks, before a company goes on without administrators, whether to choose some now or continue
 * anyway. It keeps no state: both buttons only call back, so the parent decides what follows and
 * must take the dialog away itself.
 */
import { Button, ButtonTheme } from '../UI/Button/Button'
import controls from '../UI/ConfirmControls/ConfirmControls.module.css'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { classNames } from '../UI/class-names'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'

/**
 * `onChoose` belongs to the primary button, `onGoOn` to the secondary one.
 */
type Props = { onChoose: () => void; onGoOn: () => void }

/** A company without administrators can't take anybody in. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function NoAdminsModal({ onChoose, onGoOn }: Props) {
  const t = useTranslation()
  return (
    <ConfirmModal
      info
      title={t('modal.no_admin_assigned_info_title')}
      description={t('modal.no_admin_assigned_info_desc')}
    >
      <div className={classNames(controls.controls, styles.told)}>
        <Button theme={ButtonTheme.Secondary} onClick={onGoOn}>
          {t('buttons.go_on_without')}
        </Button>
        <Button onClick={onChoose}>{t('buttons.choose_now')}</Button>
      </div>
    </ConfirmModal>
  )
}
