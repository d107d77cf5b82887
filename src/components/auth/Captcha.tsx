/*
 * Lets a person turn a picture with a slider and hands the resulting answer to the parent. One
 * state, the slider's position in steps, both rotates the image and is converted by
 * getCaptchaAnswer on confirming. The parent owns everything else: the image, whether a request is
 * running and whether the last answer was wrong.
 */
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef, useState } from 'react'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { CustomSlider } from '../UI/CustomSlider/CustomSlider'
import { classNames } from '../UI/class-names'
import { ErrorMessage } from '../UI/ErrorMessage/ErrorMessage'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { useTranslation } from '../UI/use-translation'
import styles from './Captcha.module.css'
import {
  CAPTCHA_DEGREES_PER_STEP,
  CAPTCHA_FULL_TURN,
  CAPTCHA_SLIDER_MAX,
  CAPTCHA_SLIDER_MIN,
  getCaptchaAnswer,
} from './captcha-angle'

/**
 * The results of the callbacks are ignored; progress and failure come back only through
 * `processing` and `showIncorrectAnswerMsg`.
 */
type Props = {
  processing: boolean
  /** Its address. */
  image: string
  showIncorrectAnswerMsg?: boolean
  className?: string
  onNextImage: () => unknown
  onConfirm: (answer: number) => unknown
  onCancel?: () => unknown
  /** Only Escape cancels. */
  hideCancelButton?: boolean
}

/**
 * The radius at which the lines end, in units of the viewBox. That reaches 128 from the centre, so
 * the ends stay just inside it.
 */
const RING = 126

/** A line every 5 degrees, longer ones every 45; the place of "up" stays free. */
const TICKS = Array.from({ length: CAPTCHA_FULL_TURN / CAPTCHA_DEGREES_PER_STEP - 1 }, (_, index) => {
  // Index 0 gives 5 degrees, not 0, and the array is one short of a full turn, so no line falls on
  // the mark for "up".
  const degrees = (index + 1) * CAPTCHA_DEGREES_PER_STEP
  const angle = (degrees * Math.PI) / 180
  // Zero degrees is at the top and angles grow clockwise. The y axis of SVG points down, hence the
  // negated cosine: 45 degrees at radius 126 gives "89.10 -89.10", up and to the right.
  const at = (radius: number) => `${(Math.sin(angle) * radius).toFixed(2)} ${(-Math.cos(angle) * radius).toFixed(2)}`
  // At 45 degrees the remainder is 0 and the line runs from 118 to 126; at 50 it is 5 and the line
  // runs from 122 to 126.
  return `M${at(degrees % 45 ? RING - 4 : RING - 8)}L${at(RING)}`
}).join('')

/** A picture to turn upright, which shows that a person asks. */
export const Captcha = observer(function Captcha(props: Props) {
  const { processing, image, showIncorrectAnswerMsg, className, onNextImage, onConfirm, onCancel } = props
  const t = useTranslation()
  // Counted in slider steps, not degrees: at 5 degrees a step, position 3 turns the picture by 15.
  const [position, setPosition] = useState(0)
  // The slider is looked up in here by its role. If CustomSlider lost that role, nothing would be
  // focused, and no error would tell.
  const box = useRef<HTMLDivElement>(null)
  // The arrow keys turn the picture at once.
  useLayoutEffect(() => box.current?.querySelector<HTMLElement>('[role=slider]')?.focus({ preventScroll: true }), [])

  return (
    <div ref={box} className={classNames(styles.captcha, className)}>
      <h2 className={styles.title}>{t('headers.content.captcha_header')}</h2>
      <div className={styles.dial}>
        <img
          src={image}
          alt={t('content.labels.captcha_image')}
          style={{ transform: `rotate(${position * CAPTCHA_DEGREES_PER_STEP}deg)` }}
        />
        <svg viewBox="-128 -128 256 256" aria-hidden="true">
          <path d={TICKS} />
          <path d="M0 -112V-127" className={styles.up} />
        </svg>
      </div>
      <LinkButton className={styles.next} disabled={processing} onClick={onNextImage}>
        {t('forms.labels.try_another_image')}
      </LinkButton>
      <p className={styles.hint}>{t('content.descriptions.move_slider')}</p>
      <CustomSlider
        className={styles.slider}
        label={t('forms.labels.captcha_angle')}
        min={CAPTCHA_SLIDER_MIN}
        max={CAPTCHA_SLIDER_MAX}
        value={position}
        disabled={processing}
        onChange={setPosition}
      />
      {showIncorrectAnswerMsg && <ErrorMessage className={styles.error} message="flash.errors.wrong_captcha_answer" />}
      <ConfirmControls
        className={styles.controls}
        nativeSubmit={false}
        submitKeys
        disabled={processing}
        hideCancelButton={props.hideCancelButton}
        onCancel={onCancel}
        onSubmit={() => onConfirm(getCaptchaAnswer(position))}
      />
    </div>
  )
})
