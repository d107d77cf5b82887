import { i18n } from 'src/core/language/i18n'
import { getDateLocaleFormat, writeDate } from 'src/core/time/date-text'

const pad = (value: number) => String(value).padStart(2, '0')

/** As the app writes dates in the interface's language. */
export const formatShortDate = (date: Date) => writeDate(date, getDateLocaleFormat(i18n.language))

export const formatShortDateTime = (date: Date) =>
  `${formatShortDate(date)} ${pad(date.getHours())}:${pad(date.getMinutes())}`
