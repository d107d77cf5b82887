import type { CSSProperties, PointerEvent, ReactNode } from 'react'
import { describeFileSize } from 'src/core/media/file-size'
import { Button } from '../Button/Button'
import { classNames } from '../class-names'
import { CustomSlider } from '../CustomSlider/CustomSlider'
import { PopupActions } from '../PopupActions/PopupActions'
import { useTranslation } from '../use-translation'
import styles from './PlayerControls.module.css'

export enum PlayerControlsTheme {
  /** A bar of its own, under the picture. */
  Default = 'Default',
  /** Over the lower edge of the picture. */
  Transparent = 'Transparent',
}

type Props = {
  /** There is something to play. */
  exist: boolean
  playing: boolean
  /** Where it stands, in words: "00:48 / 01:07". */
  duration?: string
  /** The same on the bar, from 0 to `max`. */
  position: number
  max: number
  /** 0 to 1. */
  volume?: number
  hideVolume?: boolean
  /** Of the file, for whoever asks about it. */
  name?: string
  size?: number
  theme?: PlayerControlsTheme
  rightElement?: ReactNode
  onPlayClick: () => void
  onPositionChange: (position: number) => void
  /** Somebody holds the bar. Answers what is done when it is let go; `isDragged`: not only pressed. */
  onHold?: () => (isDragged: boolean) => void
  /** 0 to 1. */
  onVolumeChange?: (volume: number) => void
  onFocus?: () => void
  className?: string
}

/** A finger never stays quite still. */
const DRAG_PX = 4

/** The bar itself may leave the page before it is let go. */
function waitForEnd({ clientX: start }: PointerEvent, end: (isDragged: boolean) => void) {
  const ended = new AbortController()
  const letGo = ({ clientX }: MouseEvent) => {
    ended.abort()
    end(Math.abs(clientX - start) > DRAG_PX)
  }
  for (const type of ['pointerup', 'pointercancel'] as const) addEventListener(type, letGo, { signal: ended.signal })
}

/** Plays, pauses and winds whatever its owner shows. */
export function PlayerControls(props: Props) {
  const { exist, playing, duration, position, max, volume = 0, name, size, onPositionChange, onVolumeChange } = props
  const t = useTranslation()
  const part = max ? Math.min(position / max, 1) : 0
  const fileSize = size === undefined ? undefined : describeFileSize(size)
  return (
    <div
      className={classNames(
        styles.controls,
        props.theme === PlayerControlsTheme.Transparent && styles.over,
        props.className,
      )}
      onFocus={props.onFocus}
      onClick={event => event.stopPropagation()} // the picture beneath plays and pauses, too
    >
      <Button
        icon={playing ? 'pause' : 'play'}
        label={t(playing ? 'buttons.pause' : 'buttons.play')}
        disabled={!exist}
        onClick={props.onPlayClick}
      />
      {duration && <span className={styles.time}>{duration}</span>}
      <input
        type="range"
        dir="ltr" // time runs the same way everywhere
        aria-label={t('content.labels.playback_position')}
        className={styles.range}
        style={{ '--played': `${part * 100}%` } as CSSProperties}
        min={0}
        max={max || 1}
        step="any"
        value={position}
        onPointerDown={event => props.onHold && waitForEnd(event, props.onHold())}
        onChange={event => onPositionChange(Number(event.target.value))}
      />
      <span className={styles.group}>
        {props.rightElement}
        {!props.hideVolume && (
          <PopupActions
            hasFields
            openerIcon="audio"
            openerTooltipText={t('content.labels.volume')}
            disabled={!exist}
            getPopupClassName={() => styles.loud}
          >
            {() => (
              <div className={styles.scale}>
                <span>100</span>
                <CustomSlider
                  isVertical
                  label={t('content.labels.volume')}
                  value={Math.round(volume * 100)}
                  onChange={value => onVolumeChange?.(value / 100)}
                />
                <span>0</span>
              </div>
            )}
          </PopupActions>
        )}
        {name && (
          <PopupActions hasFields openerTooltipText={t('content.labels.about_file')}>
            {() => (
              <p className={styles.file}>
                <b>{name}</b>
                {fileSize && <span>{fileSize}</span>}
              </p>
            )}
          </PopupActions>
        )}
      </span>
    </div>
  )
}
