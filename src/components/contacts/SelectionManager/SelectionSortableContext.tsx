import { useDroppable } from '@dnd-kit/core'
import { SortableContext } from '@dnd-kit/sortable'
import type { ReactNode } from 'react'
import type { ListType } from 'src/core/records/record-enums'
import { rowStrategy } from './row-strategy'

type Props = {
  listType: ListType
  /** The ids of the addressees, in their order. */
  items: readonly string[]
  onClick?: () => void
  children: ReactNode
  className?: string
}

/** The area of one list: addressees are dropped on it and sorted in it. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function SelectionSortableContext({ listType, items, onClick, children, className }: Props) {
  const { setNodeRef } = useDroppable({ id: listType })
  return (
    <SortableContext id={listType} items={[...items]} strategy={rowStrategy}>
      <div ref={setNodeRef} className={className} onClick={onClick}>
        {children}
      </div>
    </SortableContext>
  )
}
