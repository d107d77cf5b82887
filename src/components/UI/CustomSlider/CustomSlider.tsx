/*
 * A slider operated by pointer or keys, with optional labels and a graduation along its track. A
 * press measures the track and starts a drag; moves are then caught on the whole document, turned
 * into values by `valueAt` and reported one by one, until the release reports the last of them.
 * Keys take the same path through `change`, but without a drag. The component shows its own copy
 * of the value, which a new `value` from the owner replaces.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type PointerEvent as ReactPointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { classNames } from '../class-names'
import styles from './CustomSlider.module.css'
import { handlePosition, markPosition, type Scale, valueAfterKey, valueAt } from './slider-scale'

type Props = {
  value?: number
  min?: number
  max?: number
  /** Labels along the track, by value. */
  marks?: Readonly<Record<number, ReactNode>>
  /** Drawn inside the handle. */
  handle?: ReactNode
  handleClassName?: string
  disabled?: boolean
  hideMarksLine?: boolean
  isVertical?: boolean
  verticalReverseValue?: boolean
  /** On every change while dragging. */
  onChange?: (value: number) => void
  /** On release. */
  onAfterChange?: (value: number) => void
  className?: string
  /** The name for screen readers. */
  label?: string
}

/**
 * Start and length of the track along the slider's direction, in the pixels of pointer
 * coordinates.
 */
type Track = { start: number; length: number }

function measure(element: Element, isVertical?: boolean): Track {
  const { left, top, width, height } = element.getBoundingClientRect()
  // The rectangle is scaled by the zoom set on the body: at 0.5, a left edge of 200 becomes 100.
  // An unset zoom is an empty string, which converts to 0 and so falls back to 1.
  const zoom = Number(document.body.style.zoom) || 1
  return isVertical ? { start: top * zoom, length: height * zoom } : { start: left * zoom, length: width * zoom }
}

export function CustomSlider(props: Props) {
  const { value = 0, min = 0, max = 100, marks = {}, disabled, isVertical, verticalReverseValue, onChange } = props
  const scale: Scale = { min, max, isVertical, verticalReverseValue }
  // An own value: a slider whose owner doesn't feed its changes back still moves.
  const [own, setOwn] = useState(value)
  // The last `value` received. Comparing with it during rendering tells a new value from a mere
  // repeat: if the owner stays at 10 while the handle is dragged to 50, another render with 10
  // keeps 50, but one with 20 moves the handle to 20.
  const [given, setGiven] = useState(value)
  if (given !== value) {
    setGiven(value)
    setOwn(value)
  }
  // The value a release reports. `change` writes it at once, because a release may come before
  // React has rendered the last move; the effect covers values that came from the owner.
  const latest = useRef(own)
  useEffect(() => {
    latest.current = own
  }, [own])
  // Set from press to release; null means that no drag is going on.
  const drag = useRef<Track | null>(null)

  const change = (next: number) => {
    latest.current = next
    setOwn(next)
    onChange?.(next)
  }
  const follow = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
    if (!drag.current) return
    // The offset is counted from the left or the top end; `valueAt` does the rounding, the limits
    // and the turning of a vertical scale.
    change(valueAt((isVertical ? clientY : clientX) - drag.current.start, drag.current.length, scale))
  }

  // An effect event sees the current props and state, although the listeners below are attached
  // only once.
  const handleMove = useEffectEvent((event: PointerEvent) => {
    // Moves of further fingers are ignored, so a second touch can't pull the handle away.
    if (!drag.current || !event.isPrimary) return
    event.preventDefault()
    event.stopPropagation()
    follow(event)
  })
  const handleRelease = useEffectEvent(() => {
    drag.current = null
    if (!disabled) props.onAfterChange?.(latest.current)
  })
  useEffect(() => {
    // Caught on the way down, so that nothing else on the page acts on a drag.
    document.addEventListener('pointermove', handleMove, true)
    // Listening on the document lets a drag go on and end outside the slider. A cancelled pointer
    // ends it in the same way as a release.
    document.addEventListener('pointerup', handleRelease)
    document.addEventListener('pointercancel', handleRelease)
    return () => {
      // The capture flag has to match the one used when adding, or the listener would stay.
      document.removeEventListener('pointermove', handleMove, true)
      document.removeEventListener('pointerup', handleRelease)
      document.removeEventListener('pointercancel', handleRelease)
    }
  }, [])

  const handlePress = (event: ReactPointerEvent<HTMLElement>) => {
    if (disabled || !event.isPrimary) return
    // Measured once for the whole drag, before `follow`, which does nothing without it. The handle
    // thus jumps to the pressed place at once, before any move.
    drag.current = measure(event.currentTarget, isVertical)
    follow(event)
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    const next = disabled ? null : valueAfterKey(event.key, own, scale)
    // Null covers both a disabled slider and a key without a meaning here; the key then keeps its
    // usual effect, so Tab still moves on.
    if (next === null) return
    // Otherwise arrows, Page and Home or End would scroll the page as well.
    event.preventDefault()
    change(next)
    // A key press is a whole change in itself, so both callbacks are called, in the same order as
    // in a drag.
    props.onAfterChange?.(next)
  }

  // Positions are parts of the track from its top or left end, so they can be used directly as
  // percentages for this side.
  const side = isVertical ? 'top' : 'left'
  return (
    <div
      role="slider"
      dir="ltr" // a scale is a line of numbers
      tabIndex={disabled ? -1 : 0}
      aria-label={props.label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={own}
      aria-orientation={isVertical ? 'vertical' : 'horizontal'}
      aria-disabled={disabled || undefined}
      className={classNames(
        styles.slider,
        isVertical && styles.vertical,
        disabled && styles.disabled,
        props.hideMarksLine && styles.lineless,
        props.marks && styles.labelled,
        props.className,
      )}
      onPointerDown={handlePress}
      onKeyDown={handleKeyDown}
    >
      {!props.hideMarksLine && <Graduation marks={Object.keys(marks).map(Number)} scale={scale} />}
      {Object.entries(marks).map(([key, mark]) => (
        <span key={key} className={styles.mark} style={{ [side]: `${markPosition(Number(key), scale) * 100}%` }}>
          {mark}
        </span>
      ))}
      <span
        className={classNames(styles.handle, props.handleClassName)}
        style={{ [side]: `${handlePosition(own, scale) * 100}%` }}
      >
        {props.handle}
      </span>
    </div>
  )
}

/** One line for each mark, or an even division; the first and the last are longer. */
function Graduation({ marks, scale }: { marks: number[]; scale: Scale }) {
  const parts = scale.isVertical ? 6 : 10
  // Sorting makes the first and last index the outer ends, which `isLong` relies on; it works in
  // place, on an array made just for this call. Without marks there are 11 lines, or 7 on a
  // vertical slider, both ends included.
  const places = marks.length
    ? marks.sort((a, b) => a - b).map(mark => markPosition(mark, scale))
    : Array.from({ length: parts + 1 }, (_, index) => index / parts)
  // An even division also gets a long middle line: of 11 lines, index 5, which stands at 50%.
  const isLong = (index: number) =>
    index === 0 || index === places.length - 1 || (!marks.length && index === places.length >> 1)
  return (
    <svg className={styles.graduation} aria-hidden="true">
      {places.map((place, index) => {
        const [at, end] = [`${place * 100}%`, isLong(index) ? 8 : 4]
        return scale.isVertical ? (
          <line key={at} y1={at} y2={at} x2={end} />
        ) : (
          <line key={at} x1={at} x2={at} y2={end} />
        )
      })}
    </svg>
  )
}
