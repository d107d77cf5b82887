/*
 * Draws six weeks of days around one piece of state, `day`, which is both the month in view and
 * the one day Tab can reach. The arrow buttons, the two selects and the keys in STEPS all just
 * move `day`; the parent hears nothing until a day button is clicked and `onChoose` runs. After a
 * move the effect takes the focus along, but only if it was already in the grid.
 */
import { addDays } from 'date-fns/addDays'
import { addMonths } from 'date-fns/addMonths'
import { format } from 'date-fns/format'
import { isSameDay } from 'date-fns/isSameDay'
import { isSameMonth } from 'date-fns/isSameMonth'
import { startOfMonth } from 'date-fns/startOfMonth'
import { startOfWeek } from 'date-fns/startOfWeek'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { classNames } from '../class-names'
import field from '../Field/Field.module.css'
import { useHangingLayer } from '../Field/use-hanging-layer'
import { IconButton } from '../IconButton/IconButton'
import { useTranslation } from '../use-translation'
import styles from './Calendar.module.css'

type Props = {
  date: Date | null
  min?: Date
  max?: Date
  label?: string
  onChoose: (date: Date) => void
}

const FIRST_YEAR = 1870
const YEARS_AHEAD = 20
const WEEKS = 6

/**
 * The reading direction is asked for at each press, not when the module loads. addMonths keeps to
 * the end of a shorter month: PageUp on 31 March gives the last day of February.
 */
const STEPS: Record<string, (day: Date) => Date> = {
  ArrowLeft: day => addDays(day, -getReadingDirection()),
  ArrowRight: day => addDays(day, getReadingDirection()),
  ArrowUp: day => addDays(day, -7),
  ArrowDown: day => addDays(day, 7),
  PageUp: day => addMonths(day, -1),
  PageDown: day => addMonths(day, 1),
}

/** One month; names and first day of the week are those of the date language. */
export function Calendar({ date, min, max, label, onChoose }: Props) {
  const t = useTranslation()
  // Taken once on mount, so all renders agree on the marked day and on the range of years.
  const [today] = useState(() => new Date())
  const [day, setDay] = useState(date ?? today)
  const grid = useRef<HTMLDivElement>(null)
  const layer = useHangingLayer()

  // What is typed into the field is shown here.
  const [known, setKnown] = useState(date?.getTime())
  // Compared by time, because the parent may pass a new object for the same date on each render.
  // Without storing the new time first, the condition would stay true and the component would
  // render without end. A date that becomes null leaves the month in view as it is.
  if (date && date.getTime() !== known) {
    setKnown(date.getTime())
    setDay(date)
  }

  // Runs after the render, when the button for a day in another month exists. The check keeps the
  // focus on a select or an arrow button while that is being used.
  useEffect(() => {
    if (grid.current?.contains(document.activeElement))
      grid.current.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
  }, [day])

  // Both bounds are themselves allowed. The days of the grid begin at midnight, so a `max` of
  // midnight on 1 January 2026 still lets that day be chosen.
  const isAllowed = (other: Date) => (!min || other >= min) && (!max || other <= max)
  // November 1961 began on a Wednesday: in weeks from Monday the grid runs from 30 October to 10
  // December. At most 6 days come before the 1st, and 6 + 31 fit into 42.
  const first = startOfWeek(startOfMonth(day))
  const days = Array.from({ length: WEEKS * 7 }, (_, index) => addDays(first, index))
  // Without `max`, a calendar opened in 2026 lists 2046 down to 1870, the newest year first.
  const lastYear = (max ?? today).getFullYear() + (max ? 0 : YEARS_AHEAD)
  const firstYear = min?.getFullYear() ?? FIRST_YEAR
  const years = Array.from({ length: lastYear - firstYear + 1 }, (_, index) => lastYear - index)
  // Goes to the 1st, since a day such as the 31st would spill over into the next month where it
  // does not exist.
  const setMonth = (year: number, month: number) => setDay(new Date(year, month, 1))

  // Keys without a step, such as Escape, go on to the field around the calendar, which closes it.
  const handleKeyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key]
    if (!step) return
    event.preventDefault()
    event.stopPropagation()
    setDay(step(day))
  }

  return (
    <div ref={layer} role="dialog" aria-label={label} className={classNames(field.layer, styles.calendar)}>
      <div className={styles.head}>
        <IconButton icon="arrowLeft" tooltipText={t('buttons.previous')} onClick={() => setDay(addMonths(day, -1))} />
        <select
          aria-label={t('forms.labels.month')}
          value={day.getMonth()}
          onChange={event => setMonth(day.getFullYear(), Number(event.target.value))}
        >
          {Array.from({ length: 12 }, (_, month) => (
            <option key={month} value={month}>
              {format(new Date(2000, month, 1), 'LLLL')}
            </option>
          ))}
        </select>
        <select
          aria-label={t('forms.labels.year')}
          value={day.getFullYear()}
          onChange={event => setMonth(Number(event.target.value), day.getMonth())}
        >
          {years.map(year => (
            <option key={year}>{year}</option>
          ))}
        </select>
        <IconButton icon="arrowRight" tooltipText={t('buttons.next')} onClick={() => setDay(addMonths(day, 1))} />
      </div>
      <div className={styles.days} aria-hidden="true">
        {days.slice(0, 7).map(weekday => (
          <span key={weekday.getDay()}>{format(weekday, 'EEEEEE')}</span>
        ))}
      </div>
      <div ref={grid} className={styles.days} onKeyDown={handleKeyDown}>
        {days.map(other => (
          <button
            key={other.getTime()}
            type="button"
            tabIndex={isSameDay(other, day) ? 0 : -1}
            disabled={!isAllowed(other)}
            aria-label={format(other, 'PPPP')}
            aria-pressed={date !== null && isSameDay(other, date)}
            aria-current={isSameDay(other, today) ? 'date' : undefined}
            className={classNames(!isSameMonth(other, day) && styles.outside)}
            onClick={() => onChoose(other)}
          >
            {other.getDate()}
          </button>
        ))}
      </div>
    </div>
  )
}
