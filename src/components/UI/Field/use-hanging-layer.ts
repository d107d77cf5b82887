import { type RefObject, useLayoutEffect, useRef } from 'react'

const EDGE = 8
/** With less room below, the field is brought to the middle first. */
const MIN_ROOM = 260

/**
 * Hangs a layer on the line of its field. Dialogs and scroll areas would cut off what is merely placed below, so it has
 * a fixed position; the style sheet reads its measures from --width and --room. With Ariakit's popover, opening a list
 * would take twice the work.
 */
export function useHangingLayer(): RefObject<HTMLDivElement | null> {
  const layer = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = layer
    const holder = current?.parentElement
    if (!current || !holder) return

    const { style } = current
    style.left = style.top = '0px'
    const place = () => {
      // Fixed elements count from the window, or from a panel that answers to its own width. Everything is read before
      // anything is written: one layout for both.
      const line = holder.getBoundingClientRect()
      const now = current.getBoundingClientRect()
      style.left = `${parseFloat(style.left) + line.left - now.left}px`
      style.top = `${parseFloat(style.top) + line.bottom - now.top}px`
      style.setProperty('--width', `${line.width}px`)
      style.setProperty('--room', `${window.innerHeight - line.bottom - EDGE}px`)
    }
    const handleScroll = ({ target }: Event) => {
      if (target !== current) place()
    }

    if (window.innerHeight - holder.getBoundingClientRect().bottom < MIN_ROOM)
      holder.scrollIntoView({ block: 'center' })
    place()
    window.addEventListener('scroll', handleScroll, true)
    window.addEventListener('resize', place)
    return () => {
      window.removeEventListener('scroll', handleScroll, true)
      window.removeEventListener('resize', place)
    }
  }, [])
  return layer
}
