import { useEffect, useState } from 'react'
import type { CallSource } from 'src/stores/calls/call-participant-store'

/** While a panel is drawn larger, nobody needs to hear of each step. */
const SETTLED_MS = 100

/** Tells the other side how large a picture is of use here, and when nobody sees it. Own ones need no telling. */
export function useShownSize({ participant, callStreamType }: CallSource, isReported: boolean) {
  const [tile, setTile] = useState<HTMLElement | null>(null)
  const controller = isReported ? participant?.streamsControllers[callStreamType] : undefined
  useEffect(() => {
    if (!tile || !controller) return
    const tell = (change: Partial<typeof controller.oRemote>) => {
      if (!controller.destroyed) controller.setRemote({ ...controller.oRemote, ...change })
    }
    let timer: ReturnType<typeof setTimeout> | undefined
    const tellSize = () => {
      const { width, height } = tile.getBoundingClientRect()
      const [w, h] = [width, height].map(value => Math.round(value * devicePixelRatio))
      tell({ width: w, height: h })
    }
    const sizes = new ResizeObserver(() => {
      clearTimeout(timer)
      timer = setTimeout(tellSize, SETTLED_MS)
    })
    const sight = new IntersectionObserver(entries => tell({ visible: entries.at(-1)!.isIntersecting }))
    sizes.observe(tile)
    sight.observe(tile)
    return () => {
      clearTimeout(timer)
      sizes.disconnect()
      sight.disconnect()
      tell({ visible: false })
    }
  }, [tile, controller])
  return setTile
}
