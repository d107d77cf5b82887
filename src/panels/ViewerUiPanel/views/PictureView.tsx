/*
 * Shows one picture fitted into its tile and lets wheel, fingers, keys, double click and the
 * viewer's own buttons enlarge or move it. Gestures are first measured from the middle of the
 * frame, then change `place`, from which the transform of the image is built. Fitting needs two
 * sizes that arrive separately: that of the frame from a ResizeObserver, that of the picture from
 * its load event. While nothing is enlarged, a swipe of a single finger is handed on to turn to
 * another picture instead.
 */
import { observer } from 'mobx-react-lite'
import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { fitSize } from 'src/core/media/fit-size'
import { MediaService } from 'src/storage/media-service'
import type { ViewerSrc } from 'src/stores/viewer/sources/viewer-src'
import { turnByKey, turnBySwipe } from '../turn'
import styles from './PictureView.module.css'
import { keepPageStill } from './keep-page-still'
import { FITTING, movePicture, zoomPicture } from './picture-place'
import type { ViewProps } from './view-props'

const STEP = 1.25
/** Of a wheel that turns by its usual 100 pixels, about one step. */
const WHEEL_SPEED = 0.0022
const DOUBLE = 2.5

type Point = { x: number; y: number }

/** A picture or drawing that can be enlarged and moved. */
export const PictureView = observer(function PictureView({ source, store, tile }: ViewProps<ViewerSrc>) {
  // In state and not in a ref, so that the effects which need the element run once it is there.
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const [box, setBox] = useState({ width: 0, height: 0 })
  const [natural, setNatural] = useState({ width: 0, height: 0 })
  const [place, setPlace] = useState(FITTING)
  const fingers = useRef(new Map<number, Point>())
  const start = useRef<Point | null>(null)
  const { board } = useSession().viewerStore
  // Before the image has loaded its own size is 0 by 0, and the size of the frame is used in its
  // place.
  const picture = natural.width && natural.height ? fitSize(natural.width, natural.height, box.width, box.height) : box

  // Builds on the latest place, not on the one of this render, so several events between two
  // renders add up. Without a point it zooms around the middle, as buttons and keys do.
  const zoom = (factor: number, point: Point = { x: 0, y: 0 }) =>
    setPlace(now => zoomPicture(now, factor, point, picture, box))

  // The observer also reports once when it starts, which gives the first size of the box without
  // measuring it separately.
  useEffect(() => {
    if (!frame) return
    const observer = new ResizeObserver(() => setBox({ width: frame.clientWidth, height: frame.clientHeight }))
    observer.observe(frame)
    return () => observer.disconnect()
  }, [frame])

  // The controls are registered once for each store and tile, yet zoom with the picture and box of
  // the latest render.
  const zoomByButton = useEffectEvent(zoom)
  useEffect(
    () =>
      store.registerControls(tile, {
        zoomIn: () => zoomByButton(STEP),
        zoomOut: () => zoomByButton(1 / STEP),
        takeScreenshot: async () => (store.oUrl ? MediaService.convertImageToJPGByUrl(store.oUrl) : null),
      }),
    [store, tile],
  )

  // In a frame that starts at 100 and is 400 wide, a pointer at 350 gives x = 350 - 100 - 200 =
  // 50, right of the middle. Needs the mounted frame, so call it from event handlers only.
  const fromMiddle = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { left, top, width, height } = frame!.getBoundingClientRect()
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 }
  }

  const turnWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    // Two fingers on a touchpad send the same with the control key, in smaller steps.
    const speed = event.ctrlKey ? WHEEL_SPEED * 5 : WHEEL_SPEED
    // A turn by -100 pixels gives exp(0.22), about 1.25, and +100 gives about 0.8, so turning back
    // undoes it. A wheel that counts in lines is brought to pixels first: 3 lines become 99.
    zoom(Math.exp(-event.deltaY * speed * (event.deltaMode ? 33 : 1)), fromMiddle(event))
  })
  useEffect(() => {
    const turn = (event: WheelEvent) => turnWheel(event)
    // React listens for the wheel passively, where preventDefault has no effect and the page would
    // scroll along. Hence a listener of our own.
    frame?.addEventListener('wheel', turn, { passive: false })
    return () => frame?.removeEventListener('wheel', turn)
  }, [frame])

  useEffect(() => (frame ? keepPageStill(frame) : undefined), [frame])

  // One finger or a held mouse moves the picture, two fingers zoom it. A pointer that was not
  // pressed here has no last point and is ignored, such as a mouse that only hovers.
  const drag = (event: PointerEvent) => {
    const last = fingers.current.get(event.pointerId)
    if (!last) return
    const now = fromMiddle(event)
    fingers.current.set(event.pointerId, now)
    const other = [...fingers.current].find(([id]) => id !== event.pointerId)?.[1]
    if (!other) return setPlace(from => movePicture(from, { x: now.x - last.x, y: now.y - last.y }, picture, box))
    const distance = (point: Point) => Math.hypot(point.x - other.x, point.y - other.y)
    // Fingers that go from 100 to 120 pixels apart enlarge by 1.2 around the point halfway between
    // them. Two fingers on the same spot would divide by 0, hence the 1.
    zoom(distance(now) / (distance(last) || 1), { x: (now.x + other.x) / 2, y: (now.y + other.y) / 2 })
  }
  // Turns the page only for a touch that was lifted, not cancelled, while the picture has its
  // fitting size. The start is read before it is cleared, and a second finger has cleared it
  // already, so a pinch does not turn.
  const letGo = (event: PointerEvent) => {
    fingers.current.delete(event.pointerId)
    const from = event.pointerType === 'touch' && event.type === 'pointerup' && place.scale === 1 && start.current
    start.current = null
    if (!from) return
    const { x, y } = fromMiddle(event)
    turnBySwipe(board.part, x - from.x, y - from.y)
  }

  const keys: Record<string, (() => void) | undefined> = {
    '+': () => zoom(STEP),
    '-': () => zoom(1 / STEP),
    '=': () => setPlace(FITTING),
  }

  return (
    <div
      ref={setFrame}
      className={styles.frame}
      data-enlarged={place.scale > 1 || undefined}
      role="group"
      aria-label={source.name}
      tabIndex={0}
      onKeyDown={event => {
        keys[event.key]?.()
        turnByKey(board.part, event)
      }}
      onPointerDown={event => {
        // Captured, the pointer reports its moves and its release here even outside the frame.
        // Otherwise a finger could stay in the map and make the next touch look like a pinch.
        event.currentTarget.setPointerCapture(event.pointerId)
        fingers.current.set(event.pointerId, fromMiddle(event))
        start.current = fingers.current.size === 1 ? fromMiddle(event) : null
      }}
      onPointerMove={drag}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onDoubleClick={event => (place.scale > 1 ? setPlace(FITTING) : zoom(DOUBLE, fromMiddle(event)))}
    >
      {store.oUrl && (
        <img
          src={store.oUrl}
          alt={source.name}
          draggable={false}
          className={styles.picture}
          style={{
            left: '50%',
            width: picture.width,
            height: picture.height,
            transform: `translate(-50%, -50%) translate(${place.x}px, ${place.y}px) scale(${place.scale})`,
          }}
          onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
            setNatural({ width: naturalWidth, height: naturalHeight })
          }
          onError={store.viewError}
        />
      )}
    </div>
  )
})
