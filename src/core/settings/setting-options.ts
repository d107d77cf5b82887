/** What a settings list offers. A label is a number or a translation key; the value is a number as text. */
type SettingOption = { label: string; value: string }

const SECOND = 1000
const MINUTE = 60 * SECOND
const DAY = 24 * 60 * MINUTE

/** How many lines of a message the chat shows; -1: all. */
export enum QmailVisibleLines {
  All = '-1',
  _1 = '1',
  _2 = '2',
  _3 = '3',
  _4 = '4',
  _5 = '5',
  _6 = '6',
  _7 = '7',
  _8 = '8',
  _9 = '9',
  _10 = '10',
}

/** Number of days → milliseconds. */
export const DAY_PERIODS = {
  1: DAY,
  2: 2 * DAY,
  3: 3 * DAY,
  4: 4 * DAY,
  8: 8 * DAY,
  16: 16 * DAY,
  32: 32 * DAY,
  64: 64 * DAY,
} as const

function periods(unit: number, counts: number[]): SettingOption[] {
  return counts.map(count => ({ label: String(count), value: String(Math.round(count * unit)) }))
}

export const RING_VOLUME_OPTIONS: readonly SettingOption[] = [1, 2, 3, 4, 5].map(step => ({
  label: String(step),
  value: String(step / 5),
}))

export const HELD_CALL_TERMINATE_OPTIONS: readonly SettingOption[] = periods(MINUTE, [5, 10, 15, 20, 30, 40, 50, 60])

export const INCOMING_CALL_TERMINATE_OPTIONS: readonly SettingOption[] = periods(
  MINUTE,
  [0.2, 0.5, 1, 2, 3, 4, 6, 8, 10],
)

export const AUTOREAD_PERIOD_OPTIONS: readonly SettingOption[] = [
  { label: 'forms.options.never', value: '0' },
  ...periods(SECOND, [2, 4, 6, 8, 10, 20, 30, 60]),
]

/** Megabytes. In no list of settings: nothing keeps to this limit. */
export const ACCEPT_QMAIL_SIZE_OPTIONS: readonly SettingOption[] = [
  ...periods(1, [1, 2, 5, 10, 50, 100, 500, 1000]),
  { label: '>1000', value: '-1' },
]

export const QMAIL_VISIBLE_LINES_OPTIONS: readonly SettingOption[] = Object.values(QmailVisibleLines).map(value => ({
  label: value === QmailVisibleLines.All ? 'forms.options.all' : value,
  value,
}))

export const DAY_PERIOD_OPTIONS: readonly SettingOption[] = Object.entries(DAY_PERIODS).map(([days, ms]) => ({
  label: days,
  value: String(ms),
}))

/** Pixels. */
export const LINE_THICKNESS_OPTIONS: readonly SettingOption[] = periods(1, [1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
