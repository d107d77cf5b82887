/*
 * Renders a surface for each active video of the call, in one layer next to the tiles, and has
 * VideoSlots move it over the element that a tile registered under the same stream key. Tiles and
 * surfaces never meet directly: both reach the shared VideoSlots through the context.
 */
import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, useCallback, useContext, useEffect, useLayoutEffect, useState } from 'react'
import { useCall } from 'src/components/contexts'
import type { CallStreamStore } from 'src/stores/calls/call-stream-store'
import styles from './CallTiles.module.css'
import { VideoSlots } from './video-slots'

const VideoSlotsContext = createContext<VideoSlots | null>(null)

/** For the element over which the stream's picture is to stand. */
export function useVideoSlot(streamKey: string) {
  const slots = useContext(VideoSlotsContext)
  // The function has to stay the same between renders. A new one would make React run the cleanup
  // and register the place again each time.
  return useCallback(
    (element: HTMLElement | null) => (element ? slots?.addSlot(streamKey, element) : undefined),
    [slots, streamKey],
  )
}

const VideoSurface = observer(function VideoSurface({ callStream }: { callStream: CallStreamStore }) {
  const slots = useContext(VideoSlotsContext)!
  const { streamKey, oVideo } = callStream
  const [surface, setSurface] = useState<HTMLElement | null>(null)
  const node = oVideo?.node
  useLayoutEffect(() => (surface ? slots.addSurface(streamKey, surface) : undefined), [slots, streamKey, surface])
  // A node has one parent, so replaceChildren takes it out of any surface that held it before. The
  // cleanup therefore looks whether the node is still here, or it would remove a picture that has
  // already moved on.
  useLayoutEffect(() => {
    if (!surface || !node) return
    surface.replaceChildren(node)
    node.play()?.catch(() => undefined) // the next touch of the page makes good for a refusal
    return () => {
      if (node.parentNode === surface) node.remove()
    }
  }, [surface, node])
  return <div ref={setSurface} className={styles.surface} />
})

/** All pictures of the call, behind the tiles that it holds. */
export const VideoLayer = observer(function VideoLayer({ children }: { children: ReactNode }) {
  const { cAllMiniaturesSources } = useCall()
  const [slots] = useState(() => new VideoSlots())
  useEffect(() => slots.start(), [slots])
  // Without a dependency list this runs after each render of the layer and before the browser
  // paints, so the pictures don't lag a frame behind.
  useLayoutEffect(() => slots.place())
  return (
    <VideoSlotsContext value={slots}>
      {children}
      <div ref={slots.setLayer} className={styles.layer}>
        {cAllMiniaturesSources.map(
          ({ callStream }) =>
            callStream.oVideo?.active && <VideoSurface key={callStream.streamKey} callStream={callStream} />,
        )}
      </div>
    </VideoSlotsContext>
  )
})
