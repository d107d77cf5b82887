/*
 * Puts the user picker into a full-height modal; closing the modal itself calls onClose alone,
 * without the onConfirm that the picker's cancel adds.
 */
import { Modal } from '../../UI/Modal/Modal'
import { AssignUser, type AssignUserProps } from './AssignUser'
import styles from './AssignUser.module.css'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function AssignUserModal(props: AssignUserProps) {
  return (
    <Modal fullHeight label={props.title} boxClassName={styles.modal} onClose={props.onClose}>
      <AssignUser {...props} />
    </Modal>
  )
}
