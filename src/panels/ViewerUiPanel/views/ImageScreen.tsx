/*
 * Hands a viewport store the element to draw into and brings it the input of mouse, wheel, keys
 * and fingers. Effects tie the store to the element and undo this when the viewport changes or the
 * component goes. The outer frame takes wheel, keys and menus and is what a screenshot shows; the
 * inner screen takes the presses of the tools. What the store then reports decides whether the
 * image, a loader or a message is seen.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, type TouchEvent, useEffect, useRef, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ContextMenu } from 'src/components/UI/ContextMenu/ContextMenu'
import { classNames } from 'src/components/UI/class-names'
import { Loader } from 'src/components/UI/Loader/Loader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import type { ViewerCsSource } from 'src/stores/viewer/images/viewer-cs-source'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import film from '../film.module.css'
import { turnByKey } from '../turn'
import styles from './ImageScreen.module.css'
import { keepPageStill } from './keep-page-still'
import { getPointerStyle, placePointer } from './pointers'
import { useHeldFinger } from './use-held-finger'
import { useImageKeys } from './use-image-keys'
import { drawView } from './view-picture'
import { WheelSteps } from './wheel-steps'

/** How far from a mark a finger may come down. */
const FINGER_PX = 22

type Props = {
  source: ShownSource
  store: ViewerCsSource
  tile: TileName
  viewport: CsRendererViewportStore
  /** What lies over the image. */
  children?: ReactNode
}

/** An image that Cornerstone draws, with the tools under its pointer. */
export const ImageScreen = observer(function ImageScreen({ source, store, tile, viewport, children }: Props) {
  const t = useTranslation()
  const board = useSession().viewerStore.board.part
  const frame = useRef<HTMLDivElement>(null)
  const screen = useRef<HTMLDivElement>(null)
  const { oStackIndex, oShownIndex, oCtxMenu, _toolStore: tools, cIsBroken } = viewport

  // Comes before the resize effect, as effects run in their order: the viewport has its container
  // when the first size is reported. A broken image hides this element but doesn't remove it, so
  // the container stays valid.
  useEffect(() => viewport.updateContainer(screen.current!), [viewport])

  // An observer also reports once right after observe, so makeResize runs at the start, too. It is
  // passed without its object and must not depend on how it is called.
  useEffect(() => {
    const observer = new ResizeObserver(viewport.makeResize)
    observer.observe(screen.current!)
    return () => observer.disconnect()
  }, [viewport])

  useEffect(
    () =>
      store.registerControls(tile, {
        zoomIn: viewport.zoomIn,
        zoomOut: viewport.zoomOut,
        // Takes the frame, not just the screen, so the facts over the image are part of the
        // picture.
        takeScreenshot: async () => frame.current && drawView(frame.current),
      }),
    [store, tile, viewport],
  )

  useEffect(() => {
    // Listens on the document because a button pressed on the image may be released outside it;
    // the tool would otherwise stay pressed.
    document.addEventListener('mouseup', tools.release)
    return () => document.removeEventListener('mouseup', tools.release)
  }, [tools])

  useEffect(() => {
    const area = frame.current!
    const wheel = new WheelSteps()
    const turn = (event: WheelEvent) => {
      // Comes before the check for drawing, so that the page doesn't scroll under a half-drawn
      // mark either.
      event.preventDefault()
      if (viewport._toolStore.tools.isDrawing) return // a hand on the mouse turns its wheel by mistake
      const steps = wheel.add(event)
      // With several images, 2 steps at index 4 ask for index 6. A single image is zoomed instead,
      // once per event however many steps there are. The index is read from the store at this
      // moment, so the listener needn't be renewed for each image.
      if (steps && viewport.renderer.imageIds.length > 1) void viewport.updateStackIndex(viewport.oStackIndex + steps)
      else if (steps) viewport[steps > 0 ? 'zoomOut' : 'zoomIn']()
    }
    // Added by hand because preventDefault has no effect in a passive listener, and React's own
    // wheel listeners are passive.
    area.addEventListener('wheel', turn, { passive: false })
    return () => area.removeEventListener('wheel', turn)
  }, [viewport])

  useEffect(() => keepPageStill(frame.current!), [])

  useImageKeys(board, viewport, frame)
  const pointer = tools.cPointedTool
  const [finger, setFinger] = useState<{ x: number; y: number } | null>(null)
  // Turns window coordinates into ones within the screen: a touch at 150 with the left edge at 100
  // gives x = 50. It is for start and move, where a first touch exists; at the end the list may be
  // empty.
  const followFinger = ({ touches, currentTarget }: TouchEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect()
    setFinger({ x: touches[0].clientX - left, y: touches[0].clientY - top })
  }
  // While annotations are drawn, a finger that rests is part of the drawing: the check then ends
  // with true and no menu opens.
  const isDrawing = store.oBindsStore?.cActiveBindGroup === ViewerToolGroup.Annotation
  const held = useHeldFinger(place => isDrawing || viewport.openCtxMenu(place, FINGER_PX))
  // Index 0 is a valid image, so what is shown is checked against null and not for truth. The
  // picture of the tool at the finger appears in the active tile alone.
  return (
    <div
      ref={frame}
      {...held}
      className={styles.frame}
      role="group"
      aria-label={source.name}
      tabIndex={0}
      onKeyDown={event => turnByKey(board, event)}
      onContextMenu={event => {
        // Holds back the browser's menu, whether or not the viewport opens its own. A mouse points
        // exactly, so no reach is passed as it is for a finger.
        event.preventDefault()
        viewport.openCtxMenu(event)
      }}
    >
      <div
        ref={screen}
        className={styles.screen}
        style={getPointerStyle(pointer)}
        data-shown={oShownIndex ?? undefined}
        hidden={cIsBroken}
        onMouseDown={event => tools.press(event.button)}
        onTouchStart={followFinger}
        onTouchMove={followFinger}
        // The end of a line decides its length: nothing stays on it.
        onTouchEnd={() => setFinger(null)}
        onTouchCancel={() => setFinger(null)}
      />
      {cIsBroken && (
        <p className={styles.broken} role="status">
          {t('content.labels.image_unreadable', { number: oStackIndex + 1 })}
        </p>
      )}
      {!cIsBroken && oShownIndex === null && <Loader transparent className={classNames(film.onFilm, styles.waiting)} />}
      {pointer && finger && board.oTiles.active === tile && (
        <img {...placePointer(pointer, finger.x, finger.y)} className={styles.finger} />
      )}
      {children}
      {oCtxMenu && (
        <ContextMenu at={oCtxMenu} onClose={viewport.closeCtxMenu}>
          <ActionButton icon="trashcan" onClick={viewport.removeAnnotationFromCtxMenu}>
            {t('buttons.remove_annotation')}
          </ActionButton>
        </ContextMenu>
      )}
    </div>
  )
})
