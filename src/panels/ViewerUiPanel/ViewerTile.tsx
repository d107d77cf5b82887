/*
 * Shows one source in one place of the grid and takes what is dropped there. The board says which
 * source belongs to the tile; its view mode picks the component, and a fallback view stands in
 * while it loads or when it can't be shown. Pointer and focus make the tile the active one, which
 * the sub-header, the strip and the keys then refer to. Controls for paging and for dragging the
 * source elsewhere lie over the image for as long as the pointer hook says so.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentType, type DragEvent, useState } from 'react'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { fetched } from 'src/components/UI/fetched'
import { Guard } from 'src/components/UI/Guard/Guard'
import { useTranslation } from 'src/components/UI/use-translation'
import { type TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import { SaveQuestion } from './SaveQuestion'
import styles from './ViewerTile.module.css'
import { readDrag, startDrag } from './drag-data'
import film from './film.module.css'
import { turnByKey } from './turn'
import { DicomView } from './views/DicomView'
import { NoView } from './views/NoView'
import { PhotoView } from './views/PhotoView'
import { PictureView } from './views/PictureView'
import { PlayerView } from './views/PlayerView'
import { TextView } from './views/TextView'
import { useFleeting } from 'src/components/UI/use-fleeting'
import type { ViewProps } from './views/view-props'

/**
 * The import stands inside the function, so the module is not loaded together with the tile but
 * when the wrapper calls for it. The same goes for reports.
 */
const PdfView = fetched(async () => (await import('./views/PdfView')).PdfView)
const ReportView = fetched(async () => (await import('./views/ReportView')).ReportView)

/** Each gets the store that belongs to its way of showing. */
const VIEWS: Readonly<Record<ViewMode, ComponentType<ViewProps<any>> | null>> = {
  [ViewMode.CsImage]: PhotoView,
  [ViewMode.Image]: PictureView,
  [ViewMode.Svg]: PictureView,
  [ViewMode.Pdf]: PdfView,
  [ViewMode.DicomPdf]: PdfView,
  [ViewMode.Dicom]: DicomView,
  [ViewMode.DicomBiPlane]: DicomView,
  [ViewMode.Player]: PlayerView,
  [ViewMode.Text]: TextView,
  [ViewMode.DicomSr]: ReportView,
  [ViewMode.Unknown]: null,
}

type Props = { board: ViewerBoard; tile: TileName }

/** One of the places in which sources stand. */
export const ViewerTile = observer(function ViewerTile({ board, tile }: Props) {
  const [isTarget, setIsTarget] = useState(false)
  // Moves over the tile call show, moves over the controls call keep. The controls stop the event
  // from bubbling, or the tile would call show for it as well.
  const { isShown, show, keep } = useFleeting()
  // The guard below has this source's id as its key, so another source in the same tile is mounted
  // afresh and inherits neither an error nor the state of the last one.
  const source = board.getSrcByTile(tile)
  // A single tile needs no mark as the active one, and no name to drag, since there is no other
  // tile to drop it on.
  const isAlone = board.cTileGrid.count === 1

  // The default is prevented because a browser may otherwise open what was dropped.
  const drop = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setIsTarget(false)
    // A drag from a tile carries that tile's name, one from the strip only an id. Dropped on the
    // second tile, the first becomes a move from tile to tile, the second shows the source there.
    const { id, from } = readDrag(event)
    void (from ? board.moveToTile(from, tile) : board.showInTile(id, tile))
  }
  // Keys turn the source only when the tile itself has the focus, so arrows pressed in a control
  // inside it keep their own meaning. The press is caught in the capture phase: the tile is active
  // before anything inside handles the press, even if that stops the event.
  return (
    <div
      className={classNames(
        styles.tile,
        !isAlone && board.oTiles.active === tile && styles.active,
        isTarget && styles.target,
      )}
      data-tile={tile}
      tabIndex={-1}
      onKeyDown={event => event.target === event.currentTarget && turnByKey(board, event)}
      onPointerDownCapture={() => board.setActiveTile(tile)}
      onFocus={() => board.setActiveTile(tile)}
      onPointerMove={show}
      onDragOver={event => {
        // Without this the browser refuses the drop and no drop event comes.
        event.preventDefault()
        // Stays until a drop or a real leave. Passing onto a child also fires a leave, but then
        // the related target is still inside the tile and the mark is kept.
        setIsTarget(true)
      }}
      onDragLeave={({ currentTarget, relatedTarget }) =>
        currentTarget.contains(relatedTarget as Node | null) || setIsTarget(false)
      }
      onDrop={drop}
    >
      {source && (
        <Guard key={source.id}>
          <View board={board} source={source} tile={tile} />
        </Guard>
      )}
      {source && isShown && (
        <div className={film.onFilm} onPointerMove={event => (event.stopPropagation(), keep())}>
          <Turn board={board} />
          {!isAlone && (
            <div className={styles.name} draggable onDragStart={event => startDrag(event, source.id, tile)}>
              {/* What lies in an archive has no name as a file. */}
              {source.store?.getViewportByTile?.(tile)?.cFacts?.patientName ||
                source.name ||
                source.dicomMetadata?.patientName}
            </div>
          )}
        </div>
      )}
      <SaveQuestion saves={board._viewerCsSaveStore} tile={tile} />
    </div>
  )
})

const View = observer(function View({ board, source, tile }: Props & { source: ShownSource }) {
  const { store, viewMode } = source
  // Null for an unknown mode. That, a missing store, an error and a progress that is not null all
  // lead to the fallback, so a view below can count on a store that is ready to be read.
  const Source = VIEWS[viewMode]
  if (!Source || !store || store.oError || board.getProgress(source) !== null) {
    return <NoView board={board} source={source} />
  }
  return <Source source={source} store={store} tile={tile} />
})

/** To what stands before and after it in the strip. */
const Turn = observer(function Turn({ board }: { board: ViewerBoard }) {
  const t = useTranslation()
  // At either end of the strip one id is missing, and its button with it.
  const { previousId, nextId } = board.paging.cPagedSrc
  return (
    <>
      {previousId && (
        <Button
          icon="arrowLeft"
          darkShadow
          label={t('buttons.previous')}
          className={classNames(styles.turn, styles.previous)}
          onClick={board.paging.movePrev}
        />
      )}
      {nextId && (
        <Button
          icon="arrowRight"
          darkShadow
          label={t('buttons.next')}
          className={classNames(styles.turn, styles.next)}
          onClick={board.paging.moveNext}
        />
      )}
    </>
  )
})
