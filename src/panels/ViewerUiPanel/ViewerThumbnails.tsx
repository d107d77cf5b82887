/*
 * Draws the strip of studies and sources from the sorted list of the board, if the user's settings
 * allow it and there are at least two sources. A study heading opens the first series of its study
 * through paging, while a thumbnail shows its source in a tile. Each thumbnail reads its own store
 * and progress, so a loading source redraws alone. Dragging hands over just the source's id, which
 * the tile resolves on drop.
 */
import { observer } from 'mobx-react-lite'
import { Fragment, useEffect, useRef } from 'react'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { useRoom } from 'src/components/use-room'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { formatDateTime } from 'src/core/language/formatters'
import { BiPlaneImageType, SortedThumbType, ViewMode } from 'src/core/viewer/viewer-sources'
import { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import type { SortedThumb } from 'src/stores/viewer/strip'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import styles from './ViewerThumbnails.module.css'
import { startDrag } from './drag-data'
import { useThumbnailText } from './use-caption'

type Props = { board: ViewerBoard }

/** Everything that the viewer holds; a press shows it in the active tile, and it can be dragged onto any other. */
export const ViewerThumbnails = observer(function ViewerThumbnails({ board }: Props) {
  const { oViewerThumbPreview } = useSession().userSettingsStore
  // With one source there is nothing to switch to, so the strip gives its room to the tiles.
  if (!oViewerThumbPreview || board.oSrcList.length < 2) return null
  return (
    <div className={styles.strip}>
      {board.cSortedThumbs.map((thumb, i, thumbs) => {
        // The prefix keeps the key of a study apart from that of a source, should both have the
        // same id.
        if (thumb.type === SortedThumbType.Study) return <Study key={`study ${thumb.id}`} board={board} thumb={thumb} />
        // May find nothing for an id in the sorted list; the entry is then left out.
        const source = board.getSrcById(thumb.id)
        // Parts the files from what stands before them, once. For the types study, default,
        // default the gap comes before index 1 only, as index 2 follows its own type. A strip that
        // begins with files gets none.
        const isFirstFile = i > 0 && thumb.type === SortedThumbType.Default && thumbs[i - 1].type !== thumb.type
        return (
          source && (
            <Fragment key={thumb.id}>
              {isFirstFile && <i className={styles.gap} />}
              <Thumbnail board={board} source={source} plane={thumb.imageType} />
            </Fragment>
          )
        )
      })}
    </div>
  )
})

const Study = observer(function Study({ board, thumb: { id, study } }: Props & { thumb: SortedThumb }) {
  // Stays empty without a study date, and the button then shows a dash so that it can still be
  // pressed.
  const date = study?.studyDate && formatDateTime({ timestamp: study.studyDate, date: true, monthInNumber: true })
  return (
    <button
      type="button"
      className={classNames(styles.study, board.cActiveSrc?.dicomMetadata?.studyId === id && styles.chosen)}
      onClick={() => board.paging.openFirstSeriesInStudy(id)}
    >
      <b>{date || '-'}</b>
      <span>{study?.studyDescription}</span>
    </button>
  )
})

type ThumbnailProps = Props & { source: ShownSource; plane?: BiPlaneImageType }

const Thumbnail = observer(function Thumbnail({ board, source, plane }: ThumbnailProps) {
  const text = useThumbnailText(source)
  const button = useRef<HTMLButtonElement>(null)
  const isActive = board.cActiveSrc?.id === source.id
  // Null means that nothing is under way. Zero is a real progress, so the checks below compare
  // with null instead of testing for truth.
  const progress = board.getProgress(source)
  const { store, attachmentType, dicomMetadata } = source
  // The picture is drawn only when there is a URL and this agrees; otherwise the icon of the file
  // type takes its place.
  const hasRoom = useRoom(store?.oThumbUrl)
  // False for every mode but plain DICOM, which keeps the number off other thumbnails.
  const length = source.viewMode === ViewMode.Dicom && dicomMetadata?.seriesLength
  // Follows the active source when it changes from elsewhere, such as by a key. With "nearest" the
  // strip stays still if the thumbnail is already in full view.
  useEffect(() => {
    if (isActive) button.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  // The tooltip text has one fact a line; for a screen reader the lines become one, with the plane
  // first: "CT\nHead\n3" is read as "CT Head 3". The picture inside is not draggable, so that a
  // drag starts at the button, which writes the source's id, and not at the image with its URL.
  return (
    <Tooltip text={text} className={styles.item}>
      <button
        ref={button}
        type="button"
        aria-label={source.dicomMetadata ? [plane, ...text.split('\n')].filter(Boolean).join(' ') : source.name}
        aria-current={isActive || undefined}
        className={classNames(styles.thumb, isActive && styles.active, progress !== null && styles.coming)}
        draggable
        onDragStart={event => startDrag(event, source.id)}
        onClick={() => void board.showInTile(source.id)}
      >
        {store?.oThumbUrl && hasRoom ? (
          <img src={store.oThumbUrl} alt="" draggable={false} decoding="async" onError={store.thumbViewError} />
        ) : (
          <Icon
            name={MessageFileViewModel.getFileIcon(attachmentType, dicomMetadata?.sopClassType)}
            size={56}
            className={classNames(styles.glyph, !store && styles.unseen)}
          />
        )}
        {plane && (
          <span className={classNames(styles.plane, plane === BiPlaneImageType.B && styles.second)}>{plane}</span>
        )}
        {length && <span className={styles.length}>{length}</span>}
        {progress !== null && (
          <span className={styles.progress}>
            <i style={{ width: `${progress}%` }} />
          </span>
        )}
      </button>
    </Tooltip>
  )
})
