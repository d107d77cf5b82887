import { autorun } from 'mobx'
import { createRoot } from 'react-dom/client'
import { applyTheme } from 'src/components/UI/theme'
import { i18n } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { QidoApp } from './components/QidoApp'
import { QidoRootContext } from './components/qido-root-context'
import { QidoRootStore } from './stores/qido-root-store'
import { followTextSize } from './text-size'
import { textsLoaded } from './texts'

/** A host that says nothing for so long has nothing to say. */
const HOST_WAIT_MS = 300

const root = new QidoRootStore()
Object.assign(window, { root })
const { settingsStore, themeStore, iframeComStore } = root

autorun(() => {
  themeStore.setDarkTheme(settingsStore.oDarkMode)
  applyTheme(themeStore.cPalettes, themeStore.oDarkTheme)
})
followTextSize()
i18n.subscribe(() => {
  const { language } = i18n
  Object.assign(document.documentElement, { lang: language, dir: language === Language.Ar ? 'rtl' : 'ltr' })
})

// Until the host has said in which language and colours it is, nothing is drawn that would change at once.
if (window.parent !== window) {
  await Promise.race([
    iframeComStore.introduced.then(textsLoaded),
    new Promise(resolve => setTimeout(resolve, HOST_WAIT_MS)),
  ])
}
createRoot(document.getElementById('root')!).render(
  <QidoRootContext value={root}>
    <QidoApp />
  </QidoRootContext>,
)
