import './contact-book-icons.css'
import styles from './ContactBookIcon.module.css'

/** Icon n of the contact books; a book without one has the first. */
export const getContactBookIconClass = (icon?: number) => `${styles.icon} cb-icon-${icon || 1}`

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ContactBookIcon({ icon }: { icon?: number }) {
  return <span aria-hidden="true" className={getContactBookIconClass(icon)} />
}
