/*
 * Puts the call list into a modal that is marked as coming by itself, and passes the same callback
 * to the modal and to the Escape hook.
 */
import { useRef } from 'react'
import { useEscape } from 'src/components/UI/ConfirmControls/use-escape'
import { Modal } from 'src/components/UI/Modal/Modal'
import { useTranslation } from 'src/components/UI/use-translation'
import { CallsList } from './CallsList'
import styles from './CallsList.module.css'

/** The caller board where its panel is out of sight. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function CallsListModal({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  // Marks the element around the list for the Escape hook; it is null until the first draw is in
  // place.
  const list = useRef<HTMLDivElement>(null)
  useEscape(list, onClose)
  return (
    <Modal
      comesByItself
      label={t('buttons.caller_board')}
      className={styles.overlay}
      boxClassName={styles.dialog}
      onClose={onClose}
    >
      <div ref={list}>
        <CallsList />
      </div>
    </Modal>
  )
}
