import { PointerSensor } from '@dnd-kit/core'
import type { PointerEvent } from 'react'

type Press = Pick<PointerEvent['nativeEvent'], 'isPrimary' | 'button' | 'target'>

/** Buttons and glyphs act by themselves. */
const isInteractiveElement = (target: EventTarget | null) =>
  target instanceof Element && target.closest('button, svg') !== null

export const startsDrag = ({ isPrimary, button, target }: Press) =>
  isPrimary && button === 0 && !isInteractiveElement(target)

/** Drags an addressee by anything but its buttons. */
export class SelectionPointerSensor extends PointerSensor {
  static override activators = [
    { eventName: 'onPointerDown' as const, handler: ({ nativeEvent }: PointerEvent) => startsDrag(nativeEvent) },
  ]
}
