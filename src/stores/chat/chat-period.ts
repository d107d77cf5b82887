import { readDate } from 'src/core/time/date-text'
import type { Period } from 'src/storage/records'

/** A period that moves with the day. */
export enum StaticPeriod {
  Today = 'Today',
  Days3 = 'Days3',
  Week = 'Week',
  Month = 'Month',
  Months3 = 'Months3',
  Year = 'Year',
}

/** `days` counts today too. */
export const STATIC_PERIODS: Readonly<Record<StaticPeriod, { label: string; days: number }>> = {
  [StaticPeriod.Today]: { label: 'content.descriptions.filter_today', days: 1 },
  [StaticPeriod.Days3]: { label: 'content.descriptions.filter_three_days', days: 3 },
  [StaticPeriod.Week]: { label: 'content.descriptions.filter_week', days: 7 },
  [StaticPeriod.Month]: { label: 'content.descriptions.filter_month', days: 30 },
  [StaticPeriod.Months3]: { label: 'content.descriptions.filter_three_month', days: 90 },
  [StaticPeriod.Year]: { label: 'content.descriptions.filter_year', days: 365 },
}

/** Either a static period or two dates ("yyyy-MM-dd"), or neither. */
export type ChatPeriodState = { static: StaticPeriod | null; from: string | null; to: string | null }

export const NO_PERIOD: ChatPeriodState = { static: null, from: null, to: null }

/** The local midnight so many days after that of `date`; a day may have 23 or 25 hours. */
const shiftDay = (date: Date, days: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

const endOfDay = (date: Date) => shiftDay(date, 1).getTime() - 1

/** The bounds of a period, in the clock of the device; nothing without one. */
export function getPeriodBounds({ static: period, from, to }: ChatPeriodState, now = new Date()): Period | undefined {
  if (period) return { from: shiftDay(now, 1 - STATIC_PERIODS[period].days).getTime(), to: endOfDay(now) }
  const [start, end] = [from, to].map(text => (text ? readDate(text) : null))
  return start || end ? { from: start?.getTime() ?? null, to: end && endOfDay(end) } : undefined
}

/** What of a period lies beyond one end of a list of messages, that end's own moment included. */
export function getPeriodBeyond(edge: number | undefined, newer: boolean, bounds: Period | undefined): Period {
  const { from, to } = bounds ?? { from: null, to: null }
  if (edge === undefined) return { from, to }
  return newer ? { from: Math.max(edge, from ?? edge), to } : { from, to: Math.min(edge, to ?? edge) }
}
