/*
 * Chooses the interface language and, for an active session, the clock format and time zone. The
 * language can be set with or without a session; `TimeSettings` needs the user's store and is left
 * out when there is none.
 */
import { observer } from 'mobx-react-lite'
import { type Language, LANGUAGE_OPTIONS } from 'src/core/language/languages'
import { TIME_ZONE_OPTIONS, type TimeZone } from 'src/core/time/time-zones'
import type { UserSettingsStore } from 'src/stores/settings/user-settings-store'
import { useRoot } from '../../contexts'
import { Select } from '../../UI/Select/Select'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import { Title } from './Title'

export const LanguageSettings = observer(function LanguageSettings() {
  const t = useTranslation()
  const { settingsStore, sessionsStore } = useRoot()
  // Undefined while no session is active; both the language setter and the time section depend on
  // it.
  const user = sessionsStore.cActiveSession?.userSettingsStore
  // With a session the choice goes to the user's settings, without one to the public setting. The
  // select shows `cInterfaceLanguage` in both cases, so that value has to follow whichever was
  // set.
  const setLanguage = user?.updateInterfaceLanguage ?? settingsStore.setPublicInterfaceLanguage
  return (
    <>
      <Title first>{t('headers.content.language')}</Title>
      <Select
        name="interfaceLanguage"
        label={t('content.labels.interface_language')}
        options={LANGUAGE_OPTIONS}
        value={settingsStore.cInterfaceLanguage}
        onChange={value => setLanguage(value as Language)}
      />
      {user && <TimeSettings user={user} />}
    </>
  )
})

/**
 * Gets the store as a prop, so it needs no check for a missing session. While the zone is set
 * automatically the select still shows `oTimezone` but can't be changed.
 */
const TimeSettings = observer(function TimeSettings({ user }: { user: UserSettingsStore }) {
  const t = useTranslation()
  return (
    <>
      <Title>{t('headers.content.time_zone')}</Title>
      <Toggle
        name="is24HourTime"
        label={t('content.labels.24_hour_time')}
        labelFirst
        value={user.oUse24HourTime}
        onChange={user.setUse24HourTime}
      />
      <Toggle
        name="isAutoSetTimeZone"
        label={t('content.labels.set_time_zone_automatically')}
        labelFirst
        value={user.oAutoSetTimezone}
        onChange={user.setAutoSetTimezone}
      />
      <Select
        name="timezone"
        label={t('headers.content.time_zone')}
        options={TIME_ZONE_OPTIONS}
        value={user.oTimezone}
        disabled={user.oAutoSetTimezone}
        onChange={value => user.setTimezone(value as TimeZone)}
      />
    </>
  )
})
