/*
 * Lets the user limit the chat to a fixed period or to days of their own, and sums the choice up
 * on the opener. The chat store holds the period; its bounds are worked out from it on each draw
 * and decide what the opener says, whether it is active and whether the box for everything is
 * ticked. Each field writes straight to the store.
 */
import { observer } from 'mobx-react-lite'
import { getDateLocaleFormat, writeDate } from 'src/core/time/date-text'
import { getPeriodBounds, STATIC_PERIODS, StaticPeriod } from 'src/stores/chat/chat-period'
import { useRoot, useSession } from '../../contexts'
import { Checkbox } from '../../UI/Checkbox/Checkbox'
import { DatePicker } from '../../UI/DatePicker/DatePicker'
import { ListOpener } from '../../UI/ListOpener/ListOpener'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { RadioButtonGroup } from '../../UI/RadioButton/RadioButtonGroup'
import { useTranslation } from '../../UI/use-translation'
import filters from '../ChatPanel/ChatPanel.module.css'

/** Shown where a range has no beginning. */
const FIRST_DAY = new Date(2000, 0, 1)

/**
 * Made once when the module loads, as the choice of periods doesn't depend on the user.
 */
const PERIODS = Object.values(StaticPeriod).map(period => ({
  id: period,
  value: period,
  label: STATIC_PERIODS[period].label,
}))

/** From which days messages are shown. */
export const ChatPeriod = observer(function ChatPeriod() {
  const t = useTranslation()
  const { cInterfaceLanguage } = useRoot().settingsStore
  // The period can hold a fixed choice and two typed days. What isn't set is passed to its field
  // as an empty string.
  const { oPeriod, updateStaticPeriod, updatePeriodDate, resetPeriod } = useSession().chatStore
  // The opener and both date fields share this format, so a day looks the same in all three.
  const format = getDateLocaleFormat(cInterfaceLanguage)
  // Without bounds there is no limit: the opener shows its plain name. With only an end, it shows
  // the first of January 2000 as the beginning, which is for show and filters nothing; with only a
  // beginning, the word for today stands at the end.
  const bounds = getPeriodBounds(oPeriod)
  // Takes a time in milliseconds, as the bounds hold it.
  const write = (time: number) => writeDate(new Date(time), format)
  return (
    <PopupActions
      hasFields
      renderOpener={(isOpen, toggle) => (
        <ListOpener opens="dialog" isOpen={isOpen} active={!!bounds} onClick={toggle} onReset={resetPeriod}>
          {bounds ? (
            <span className={filters.range}>
              <span>{write(bounds.from ?? FIRST_DAY.getTime())}</span>
              <span>{bounds.to ? write(bounds.to) : t('content.descriptions.today_period')}</span>
            </span>
          ) : (
            t('content.descriptions.opener_period')
          )}
        </ListOpener>
      )}
    >
      {() => (
        <div className={filters.menu}>
          <Checkbox
            name="allPeriods"
            label={t('content.descriptions.chat_filters_all')}
            value={!bounds}
            onChange={resetPeriod}
          />
          <RadioButtonGroup
            name="fixedPeriod"
            label={t('content.descriptions.opener_period')}
            className={filters.section}
            items={PERIODS}
            value={oPeriod.static ?? ''}
            onChange={value => updateStaticPeriod(value as StaticPeriod)}
          />
          <div className={filters.section}>
            <DatePicker
              name="filterFrom"
              label={t('forms.labels.filter_from')}
              dateLocaleFormat={format}
              value={oPeriod.from ?? ''}
              onChange={value => updatePeriodDate('from', value)}
            />
            <DatePicker
              name="filterTo"
              label={t('forms.labels.filter_to')}
              dateLocaleFormat={format}
              value={oPeriod.to ?? ''}
              onChange={value => updatePeriodDate('to', value)}
            />
          </div>
        </div>
      )}
    </PopupActions>
  )
})
