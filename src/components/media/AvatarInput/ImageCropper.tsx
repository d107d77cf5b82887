/*
 * Lets a person move and enlarge a picture behind a fixed circle, and reports the part inside it.
 * The Cropper is fully controlled: each move or zoom it proposes passes through the limits of
 * crop-place before it becomes state. Those limits need the picture's size on the screen, which is
 * known once it has loaded.
 */
import { useState } from 'react'
import Cropper from 'react-easy-crop'
import { IconButton } from '../../UI/IconButton/IconButton'
import { useTranslation } from '../../UI/use-translation'
import {
  type Area,
  CROP_AREA_SIZE,
  getFirstZoom,
  isZoomPossible,
  keepInReach,
  type MediaSize,
  type Point,
} from './crop-place'
import styles from './CropModule.module.css'

/**
 * A loose bound for the Cropper; isZoomPossible sets the one that depends on the picture, such as
 * 0.15 for a longer side of 400 pixels.
 */
const CROPPER_MIN_ZOOM = 0.001
const CROPPER_MAX_ZOOM = 100
const CROPPER_ZOOM_STEP = 0.1

type Props = {
  imageSrc: string
  /** Gets what lies in the circle, in pixels of the picture, after each change. */
  onComplete: (area: Area) => void
}

/** A picture that is moved and enlarged behind a circle. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ImageCropper({ imageSrc, onComplete }: Props) {
  const t = useTranslation()
  const [place, setPlace] = useState<Point>({ x: 0, y: 0 })
  const [zoom, setZoom] = useState(1)
  // While this is zero no zoom passes isZoomPossible, so changeZoom does nothing before the
  // picture has loaded.
  const [shown, setShown] = useState<Pick<MediaSize, 'width' | 'height'>>({ width: 0, height: 0 })

  const changeZoom = (next: number) => {
    if (!isZoomPossible(next, shown)) return
    setZoom(next)
    // Zooming out shrinks the reach: a picture 400 wide may stand at x = 400 at zoom 2, but at
    // zoom 1 it is pulled back to 200.
    setPlace(keepInReach(place, next, shown))
  }
  return (
    <div className={styles.cropper}>
      <Cropper
        image={imageSrc}
        crop={place}
        zoom={zoom}
        minZoom={CROPPER_MIN_ZOOM}
        maxZoom={CROPPER_MAX_ZOOM}
        zoomSpeed={CROPPER_ZOOM_STEP}
        cropSize={{ width: CROP_AREA_SIZE, height: CROP_AREA_SIZE }}
        cropShape="round"
        showGrid={false}
        restrictPosition={false}
        classes={{ cropAreaClassName: styles.circle }}
        onMediaLoaded={media => {
          setShown(media)
          // Uses `media` directly, as `shown` still has the old size in this render.
          setZoom(getFirstZoom(media))
        }}
        onCropChange={next => setPlace(keepInReach(next, zoom, shown))}
        onZoomChange={changeZoom}
        onCropComplete={(_, area) => onComplete(area)}
      />
      <div className={styles.zoom}>
        <IconButton icon="zoomIn" label={t('buttons.zoom_in')} onClick={() => changeZoom(zoom + CROPPER_ZOOM_STEP)} />
        <IconButton icon="zoomOut" label={t('buttons.zoom_out')} onClick={() => changeZoom(zoom - CROPPER_ZOOM_STEP)} />
      </div>
    </div>
  )
}
