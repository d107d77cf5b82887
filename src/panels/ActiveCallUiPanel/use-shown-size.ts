import { useEffect, useState } from 'react'
import { debounce } from 'src/core/concurrency/debounce'
import type { CallSource } from 'src/stores/calls/call-participant-store'

/** While a panel is drawn larger, nobody needs to hear of each step. */
const SETTLED_MS = 100

/** What each tile has to tell of its size. One observer and one timer serve them all: each step changes every tile. */
const tellers = new Map<Element, () => void>()
const changed = new Set<Element>()
const tellSizes = debounce(() => {
  for (const tile of changed) tellers.get(tile)?.()
  changed.clear()
}, SETTLED_MS)
const sizes = new ResizeObserver(entries => {
  for (const { target } of entries) changed.add(target)
  tellSizes()
})

/** Tells the other side how large a picture is of use here, and when nobody sees it. Own ones need no telling. */
export function useShownSize({ participant, callStreamType }: CallSource, isReported: boolean) {
  const [tile, setTile] = useState<HTMLElement | null>(null)
  const controller = isReported ? participant?.streamsControllers[callStreamType] : undefined
  useEffect(() => {
    if (!tile || !controller) return
    const tell = (change: Partial<typeof controller.oRemote>) => {
      if (!controller.destroyed) controller.setRemote({ ...controller.oRemote, ...change })
    }
    tellers.set(tile, () => {
      const { width, height } = tile.getBoundingClientRect()
      const [w, h] = [width, height].map(value => Math.round(value * devicePixelRatio))
      tell({ width: w, height: h })
    })
    const sight = new IntersectionObserver(entries => tell({ visible: entries.at(-1)!.isIntersecting }))
    sizes.observe(tile)
    sight.observe(tile)
    return () => {
      sizes.unobserve(tile)
      tellers.delete(tile)
      sight.disconnect()
      tell({ visible: false })
    }
  }, [tile, controller])
  return setTile
}
