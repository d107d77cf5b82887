import type { ReactNode } from 'react'
import { Icon } from '../UI/Icon/Icon'
import styles from './Profile.module.css'

type Props = { title: string; isOpen: boolean; onToggle: () => void; children: ReactNode }

/** A part of a profile; closed, only its title is there. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const FoldSection = ({ title, isOpen, onToggle, children }: Props) => (
  <section className={styles.section}>
    <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={onToggle}>
      {title}
      <Icon name={isOpen ? 'arrowUp' : 'arrowDown'} size={20} />
    </button>
    {isOpen && children}
  </section>
)
