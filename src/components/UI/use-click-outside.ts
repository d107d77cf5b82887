import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'

/** Marks layers that belong to a control elsewhere, such as a date box's calendar: a press there is no press outside. */
export const OWN_LAYER_CLASS = 'ownLayer'

/** Calls back for a press outside the watched element; give the first reference to it, the second to what is spared. */
export function useClickOutside<W extends Element, I extends Element>(
  callback: (pressed: Element) => void,
  ignored?: RefObject<I | null>,
): [RefObject<W | null>, RefObject<I | null>] {
  const watched = useRef<W>(null)
  const fresh = useRef<I>(null)
  const spared = ignored ?? fresh

  const handlePress = useEffectEvent(({ target }: Event) => {
    if (!watched.current || !(target instanceof Element)) return
    if (watched.current.contains(target) || spared.current?.contains(target)) return
    if (!target.closest(`.${OWN_LAYER_CLASS}`)) callback(target)
  })
  useEffect(() => {
    document.addEventListener('mousedown', handlePress)
    document.addEventListener('touchstart', handlePress)
    return () => {
      document.removeEventListener('mousedown', handlePress)
      document.removeEventListener('touchstart', handlePress)
    }
  }, [])
  return [watched, spared]
}
