import { useSortable } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import type { CSSProperties, ReactNode } from 'react'
import { classNames } from '../../UI/class-names'
import styles from './SortableItem.module.css'

type Props = { id: string; children: ReactNode; className?: string; style?: CSSProperties }

/** One thing of a sortable list. While it is dragged its place stays empty; the list's overlay shows it. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function SortableItem({ id, children, className, style }: Props) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id })
  return (
    <div
      ref={setNodeRef}
      {...listeners}
      className={classNames(styles.item, isDragging && styles.dragged, className)}
      style={{ ...style, transform: CSS.Translate.toString(transform), transition }}
    >
      {children}
    </div>
  )
}
