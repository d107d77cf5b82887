import {
  DndContext,
  type DragCancelEvent,
  type DragEndEvent,
  type DragStartEvent,
  PointerSensor,
  pointerWithin,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { SortableContext, type SortingStrategy } from '@dnd-kit/sortable'
import type { ReactNode } from 'react'
import { DRAG_DISTANCE, QUIET_DRAG } from './quiet-drag'

type Props = {
  children: ReactNode
  items: readonly string[]
  strategy: SortingStrategy
  onDragStart?: (event: DragStartEvent) => void
  onDragCancel?: (event: DragCancelEvent) => void
  onDragEnd?: (event: DragEndEvent) => void
}

/** A sortable list; what is let go beside it stays where it was. A pointer or a finger drags only after it has moved a little, so that a click stays a click. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DragContext({ children, items, strategy, ...handlers }: Props) {
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: DRAG_DISTANCE } }))
  return (
    <DndContext sensors={sensors} collisionDetection={pointerWithin} accessibility={QUIET_DRAG} {...handlers}>
      <SortableContext items={[...items]} strategy={strategy}>
        {children}
      </SortableContext>
    </DndContext>
  )
}
