import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'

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
    if (!watched.current.contains(target) && !spared.current?.contains(target)) callback(target)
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
