import { ThemeStore } from 'src/core/theme/theme-store'
import { IframeComStore } from './iframe-com-store'
import { PacsStore } from './pacs-store'
import { QidoSettingsStore } from './qido-settings-store'
import { QidoStore } from './qido-store'
import { parseUrlPayload } from './url-payload'

/** Everything that the page knows. The order matters: the last one tells the host that the page is there. */
export class QidoRootStore {
  readonly urlPayload = parseUrlPayload()
  readonly themeStore = new ThemeStore()
  readonly settingsStore = new QidoSettingsStore(this)
  readonly pacsStore = new PacsStore(this)
  readonly qidoStore = new QidoStore(this)
  readonly iframeComStore = new IframeComStore(this)
}
