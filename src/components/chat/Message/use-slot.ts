import { useLayoutEffect, useState } from 'react'

/**
 * An element for a portal into a message's text, as long as the component is there. The place itself would keep the
 * hundred listeners that React adds to each portal.
 */
export function useSlot(place: HTMLElement): HTMLElement {
  const [slot] = useState(() => document.createElement('span'))
  useLayoutEffect(() => {
    place.append(slot)
    return () => slot.remove()
  }, [place, slot])
  return slot
}
