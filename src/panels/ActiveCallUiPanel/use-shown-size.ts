import { useEffect, useState } from 'react'
import type { CallSource } from 'src/stores/calls/call-participant-store'

/** Tells the other side how large a picture is of use here, and when nobody sees it. Own ones need no telling. */
export function useShownSize({ participant, callStreamType }: CallSource, isReported: boolean) {
  const [tile, setTile] = useState<HTMLElement | null>(null)
  const controller = isReported ? participant?.streamsControllers[callStreamType] : undefined
  useEffect(() => {
    if (!tile || !controller) return
    const tell = (change: Partial<typeof controller.oRemote>) => {
      if (!controller.destroyed) controller.setRemote({ ...controller.oRemote, ...change })
    }
    const sizes = new ResizeObserver(() => {
      const { width, height } = tile.getBoundingClientRect()
      const [w, h] = [width, height].map(value => Math.round(value * devicePixelRatio))
      tell({ width: w, height: h })
    })
    const sight = new IntersectionObserver(entries => tell({ visible: entries.at(-1)!.isIntersecting }))
    sizes.observe(tile)
    sight.observe(tile)
    return () => {
      sizes.disconnect()
      sight.disconnect()
      tell({ visible: false })
    }
  }, [tile, controller])
  return setTile
}
