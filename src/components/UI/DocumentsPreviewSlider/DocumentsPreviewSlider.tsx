/*
 * Lays one document over the window, its pages below each other, with a toolbar for zoom, document
 * and closing. The zoom is worked out from the page sizes and the window until the user picks one;
 * a resize or a change of document discards that pick. The dialog leaves the notification and
 * modal targets usable: they count as part of it, and Escape pressed inside them does not close
 * the documents.
 */
import { Dialog } from '@ariakit/react/dialog'
import { Fragment, useEffect, useRef, useState } from 'react'
import type { UploadedFile } from 'src/core/media/uploaded-file'
import { IconButton } from '../IconButton/IconButton'
import { PageSelector } from '../PageSelector/PageSelector'
import { Portal, PortalTarget } from '../Portal/Portal'
import { useTranslation } from '../use-translation'
import styles from './DocumentsPreviewSlider.module.css'
import { getRecommendedZoom, ZOOM } from './recommended-zoom'

/**
 * `selectedFileId` decides only which document comes first; a later change of it does not turn the
 * page.
 */
type Props = { selectedFileId: string; files: readonly UploadedFile[]; onClose: () => void }

/** They lie above the documents. */
const NOTICES = `#${PortalTarget.Notification}, #${PortalTarget.Modal}`

const readWindowSize = () => ({ width: window.innerWidth, height: window.innerHeight })

/** Shows documents over the whole window, one at a time with all its pages. */
// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
export function DocumentsPreviewSlider({ selectedFileId, files, onClose }: Props) {
  const t = useTranslation()
  const layer = useRef<HTMLDivElement>(null)
  // Counts documents from 1, as the page selector does. An id that is not in the list gives 0, so
  // `file` is undefined and no page is drawn.
  const [page, setPage] = useState(files.findIndex(({ id }) => id === selectedFileId) + 1)
  const [size, setSize] = useState(readWindowSize)
  // Null means that the recommended zoom applies.
  const [chosenZoom, setChosenZoom] = useState<number | null>(null)

  // The listener stays for the life of the component and needs no dependencies, since it calls
  // nothing but state setters and a function of the module.
  useEffect(() => {
    const handleResize = () => {
      setSize(readWindowSize())
      // A zoom picked for the old window size may no longer suit, so the recommended one takes
      // over again.
      setChosenZoom(null)
    }
    window.addEventListener('resize', handleResize)
    return () => window.removeEventListener('resize', handleResize)
  }, [])

  const file = files[page - 1]
  // Height comes before width in this call. A page 1000 high and 1500 wide in a window of 800 by
  // 1200 gets 0.8. Without pages the result is 1.
  const zoom = chosenZoom ?? getRecommendedZoom(file?.previewImages ?? [], size.height, size.width)

  return (
    <Portal target={PortalTarget.DocumentsSlider}>
      <Dialog
        open
        onClose={onClose}
        portal={false}
        backdrop={false}
        preventBodyScroll={false}
        getPersistentElements={() => document.querySelectorAll(NOTICES)}
        hideOnEscape={({ target }) => !(target instanceof Element && target.closest(NOTICES))}
        ref={layer}
        initialFocus={layer}
        aria-modal="true"
        aria-label={file?.name}
        className={styles.slider}
        // The form behind may stand in a dialog of its own.
        onKeyDown={event => event.stopPropagation()}
      >
        <div className={styles.pages}>
          {file?.previewImages.map(({ id, src, width, height, isIncomplete }) => (
            <Fragment key={id}>
              {isIncomplete && <p className={styles.notice}>{t('content.labels.page_incomplete')}</p>}
              {src && <img src={src} alt={file.name} width={width * zoom} height={height * zoom} />}
            </Fragment>
          ))}
        </div>
        {/* Marked as what closes it: else Ariakit adds a hidden button with an English name. */}
        <div data-dialog-dismiss="" className={styles.toolbar}>
          <div className={styles.zoom}>
            <IconButton
              icon="zoomOut"
              tooltipText={t('buttons.zoom_out')}
              disabled={zoom - ZOOM.step < ZOOM.min}
              onClick={() => setChosenZoom(zoom - ZOOM.step)}
            />
            <output>{Math.round(zoom * 100)}%</output>
            <IconButton
              icon="zoomIn"
              tooltipText={t('buttons.zoom_in')}
              disabled={zoom + ZOOM.step > ZOOM.max}
              onClick={() => setChosenZoom(zoom + ZOOM.step)}
            />
          </div>
          <PageSelector
            current={page}
            total={files.length}
            onChange={next => {
              setPage(next)
              // The pages of another document may have other sizes, so each one opens at its own
              // recommended zoom.
              setChosenZoom(null)
            }}
          />
          <IconButton icon="times" tooltipText={t('buttons.close')} onClick={onClose} />
        </div>
      </Dialog>
    </Portal>
  )
}
