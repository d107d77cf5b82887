/*
 * Turns the date choice of the search form into a first and a last day, either of which may be
 * missing.
 */
import { type PickerOption, StudyDatePreset } from './study-search-values'

type Range = { from?: Date; to?: Date }

/**
 * Counts calendar days, not spans of 24 hours; Date carries day 0 or 32 over into the neighbouring
 * month.
 */
const addDays = (day: Date, count: number) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + count)

const PRESETS: Record<StudyDatePreset, (today: Date) => Range> = {
  [StudyDatePreset.Any]: () => ({}),
  [StudyDatePreset.CustomDate]: () => ({}),
  [StudyDatePreset.Today]: today => ({ from: today, to: today }),
  [StudyDatePreset.LastTwoDays]: today => ({ from: addDays(today, -1), to: today }),
  [StudyDatePreset.ThisWeek]: today => {
    // getDay counts from Sunday as 0: Wednesday (3) goes back 2 days, Sunday (0) goes back 6.
    const monday = addDays(today, -((today.getDay() + 6) % 7))
    return { from: monday, to: addDays(monday, 6) }
  },
  [StudyDatePreset.LastTwoWeeks]: today => ({ from: addDays(today, -13), to: today }),
}

/** The days that a choice stands for: a preset, or the one day that was picked in the calendar. */
export function getStudyDates({ id }: PickerOption, customDate: Date | null, today = new Date()): Range {
  if (customDate && id === String(customDate.getTime())) return { from: customDate }
  // An unknown id sets no limit of dates.
  return PRESETS[id as StudyDatePreset]?.(today) ?? {}
}
