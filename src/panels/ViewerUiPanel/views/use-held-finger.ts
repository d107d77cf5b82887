import { type TouchEvent, useEffect, useRef } from 'react'
import { followPress } from 'src/components/UI/long-press'

type Place = { clientX: number; clientY: number }

/** A finger is never quite still. */
const TREMBLE_PX = 10
const nothing = () => undefined

/** Phones have no second button: a finger that rests on something asks what can be done with it. */
export function useHeldFinger(onHeld: (place: Place) => void) {
  const held = useRef<{ place: Place; forget: () => void }>(undefined)
  const forget = () => held.current?.forget()
  useEffect(() => forget, [])
  return {
    onTouchStart({ touches }: TouchEvent) {
      forget()
      if (touches.length > 1) return
      const { clientX, clientY } = touches[0]
      const place = { clientX, clientY }
      const options = { onPress: nothing, onLongPress: () => onHeld(place), onLongPressEnd: nothing }
      held.current = { place, forget: followPress(() => options) }
    },
    onTouchMove({ touches }: TouchEvent) {
      const { place } = held.current ?? {}
      const { clientX, clientY } = touches[0]
      if (place && Math.hypot(clientX - place.clientX, clientY - place.clientY) > TREMBLE_PX) forget()
    },
  }
}
