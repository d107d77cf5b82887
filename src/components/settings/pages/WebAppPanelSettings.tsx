/*
 * Lets the user choose a search engine, decide about links in web apps and manage bookmarks. The
 * first two are written to the user settings of the session as soon as they change. Bookmarks is
 * given the root's closeMainMenu, so closing from there closes the whole menu and not just this
 * page.
 */
import { observer } from 'mobx-react-lite'
import { SEARCH_ENGINES, SearchEngine } from 'src/core/settings/search-engines'
import { Bookmarks } from '../../web-apps/Bookmarks'
import { useRoot, useSession } from '../../contexts'
import { RadioButtonGroup } from '../../UI/RadioButton/RadioButtonGroup'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import { Title } from './Title'

/**
 * Built once on loading, as nothing here depends on the user or the language: the label is the
 * engine's own name, not a text key, hence useRawLabel below.
 */
const ITEMS = Object.values(SearchEngine).map(name => ({
  id: name,
  value: name,
  label: name,
  middleContent: <img src={SEARCH_ENGINES[name].icon} alt={name} width={20} height={20} />,
}))

export const WebAppPanelSettings = observer(function WebAppPanelSettings() {
  const t = useTranslation()
  const { closeMainMenu } = useRoot()
  const { userSettingsStore: user } = useSession()
  return (
    <>
      <Title first>{t('content.labels.search_engine')}</Title>
      <RadioButtonGroup
        name="searchEngine"
        label={t('content.labels.search_engine')}
        items={ITEMS}
        useRawLabel
        fullWidth
        value={user.oSearchEngine}
        onChange={value => user.setSearchEngine(value as SearchEngine)}
      />
      <Title>{t('content.labels.web_apps_links')}</Title>
      <Toggle
        name="linksInWebApps"
        label={t('forms.labels.links_in_web_apps')}
        labelFirst
        value={user.oLinksInWebApps}
        onChange={user.setLinksInWebApps}
      />
      <Bookmarks settingsMode onClose={closeMainMenu} />
    </>
  )
})
