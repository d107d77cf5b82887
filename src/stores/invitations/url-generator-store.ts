/*
 * Obtains conference links from the server and puts them into the message editor. The free
 * function builds the address; the store's method of the same name makes room in the editor, calls
 * it while the editor counts as loading, and inserts the result only if store and message are
 * still there.
 */
import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { translate } from 'src/core/language/i18n'
import { PanelId } from 'src/core/base/panel-id'
import { reportLate } from '../editor/editor-files-store'
import { COM_LINK_TYPE } from '../links/app-links'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'

/** A link by which anybody, with an account or without, calls whoever made it. Null when there is none; that is told. */
export async function createConferenceLink(hasVideo: boolean, restData: RestData): Promise<string | null> {
  const rights = { t: COM_LINK_TYPE, v: hasVideo ? '1' : '0', a: '1', c: '1', re: '1' }
  const result = await RestApi.createInviteParams(rights, restData)
  if (!result.success) {
    reportFailure(result)
    return null
  }
  const url = new URL(Environment.webAppUrl)
  // Encodes the value, so "a+b" is written as "a%2Bb", and leaves other parameters of the address
  // alone.
  url.searchParams.set('params', result.data.params)
  return url.href
}

/** Writes links to conferences into the message. */
export class UrlGeneratorStore extends BaseStore {
  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('UrlGenerator')
  }

  @bind @log() createVideoConferenceLink() {
    return this.createConferenceLink(true)
  }
  @bind @log() createAudioConferenceLink() {
    return this.createConferenceLink(false)
  }

  @bind @log('hasVideo') async createConferenceLink(hasVideo: boolean): Promise<void> {
    const { editorStore } = this._session
    // Comes before the request: whoever keeps the present message causes no link to be made.
    if (!editorStore.cIsEmpty && !(await editorStore.resetWithWarn())) return
    await editorStore.whileLoading(async isOver => {
      // Without "this" the name means the function above, not this method.
      const url = await createConferenceLink(hasVideo, this._session.cPrivateRestData)
      // A null has already been reported by the function, so nothing is told here.
      if (!url || this.destroyed) return
      // The message was replaced or reset during the request. The link is reported as late and not
      // inserted into what is there now.
      if (isOver()) return reportLate(this._session, [{ name: translate('content.labels.conferences') }])
      editorStore.insertContent(translate('content.labels.conference_link_template', { url }).trim())
      this.makeEditorVisible()
      this._root.closeMainMenu()
    })
  }

  /** Where nothing can be written to whoever is chosen, nobody is: the user picks the addressees. */
  @bind @log() makeEditorVisible() {
    const { editorStore, panelsStore, selectionStore } = this._session
    // Read before showPanel, so that nothing the panel change sets off can alter the choice below.
    const isHidden = editorStore._editorUiStore.cHideEditor
    panelsStore.showPanel(PanelId.Dialog)
    if (isHidden) selectionStore.activateBlankMode()
  }
}
