/*
 * Keeps the page's settings in observable fields and lets MobX reactions write the lasting ones to
 * QidoStorage, so a setter only has to change its field. Values shared by all users are read by
 * `init`. Archives and the active one are filed by user id and wait for `initializePacsServers`.
 * Forms are shared but keyed by archive id, so the form in use depends on both. Storage events
 * bring in what another search has changed.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { bind } from 'src/core/base/decorators'
import { isRecord } from 'src/core/validation/is-record'
import { Language } from 'src/core/language/languages'
import { DEMO_ARCHIVE } from 'src/core/study-search/demo-archive'
import type { StudySearchValues } from '../search/study-search-values'
import { loadTexts } from '../texts'
import type { PacsServer } from './pacs-store'
import { QidoBaseStore } from './qido-base-store'
import type { QidoRootStore } from './qido-root-store'
import { QidoStorageKey } from 'src/core/study-search/stored-searches'
import { QidoStorage } from './qido-storage'

type Forms = Record<string, StudySearchValues>

/**
 * The login may be empty but has to be text, and the address has to parse. An entry that fails is
 * left out of the list.
 */
const isServer = (value: unknown): value is PacsServer =>
  isRecord(value) &&
  ['id', 'title', 'url', 'username', 'password'].every(name => typeof value[name] === 'string') &&
  URL.canParse(value.url as string)

/** What is kept for each user. Older versions kept one value for everybody: it becomes this user's. */
function readOfUsers(key: QidoStorageKey, isOldForm: (value: unknown) => boolean, userId: string) {
  const stored = QidoStorage.getValue(key)
  if (!isOldForm(stored)) return isRecord(stored) ? stored : {}
  // A stored list `[x]` becomes `{ u1: [x] }` when u1 comes first. It is written back at once, so
  // u2 finds an object without an own entry and gets nothing.
  const ofUsers = { [userId]: stored }
  QidoStorage.setValue(key, ofUsers)
  return ofUsers
}

function readServers(userId: string): PacsServer[] {
  const servers = readOfUsers(QidoStorageKey.PacsServers, Array.isArray, userId)[userId]
  return Array.isArray(servers) ? servers.filter(isServer) : []
}

const isTextList = (value: unknown) => Array.isArray(value) && value.every(item => typeof item === 'string')
const isTrue = (value: unknown) => value === true

/** What is stored for everybody, by the field that holds it, and what may be read back. */
const PERSISTED_QIDO_SETTINGS = [
  [QidoStorageKey.DicomFormFields, 'oDicomFormFields', isRecord],
  [QidoStorageKey.Title, 'oTitle', (value: unknown) => typeof value === 'string'],
  [QidoStorageKey.DicomGridFieldsOrder, 'oDicomGridFieldsOrder', isTextList],
  [QidoStorageKey.LogoConfiguredOnce, 'oLogoConfiguredOnce', isTrue],
  [QidoStorageKey.TitleConfiguredOnce, 'oTitleConfiguredOnce', isTrue],
] as const

/** What the page remembers, and what the host says about language and look. */
export class QidoSettingsStore extends QidoBaseStore {
  @observable accessor oInterfaceLanguage = Language.En
  @observable accessor oDarkMode = false
  /**
   * Only replacing the whole object is noticed. A form changed in place would neither be stored
   * nor shown.
   */
  @observableRef accessor oDicomFormFields: Forms = {}
  @observable accessor oTitle = ''
  @observable accessor oLogo: string | null = null
  @observable accessor oLogoConfiguredOnce = false
  @observable accessor oTitleConfiguredOnce = false
  @observableRef accessor oDicomGridFieldsOrder: readonly string[] = []
  @observableRef accessor oPacsServers: readonly PacsServer[] = []
  /**
   * Null stands for the first archive in the list.
   */
  @observable accessor oActivePacsId: string | null = null
  /** Empty until the host names its user. */
  userId = ''

  constructor(rootStore: Pick<QidoRootStore, 'urlPayload'>) {
    super()
    // Reads before the reactions exist, so a stored title or logo does not count as newly
    // configured here.
    this.init()
    // One call has to take all reactions: a second one would replace the list of disposers, and
    // `destroy` would miss the earlier ones.
    this.setupReactions(
      ...PERSISTED_QIDO_SETTINGS.map(([key, field]) =>
        reaction(
          () => this[field],
          value => QidoStorage.setValue(key, value),
        ),
      ),
      reaction(
        () => this.oPacsServers,
        servers => this.storeOfUser(QidoStorageKey.PacsServers, servers),
      ),
      reaction(
        () => this.oActivePacsId,
        id => this.storeOfUser(QidoStorageKey.ActivePacsId, id),
      ),
      reaction(
        () => this.oLogo,
        logo => {
          // A removed logo is stored as an empty text, which `init` takes for none. Removing it
          // counts as configuring it too.
          QidoStorage.setBase64(QidoStorageKey.Logo, logo ?? '')
          this.setLogoConfiguredOnce(true)
        },
      ),
      reaction(
        () => this.oTitle,
        () => this.setTitleConfiguredOnce(true),
      ),
      reaction(() => this.oInterfaceLanguage, loadTexts),
    )
    window.addEventListener('storage', this.handleStorage)
    const { locale } = rootStore.urlPayload
    // Comes after the reactions, since it is the change of language that loads the texts.
    if (locale) this.setInterfaceLanguage(locale)
  }

  /** The form last searched with on the archive in use. */
  @computed get cActiveDicomFormFields(): StudySearchValues | null {
    const server = this.oPacsServers.find(({ id }) => id === this.oActivePacsId)
    // An active id without an archive gives no form at all. The first archive steps in only when
    // no id is set.
    const used = this.oActivePacsId ? server : this.oPacsServers[0]
    return (used && this.oDicomFormFields[used.id]) ?? null
  }

  /**
   * Reads what is stored. A browser's page does so twice: at its start it doesn't know yet that its values lie where
   * browsers have them.
   */
  @actionBound init() {
    this.oLogo = QidoStorage.getBase64(QidoStorageKey.Logo) || this.oLogo
    for (const [key, field, isFit] of PERSISTED_QIDO_SETTINGS) {
      const value = QidoStorage.getValue(key)
      // An empty or false value is passed over as well as an unfit one, so the field keeps what it
      // has.
      if (value && isFit(value)) Object.assign(this, { [field]: value })
    }
  }

  /** The host has named its user: their archives take the place of whatever is there. */
  @actionBound initializePacsServers(userId: string) {
    // Everything below is one action: the reactions run after its end, when `userId` already fits,
    // so the new archives are not filed under the user before.
    this.userId = userId
    const activeId = readOfUsers(QidoStorageKey.ActivePacsId, value => typeof value === 'string', userId)[userId]
    this.oPacsServers = readServers(userId)
    this.assignDefaultValues()
    // An id whose archive is gone turns into null, and the first archive is used.
    this.oActivePacsId = this.oPacsServers.find(({ id }) => id === activeId)?.id ?? null
    // Has to follow the reading of the archives, because the old form is filed under the first
    // one's id.
    this.migrateDicomFormFields()
  }

  destroy() {
    super.destroy()
    // Works only because the handler is bound once: the very function that was added has to be
    // passed here.
    window.removeEventListener('storage', this.handleStorage)
  }

  @actionBound setInterfaceLanguage(language: Language) {
    this.oInterfaceLanguage = language
  }
  @actionBound setDarkMode(isDark: boolean) {
    this.oDarkMode = isDark
  }
  @actionBound setDicomFormFields(forms: Forms) {
    this.oDicomFormFields = forms
  }
  @actionBound setTitle(title: string) {
    this.oTitle = title
  }
  @actionBound setLogo(logo: string | null) {
    this.oLogo = logo
  }
  @actionBound setLogoConfiguredOnce(isConfigured: boolean) {
    this.oLogoConfiguredOnce = isConfigured
  }
  @actionBound setTitleConfiguredOnce(isConfigured: boolean) {
    this.oTitleConfiguredOnce = isConfigured
  }
  @actionBound setDicomGridFieldsOrder(order: readonly string[]) {
    this.oDicomGridFieldsOrder = order
  }
  @actionBound setPacsServers(servers: readonly PacsServer[]) {
    this.oPacsServers = servers
  }
  @actionBound setActivePacsId(id: string | null) {
    this.oActivePacsId = id
  }

  /** Another search beside this one has changed a list: an older one written from here would undo that. */
  @bind private handleStorage({ key }: StorageEvent) {
    // The active id is not taken over, so each search keeps its own selection. The list goes back
    // to storage by its reaction, but an unchanged text raises no further event.
    if (key === QidoStorageKey.PacsServers && this.userId) this.setPacsServers(readServers(this.userId))
    if (key !== QidoStorageKey.DicomFormFields) return
    const forms = QidoStorage.getValue(key)
    // A value that cannot be read comes as an empty text and leaves the forms here alone.
    if (isRecord(forms)) this.setDicomFormFields(forms as Forms)
  }

  private assignDefaultValues() {
    const { title, url } = DEMO_ARCHIVE
    // Only an empty list gets the demo archive. It is then stored like any other, so its random id
    // stays the same after a reload.
    if (this.oPacsServers.length || !URL.canParse(url)) return
    this.oPacsServers = [{ id: crypto.randomUUID(), title, url, username: '', password: '' }]
  }

  /** Older versions kept one form for all archives. */
  private migrateDicomFormFields() {
    const [first] = this.oPacsServers
    // Forms by archive have archive ids as keys, so a StudyDate at the top gives the single old
    // form away. Without an archive it waits for a later call.
    if (!first || !('StudyDate' in this.oDicomFormFields)) return
    this.oDicomFormFields = { [first.id]: this.oDicomFormFields as unknown as StudySearchValues }
  }

  private storeOfUser(key: QidoStorageKey, value: unknown) {
    // Before the host has named its user, the value would be filed under an empty id.
    if (!this.userId) return
    const stored = QidoStorage.getValue(key)
    // Reads again before writing, so other users' entries survive: u2's list is added beside u1's.
    // Spreading `false` adds nothing.
    QidoStorage.setValue(key, { ...(isRecord(stored) && stored), [this.userId]: value })
  }
}
