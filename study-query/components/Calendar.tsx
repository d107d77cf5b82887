/*
 * Shows a calendar for choosing one day, in the language of the page. The locale is loaded when
 * first needed, and rendering suspends until it is there, so a Suspense boundary has to stand
 * above.
 */
import { DayPicker, type DayPickerLocale } from '@daypicker/react'
import { observer } from 'mobx-react-lite'
import { use, useState } from 'react'
import { i18n } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { QidoIcon, type QidoIconName } from './kit/QidoIcon'
import styles from './StudyCalendar.module.css'

const LOCALES: Record<Language, () => Promise<DayPickerLocale>> = {
  [Language.En]: async () => (await import('@daypicker/react/locale/en-US')).enUS,
  [Language.De]: async () => (await import('@daypicker/react/locale/de')).de,
  [Language.Ru]: async () => (await import('@daypicker/react/locale/ru')).ru,
  [Language.Fr]: async () => (await import('@daypicker/react/locale/fr')).fr,
  [Language.Es]: async () => (await import('@daypicker/react/locale/es')).es,
  [Language.It]: async () => (await import('@daypicker/react/locale/it')).it,
  [Language.Ja]: async () => (await import('@daypicker/react/locale/ja')).ja,
  [Language.Pt]: async () => (await import('@daypicker/react/locale/pt')).pt,
  [Language.Tr]: async () => (await import('@daypicker/react/locale/tr')).tr,
  [Language.Ar]: async () => (await import('@daypicker/react/locale/ar')).ar,
}

/**
 * Holds promises, not locales: use() needs the same promise on each render, as a new one would
 * suspend the calendar again.
 */
const loaded = new Map<Language, Promise<DayPickerLocale | undefined>>()

/** Without it the calendar speaks English. */
function loadLocale(language: Language) {
  // A failed load turns into undefined and is kept as such, so it isn't tried again while the page
  // lives.
  const known = loaded.get(language) ?? LOCALES[language]().catch(() => undefined)
  loaded.set(language, known)
  return known
}

const FIRST_YEAR = 1970

/** Both the calendar and the icons turn round with the line of reading: once is enough. */
function getArrow(orientation?: string): QidoIconName {
  if (orientation === 'down') return 'arrowDown'
  // In a right-to-left language 'right' yields 'arrowLeft', just as 'left' does in a left-to-right
  // one; the icon is then mirrored by its own turning.
  return orientation === (getReadingDirection() > 0 ? 'left' : 'right') ? 'arrowLeft' : 'arrowRight'
}

type Props = { date: Date | null; onChoose: (date: Date | null) => void }

export default observer(function Calendar({ date, onChoose }: Props) {
  // Month 11 is December, so the choice ends with the current year. It is worked out once, when
  // the calendar is mounted.
  const [lastMonth] = useState(() => new Date(new Date().getFullYear(), 11))
  // Suspends on the first render in a language, even if the load is going to fail.
  const locale = use(loadLocale(i18n.language as Language))
  return (
    <DayPicker
      mode="single"
      selected={date ?? undefined}
      defaultMonth={date ?? undefined}
      onSelect={day => onChoose(day ?? null)}
      startMonth={new Date(FIRST_YEAR, 0)}
      endMonth={lastMonth}
      captionLayout="dropdown"
      navLayout="around"
      weekStartsOn={1}
      locale={locale}
      dir={document.documentElement.dir}
      showOutsideDays
      fixedWeeks
      reverseYears
      autoFocus
      components={{
        Chevron: ({ orientation }) => <QidoIcon name={getArrow(orientation)} size={orientation === 'down' ? 16 : 20} />,
      }}
      classNames={styles}
    />
  )
})
