import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react'

const TEXT = 'input[type=text]'
const FOCUSABLE = 'input,select,textarea,button:not([disabled])'

/** A finger's keyboard covers the page: it comes when somebody wants to write. */
export const hasKeyboard = () => matchMedia('(pointer: fine)').matches

/** The page below, then each open dialog. Only the topmost one can be reached. */
const layers: HTMLElement[] = []

function updateReach() {
  const page = document.getElementById('root')
  const all = page ? [page, ...layers] : layers
  for (const layer of all) layer.toggleAttribute('inert', layer !== all.at(-1))
}

const getDialog = (layer: HTMLElement) => layer.querySelector<HTMLElement>('[role=dialog]')

/** Takes the focus for as long as the dialog is open, then gives it back. */
export function useTopLayer(layer: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = layer.current!
    const before = document.activeElement as HTMLElement | null
    layers.push(element)
    updateReach()
    const first = hasKeyboard() ? element.querySelector<HTMLElement>('[data-first]') : null
    ;(first ?? getDialog(element))?.focus()
    return () => {
      layers.splice(layers.indexOf(element), 1)
      updateReach()
      // What opened the dialog may go together with it, such as the row of what was deleted.
      queueMicrotask(() => {
        const below = layers.at(-1)
        if (before?.isConnected) before.focus()
        else if (below) getDialog(below)?.focus()
        else focusFirst(document.body)
      })
    }
  }, [layer])
}

/** Escape, and a press beside it, close what lies above the page. */
export function useDismiss(element: RefObject<HTMLElement | null>, onDismiss: () => void) {
  const handlePress = useEffectEvent(({ target }: Event) => {
    if (!element.current?.contains(target as Node)) onDismiss()
  })
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    onDismiss()
  })
  useEffect(() => {
    document.addEventListener('pointerdown', handlePress, true)
    document.addEventListener('keydown', handleKey, true)
    return () => {
      document.removeEventListener('pointerdown', handlePress, true)
      document.removeEventListener('keydown', handleKey, true)
    }
  }, [])
}

/** Whoever opens a filter wants to write into it. */
export function focusFirst(element: HTMLElement) {
  const texts = hasKeyboard() ? [...element.querySelectorAll<HTMLElement>(TEXT)] : []
  const others = [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(other => !other.matches(TEXT))
  const [first] = [...texts, ...others]
  first?.focus()
}
