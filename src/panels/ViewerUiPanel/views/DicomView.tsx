import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { Loader } from 'src/components/UI/Loader/Loader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { CsRenderer } from 'src/stores/viewer/cs-renderer'
import type { CsRendererViewportStore } from 'src/stores/viewer/cs-renderer-viewport-store'
import type { ViewerCsSource } from 'src/stores/viewer/viewer-cs-source'
import type { ShownSource } from 'src/stores/viewer/viewer-source'
import film from '../film.module.css'
import { turnByKey } from '../turn'
import { DicomFacts } from './DicomFacts'
import { DicomRuler } from './DicomRuler'
import styles from './DicomView.module.css'
import type { ViewProps } from './view-props'
import { drawView } from './view-picture'
import { WheelSteps } from './wheel-steps'

const PAGE = 10
const STEP = 1.25
const RESIZE_DELAY_MS = 300

type Props = {
  source: ShownSource
  store: ViewerCsSource
  tile: TileName
  renderer: CsRenderer
  viewport: CsRendererViewportStore
}

/** A series of medical images. */
export const DicomView = observer(function DicomView({ source, store, tile }: ViewProps<ViewerCsSource>) {
  const renderer = store.oRendererStore
  const viewport = renderer?.oViewports.get(tile)
  if (!renderer || !viewport) return <Loader transparent className={film.onFilm} />
  return <Stack key={viewport.id} source={source} store={store} tile={tile} renderer={renderer} viewport={viewport} />
})

const Stack = observer(function Stack({ source, store, tile, renderer, viewport }: Props) {
  const t = useTranslation()
  const { board } = useSession().viewerStore
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const [screen, setScreen] = useState<HTMLDivElement | null>(null)
  const { oStackIndex, oShownIndex, updateStackIndex, _toolStore: tools } = viewport
  const count = renderer.imageIds.length
  const isBroken = renderer.oFailed.has(oStackIndex)

  useEffect(() => (screen ? viewport.updateContainer(screen) : undefined), [screen, viewport])

  useEffect(() => {
    if (!screen) return
    let timer = 0
    const observer = new ResizeObserver(() => {
      clearTimeout(timer)
      timer = window.setTimeout(() => viewport.makeResize(), RESIZE_DELAY_MS)
    })
    observer.observe(screen)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [screen, viewport])

  useEffect(
    () =>
      store.registerControls(tile, {
        zoomIn: () => viewport.zoomBy(STEP),
        zoomOut: () => viewport.zoomBy(1 / STEP),
        takeScreenshot: async () => frame && drawView(frame),
      }),
    [store, tile, viewport, frame],
  )
  const fit = () => viewport.applyAction(ViewerAction.ZoomFitScreen)

  useEffect(() => {
    document.addEventListener('mouseup', tools.release)
    return () => document.removeEventListener('mouseup', tools.release)
  }, [tools])

  const scroll = useEffectEvent((steps: number) => void updateStackIndex(viewport.oStackIndex + steps))
  useEffect(() => {
    if (!frame) return
    const wheel = new WheelSteps()
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      const steps = wheel.add(event)
      if (steps) scroll(steps)
    }
    frame.addEventListener('wheel', turn, { passive: false })
    return () => frame.removeEventListener('wheel', turn)
  }, [frame])

  const press = (event: KeyboardEvent) => {
    const places: Record<string, number | undefined> = {
      ...{ ArrowUp: oStackIndex - 1, ArrowDown: oStackIndex + 1 },
      ...{ PageUp: oStackIndex - PAGE, PageDown: oStackIndex + PAGE, Home: 0, End: count - 1 },
    }
    const changes: Record<string, (() => void) | undefined> = {
      '+': () => viewport.zoomBy(STEP),
      '-': () => viewport.zoomBy(1 / STEP),
      '=': fit,
    }
    changes[event.key]?.()
    const place = places[event.key]
    if (place === undefined) return turnByKey(board.part, event)
    event.preventDefault()
    void updateStackIndex(place)
  }
  return (
    <div
      ref={setFrame}
      className={styles.frame}
      role="group"
      aria-label={source.name}
      tabIndex={0}
      onKeyDown={press}
      onContextMenu={event => {
        event.preventDefault()
        viewport.openCtxMenu(event)
      }}
    >
      <div
        ref={setScreen}
        className={styles.screen}
        data-shown={oShownIndex ?? undefined}
        hidden={isBroken}
        data-pointer={tools.cPointedTool ?? undefined}
        onMouseDown={event => tools.press(event.button)}
      />
      {isBroken && (
        <p className={styles.broken} role="status">
          {t('content.labels.image_unreadable', { number: oStackIndex + 1 })}
        </p>
      )}
      {!isBroken && oShownIndex === null && <Loader transparent className={film.onFilm} />}
      <DicomFacts
        source={source}
        index={isBroken ? oStackIndex : (oShownIndex ?? oStackIndex)}
        count={count}
        view={isBroken ? null : viewport.oView}
      />
      {count > 1 && <DicomRuler index={oStackIndex} count={count} onMove={updateStackIndex} />}
    </div>
  )
})
