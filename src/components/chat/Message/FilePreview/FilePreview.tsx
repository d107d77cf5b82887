/*
 * Draws the tile of an attached file at the spot in the message's text where the file belongs. The
 * file's view model says what is known of it: whether it is here, on its way, has a thumbnail or
 * looks different from what was announced. From that come the picture, the size and the progress,
 * and these decide whether a name, a playing time or a bar is shown. Over them lie a button that
 * opens the viewer and the file's menu.
 */
import { observer } from 'mobx-react-lite'
import { createPortal } from 'react-dom'
import { attempt } from 'src/components/attempt'
import { useMessage, useMessageFile, useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { useRoom } from 'src/components/use-room'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'
import { Environment } from 'src/core/environment/environment'
import { formatDuration } from 'src/core/language/formatters'
import { AttachmentType } from 'src/core/media/file-types'
import { FilePreviewDicomMetadata } from '../FilePreviewDicomMetadata/FilePreviewDicomMetadata'
import { FilePreviewPopup } from '../FilePreviewPopup/FilePreviewPopup'
import { followsText } from '../follows-text'
import { CONTROLS } from '../MessageContent/copy-content'
import { useSlot } from '../use-slot'
import styles from './FilePreview.module.css'
import { getPicture, getProgress, getTileSize, nameFile } from './file-tile'

/**
 * Part of the tile's shorter side that an icon takes: 100 pixels on a tile of 300 by 200.
 */
const PREVIEW_ICON_FACTOR = 0.5

/** What is no page of a document. */
const PICTURES = [AttachmentType.Image, AttachmentType.Video, AttachmentType.Audio, AttachmentType.MedicalImage]

/** A file in its place in the text. */
export const FilePreview = observer(function FilePreview() {
  const { communicationStore, viewerStore } = useSession()
  const { openInViewer } = useMessage()
  const file = useMessageFile()
  // The element inside the text that the portal draws into.
  const slot = useSlot(file.el)
  const { data, oThumbnail, oExist, oPlayingTime, oLooksOther, cShowDicomMetadata } = file
  // Without room the thumbnail is withheld, and the tile has to do with what can be shown without
  // one.
  const hasRoom = useRoom(oThumbnail)
  // A file that looks different gets neither picture nor icon, so its name is all that the tile
  // shows.
  const picture = oLooksOther ? null : getPicture(data, hasRoom ? oThumbnail : null, Environment.isIosApp)
  // Null for an icon as well as for no picture at all.
  const src = picture && 'src' in picture ? picture.src : null
  // The width holds in any case; the height is applied only with a picture, so that a tile with
  // just a name is as high as its text.
  const { width, height } = getTileSize(data.attachmentType, src, communicationStore.cGridResolution)
  // Null when nothing is under way, while 0 is progress that has just begun; hence the comparisons
  // with null below.
  const progress = getProgress(data.size, file)
  // Series are named after their patient, who stands above.
  const name = (cShowDicomMetadata && data.dicomMetadata?.seriesDescription) || data.name
  // Runs on a click. The button is there as soon as the file is being received, so opening doesn't
  // have to wait for the whole file.
  const open = attempt(() => openInViewer(data.id))
  // The name goes only when the picture is drawn, the file is here and nothing is under way; the
  // playing time needs the same three. Clicks on the controls stop at their wrapper, as events in
  // a portal would also rise to the React parents. For a file that looks different, the button's
  // label is made from the file name alone, so no metadata slips into it.
  return createPortal(
    // Elements of text only: a copied paragraph would break at anything else.
    <span
      id={data.id}
      className={classNames(
        FILE_PREVIEW_CLASS,
        styles.tile,
        picture && styles.pictured,
        src && !PICTURES.includes(data.attachmentType) && styles.page,
        progress !== null && styles.processing,
        oExist && styles.present,
        followsText(file.el) && styles.apart,
      )}
      style={{ width, height: picture ? height : undefined }}
    >
      {picture && (
        <span className={styles.picture}>
          {'src' in picture ? (
            <img src={picture.src} alt="" draggable={false} />
          ) : (
            <Icon name={picture.icon} size={Math.min(width, height) * PREVIEW_ICON_FACTOR} />
          )}
          {cShowDicomMetadata && <FilePreviewDicomMetadata />}
        </span>
      )}
      {(!picture || !oExist || progress !== null) && <span className={styles.name}>{name}</span>}
      <span {...{ [CONTROLS]: '' }} onClick={event => event.stopPropagation()}>
        {picture && oExist && progress === null && oPlayingTime !== null && (
          <span className={styles.time}>{formatDuration(oPlayingTime)}</span>
        )}
        {progress !== null && (
          <span className={styles.progress}>
            <ProgressBar progress={progress} />
          </span>
        )}
        {(oExist || file.oReceiving) && (
          <button
            type="button"
            aria-label={nameFile(oLooksOther ? { name: data.name } : data)}
            className={styles.press}
            onPointerEnter={() => void viewerStore.prepare(data)}
            onClick={open}
          />
        )}
        <FilePreviewPopup className={styles.menu} />
      </span>
    </span>,
    slot,
  )
})
