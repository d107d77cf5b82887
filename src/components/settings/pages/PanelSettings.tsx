/*
 * Turns tables of rows into settings pages. `createPage` binds a table to a component, `Sections`
 * walks through it, and each row becomes a `ChoiceSetting` if it has `options`, otherwise a
 * `SwitchSetting`. Both find their value and setter in the user settings store by name: a row with
 * setting `X` uses `oX` and `setX`.
 */
import { observer } from 'mobx-react-lite'
import { Fragment } from 'react'
import { SoundName } from 'src/stores/media/sounds'
import { useSession } from '../../contexts'
import { TestSound } from '../../media/AudioVideoSettings/TestSound'
import { InputRow } from '../../UI/Label/Label'
import { Select } from '../../UI/Select/Select'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import {
  CALLER_SETTINGS,
  type ChoiceRow,
  CONFERENCE_SETTINGS,
  DIALOG_SETTINGS,
  HOME_SETTINGS,
  type PanelSettingsSection,
  type SwitchRow,
} from './panel-settings'
import { Title } from './Title'

const SwitchSetting = observer(function SwitchSetting(row: SwitchRow) {
  // `!== isInverted` turns the value round both ways for settings that disable something. Stored
  // false is shown as on; switching it off passes false, and false !== true stores true.
  // `onlyWithout` names another setting that blocks this one while it is on.
  const { setting, label, isInverted = false, onlyWithout } = row
  const t = useTranslation()
  const user = useSession().userSettingsStore
  return (
    <Toggle
      name={setting}
      label={t(label)}
      labelFirst
      value={user[`o${setting}`] !== isInverted}
      disabled={onlyWithout && user[`o${onlyWithout}`]}
      onChange={value => user[`set${setting}`](value !== isInverted)}
    />
  )
})

const ChoiceSetting = observer(function ChoiceSetting({ setting, label, options }: ChoiceRow) {
  const t = useTranslation()
  const user = useSession().userSettingsStore
  const value = user[`o${setting}`]
  // The cast is needed because the setter's parameter differs from setting to setting. The select
  // only knows strings, so the type of the current value decides what is stored: where 2 stands
  // now, '3' becomes 3; a text stays a text.
  const set = user[`set${setting}`] as (value: string | number) => void
  return (
    <InputRow label={t(label)} htmlFor={setting}>
      <Select
        name={setting}
        options={options}
        value={String(value)}
        onChange={next => set(typeof value === 'number' ? Number(next) : next)}
      />
    </InputRow>
  )
})

/** What a panel does that can be chosen. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Sections({ sections }: { sections: readonly PanelSettingsSection[] }) {
  const t = useTranslation()
  return sections.map(({ title, rows }, i) => (
    <Fragment key={title ?? i}>
      {title && <Title>{t(title)}</Title>}
      {rows.map(row =>
        'options' in row ? <ChoiceSetting key={row.setting} {...row} /> : <SwitchSetting key={row.setting} {...row} />,
      )}
    </Fragment>
  ))
}

/**
 * Each call makes a new component type, so it has to be called once per page, outside rendering.
 * Called during a render, it would make React mount the page anew each time.
 */
const createPage = (sections: readonly PanelSettingsSection[]) =>
  observer(function PanelSettings() {
    return <Sections sections={sections} />
  })

export const HomePanelSettings = createPage(HOME_SETTINGS)
export const DialogPanelSettings = createPage(DIALOG_SETTINGS)
export const ConferencePanelSettings = createPage(CONFERENCE_SETTINGS)

/**
 * Written out because it has more than rows: below them the ring tone can be tried with the user's
 * sound configuration.
 */
export const CallerPanelSettings = observer(function CallerPanelSettings() {
  const { cMultiDeviceSoundConfig } = useSession().userSettingsStore
  return (
    <>
      <Sections sections={CALLER_SETTINGS} />
      <TestSound sound={SoundName.Ring} config={cMultiDeviceSoundConfig} />
    </>
  )
})
