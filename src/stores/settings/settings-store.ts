/*
 * Holds the settings of the device itself and three versioned documents: general settings, legal
 * documents and translations. Each document comes first from the database or from the copy that
 * ships with the app, and its version is noted as `local`. A socket message fills in `remote`, a
 * reaction compares the two, and a download then stores and applies the newer edition. The setters
 * change memory alone; reactions write the public settings to the database, but not before
 * `initialize` has loaded them. The computed values prefer the active session's choice to that of
 * the device.
 */
import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import type { RestData } from 'src/api/rest-core'
import type { AppUpdatePayload } from 'src/api/socket-messages'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { type ColorThemeSetting, TextSize } from 'src/core/theme/appearance'
import { BaseStore } from 'src/core/base/base-store'
import { setDateLocale } from 'src/core/time/date-locale'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import { i18n, type Texts } from 'src/core/language/i18n'
import { detectLanguage, Language } from 'src/core/language/languages'
import { fetchPart, nextChance } from 'src/core/loading/program-parts'
import { isFit, oneOf, text } from 'src/core/validation/readers'
import { getLocalTimezone } from 'src/core/time/time-zones'
import {
  GENERAL_SETTINGS_DEFAULTS,
  type GeneralSettings,
  type GeneralSettingsDocument,
  getGeneralSettings,
} from 'src/storage/adapters/general-settings'
import { TEXTS_VERSION } from '../../texts/version'
import type { RootStore } from '../root-store'
import { APPEARANCE_DEFAULTS } from './appearance-defaults'
import { InterfaceTexts, layOver } from './interface-texts'
import { PublicSettingKey, readPublicSetting } from './public-settings'
import { like } from './setting-checks'
import {
  checkSettingsFile,
  fetchSettingsFile,
  type LegalDocument,
  SETTINGS_FILES,
  type SettingsDocument,
  type SettingsFile,
  type TermsAndPolicies,
  type Translations,
} from './settings-files'

/** `local`: the edition in use; `remote`: a newer one that the server has announced. */
type FileVersions = { local: number | null; remote: number | null }

/**
 * Ties a document to the way it is applied and to its pair of versions, so that `load`, `use` and
 * `download` can serve all three alike. `versions.get` reads an observable, which lets a reaction
 * track it.
 */
type FileInUse<D extends SettingsDocument> = {
  file: SettingsFile<D>
  apply(document: D): void
  versions: { get(): FileVersions; set(value: FileVersions): void }
}

/**
 * One object is shared by all three documents, so it must not be changed in place: each update
 * spreads it into a new one. While either side is null, no download is due.
 */
const NO_VERSIONS: FileVersions = { local: null, remote: null }
/** Everybody hears of a new edition in the same moment, but for those whose app has just started. */
const DOWNLOADS_SPREAD_MS = 5 * 60_000

/** The public settings that outlive a restart, and what each may hold. */
const PUBLIC_SETTINGS_BINDINGS = [
  [PublicSettingKey.PublicInterfaceLanguage, 'PublicInterfaceLanguage', oneOf(Language)],
  [PublicSettingKey.PublicColorTheme, 'PublicColorTheme', like(APPEARANCE_DEFAULTS.colorTheme)],
  [PublicSettingKey.PublicDarkTheme, 'PublicDarkTheme', like(APPEARANCE_DEFAULTS.darkTheme)],
  [PublicSettingKey.PublicInterfaceTextSize, 'PublicInterfaceTextSize', oneOf(TextSize)],
  [PublicSettingKey.PublicLastActiveUser, 'PublicLastActiveUser', text],
  [PublicSettingKey.PublicUpdateInformedVersion, 'UpdateInformedVersion', text],
] as const

/** What applies to the whole device: before anybody signs in, and to every session alike. */
export class SettingsStore extends BaseStore {
  static readonly getLocalTimezone = getLocalTimezone

  /**
   * A plain flag, not an observable: it is looked at when a value changes. While it is false,
   * changes to public settings are not written, so restoring them doesn't store them again.
   */
  initialized = false

  private readonly texts = new InterfaceTexts()
  /**
   * The arrow functions reach for the fields and setters only when they are called, so it does no
   * harm that the version fields are declared further down.
   */
  private readonly files = {
    generalSettings: {
      file: SETTINGS_FILES.generalSettings,
      apply: document => this.setGeneralSettings(getGeneralSettings(document)),
      versions: { get: () => this.oGeneralSettingsVersions, set: value => this.setGeneralSettingsVersions(value) },
    } as FileInUse<GeneralSettingsDocument>,
    termsAndPolicies: {
      file: SETTINGS_FILES.termsAndPolicies,
      apply: ({ data }) => this.setTermsAndPolicies(completeAddresses(data)),
      versions: { get: () => this.oTermsAndPoliciesVersions, set: value => this.setTermsAndPoliciesVersions(value) },
    } as FileInUse<SettingsDocument<TermsAndPolicies>>,
    translations: {
      file: SETTINGS_FILES.translations,
      apply: document => this.texts.apply(document),
      versions: { get: () => this.oVTranslateVersions, set: value => this.setVTranslateVersions(value) },
    } as FileInUse<SettingsDocument<Translations>>,
  }

  /**
   * Only the reference is observed here and in the other `observableRef` fields: a new value must
   * be a new object, as a change inside the present one wakes nobody.
   */
  @observableRef accessor oGeneralSettings: GeneralSettings = GENERAL_SETTINGS_DEFAULTS
  @observableRef accessor oTermsAndPolicies: TermsAndPolicies = {}
  /**
   * A guess from the browser's language that holds until the database has been read; a stored
   * choice then replaces it.
   */
  @observable accessor oPublicInterfaceLanguage: Language =
    SettingsStore.getLocalInterfaceLanguage() ?? APPEARANCE_DEFAULTS.interfaceLanguage
  @observableRef accessor oPublicColorTheme: ColorThemeSetting = APPEARANCE_DEFAULTS.colorTheme
  @observable accessor oPublicDarkTheme: boolean = APPEARANCE_DEFAULTS.darkTheme
  @observable accessor oPublicInterfaceTextSize: TextSize = APPEARANCE_DEFAULTS.interfaceTextSize
  @observable accessor oPublicLastActiveUser: string | null = null
  /** The version of the last update offer that an Android user has confirmed. */
  @observable accessor oUpdateInformedVersion: string | null = null
  @observableRef accessor oGeneralSettingsVersions = NO_VERSIONS
  @observableRef accessor oTermsAndPoliciesVersions = NO_VERSIONS
  @observableRef accessor oVTranslateVersions = NO_VERSIONS

  /**
   * The root must already have its theme store, sessions store and socket when this runs:
   * reactions evaluate their expressions at once, and the theme is even applied at once.
   */
  constructor(readonly _root: RootStore) {
    super('Settings')
    const { themeStore } = _root
    this.setupReactions(
      ...PUBLIC_SETTINGS_BINDINGS.map(([key, name]) =>
        reaction(
          () => this[`o${name}`],
          value => {
            // The effect runs as soon as the setter's action ends, so what counts is the flag at
            // the moment of the change.
            if (this.initialized) this.save(key, value)
          },
        ),
      ),
      reaction(
        () => this.cInterfaceLanguage,
        () => void this.changeUILanguage(),
      ),
      reaction(
        () => [this.cColorTheme, this.cDarkTheme] as const,
        ([colorTheme, darkTheme]) => {
          // The pair is a new array on each run, and a colour theme can be a new object with the
          // same content. The structural comparison keeps such equal pairs from the theme store.
          themeStore.setColorTheme(colorTheme)
          themeStore.setDarkTheme(darkTheme)
        },
        { fireImmediately: true, equals: compareStructural },
      ),
      this.onNewerVersion(this.files.generalSettings, this.updateGeneralSettings),
      this.onNewerVersion(this.files.termsAndPolicies, this.updateTermsAndPolicies),
      this.onNewerVersion(this.files.translations, this.updateTranslations),
    )
    // A browser forgets these settings; an app's next start screen wears them before they can be read.
    if (!Environment.isWeb) {
      // Turned into text, the look is compared by content. It takes the public values and not
      // those of a session, since the start screen comes before anybody is active.
      const getLook = () => JSON.stringify({ dark: this.oPublicDarkTheme, color: this.oPublicColorTheme.color })
      this.setupReactions(reaction(getLook, look => localStorage.setItem('StartLook', look)))
    }
    if (Environment.isMobileApp) {
      const update = (entry: string) =>
        void import('./bar-colors')
          .then(({ updateBars }) => updateBars(entry))
          .catch(error => console.error('Bar colours:', error))
      this.setupReactions(reaction(() => themeStore.cPalettes['static-main6'], update))
    }
    this.setupSocketMessages(_root.socketApi, undefined, {
      type: CommonSocketMessage.AppUpdateIn,
      callback: this.handleMessageAppUpdateIn,
    })
  }

  /**
   * Starts `update` when the announced version is above the one in use. With local 3 and a first
   * announcement of 5 the download starts at once; a later 6 waits for a random part of 300,000
   * ms. The first announcement is remembered even if it isn't newer: with local 5 and first 5
   * nothing happens, and 6 is spread out.
   */
  private onNewerVersion({ versions }: Pick<FileInUse<never>, 'versions'>, update: () => unknown) {
    let timer: ReturnType<typeof setTimeout> | undefined
    let first: number | null = null
    return reaction(
      () => {
        const { local, remote } = versions.get()
        first ??= remote
        // The result is the announced number or null, so the effect stays quiet when other parts
        // of the pair change. A version of 0 counts as none.
        return local && remote && local < remote ? remote : null
      },
      announced => {
        // A newer announcement replaces the download that was waiting, and null, when nothing
        // newer is left, cancels it.
        clearTimeout(timer)
        if (announced) timer = setTimeout(update, announced === first ? 0 : Math.random() * DOWNLOADS_SPREAD_MS)
      },
    )
  }

  /**
   * Undefined while no session is active, which makes the computed values below fall back to the
   * public ones.
   */
  private get activeSettings() {
    return this._root.sessionsStore.cActiveSession?.userSettingsStore
  }

  @computed get cPublicRestData(): RestData {
    return { type: 'Public', locale: this.cInterfaceLanguage }
  }
  @computed get cInterfaceLanguage(): Language {
    return this.activeSettings?.oInterfaceLanguage || this.oPublicInterfaceLanguage
  }
  @computed get cColorTheme(): ColorThemeSetting {
    return this.activeSettings?.oColorTheme ?? this.oPublicColorTheme
  }
  @computed get cDarkTheme(): boolean {
    // Needs `??` where the language has `||`: a user's false is a choice, and with `||` a public
    // true would override it.
    return this.activeSettings?.oDarkTheme ?? this.oPublicDarkTheme
  }
  @computed get cInterfaceTextSize(): TextSize {
    return this.activeSettings?.oInterfaceTextSize || this.oPublicInterfaceTextSize
  }
  @computed get cTermsAndConditionsDocument(): LegalDocument | null {
    // Null as long as the documents aren't loaded, and also when there are none in the current
    // language.
    return this.oTermsAndPolicies[this.cInterfaceLanguage]?.term ?? null
  }
  @computed get cPrivacyPolicyDocument(): LegalDocument | null {
    return this.oTermsAndPolicies[this.cInterfaceLanguage]?.policy ?? null
  }

  /**
   * The four sources are independent and load side by side. The language is set up after them,
   * because the stored choice and the stored texts both bear on it.
   */
  @bind @log() async initialize() {
    await Promise.all([
      this.initLocalGeneralSettings(),
      this.initLocalTranslations(),
      this.initLocalTermsAndPolicies(),
      this.initSettingsFromDatabase(),
    ])
    await this.setupUILanguage()
    this.initialized = true
    // Comes after the flag is set, as the reaction would otherwise not store the value. At a first
    // start the running version thus counts as confirmed.
    if (Environment.isMobileApp && !this.oUpdateInformedVersion) this.setUpdateInformedVersion(Environment.appVersion)
  }

  @bind @log('payload') handleMessageAppUpdateIn(payload: AppUpdatePayload) {
    // Only `remote` is replaced here, and `local` is carried over. Whether a download follows is
    // decided by the reactions from `onNewerVersion`.
    this.setGeneralSettingsVersions({ ...this.oGeneralSettingsVersions, remote: payload.gsVersion })
    this.setTermsAndPoliciesVersions({ ...this.oTermsAndPoliciesVersions, remote: payload.tpVersion })
    this.setVTranslateVersions({ ...this.oVTranslateVersions, remote: payload.vtVersion })
  }

  @bind @log() initLocalGeneralSettings() {
    return this.load(this.files.generalSettings)
  }
  @bind @log() initLocalTermsAndPolicies() {
    return this.load(this.files.termsAndPolicies)
  }
  /** The first start shows the texts that are built in, and has the file of all languages only afterwards. */
  @bind @log() async initLocalTranslations() {
    const stored = await this.readStored(SETTINGS_FILES.translations)
    // A stored edition older than the built-in texts is passed over: with built-in 12, a stored 11
    // is ignored and 12 is used. `local` then stays null, which keeps announcements waiting until
    // `completeTranslations`.
    if (stored && stored.version >= TEXTS_VERSION) this.useTranslations(stored)
  }
  /** In a browser the first page comes with few texts. */
  @bind completeTexts() {
    return this.texts.load(this.cInterfaceLanguage)
  }
  /** What is open by then shows no more words before they are there: it can't be left at a broken network. */
  private async completeTextsInTheEnd() {
    while (!this.destroyed) {
      try {
        return await this.completeTexts()
      } catch {
        // Failures are not reported from here; the wait keeps a lasting failure from turning the
        // loop into a busy one.
        await nextChance()
      }
    }
  }
  /** For when the window can be used: the file holds far more than what is shown first. */
  @bind @log() async completeTranslations() {
    await this.completeTextsInTheEnd()
    // A version here means that a stored edition is in use already, so the large file needn't be
    // fetched.
    if (this.oVTranslateVersions.local) return
    const shipped = await this.fetchShipped(SETTINGS_FILES.translations)
    this.texts.addBuiltIn(shipped.data)
    // Noting the version also wakes the reaction, so an edition announced earlier is now fetched.
    this.useTranslations(shipped)
  }
  private useTranslations(document: SettingsDocument<Translations>) {
    this.use(this.files.translations, document)
    // Not awaited, and a failure is dropped: the interface has its texts whether or not the push
    // texts could be passed on.
    this.initPushNotificationsTranslations(document).catch(() => undefined)
  }

  @bind @log() updateGeneralSettings() {
    return this.download(this.files.generalSettings)
  }
  @bind @log() updateTermsAndPolicies() {
    return this.download(this.files.termsAndPolicies)
  }
  @bind @log() updateTranslations() {
    return this.download(this.files.translations)
  }

  /** The stored copy, or at the first start the one that ships with the app. */
  private async load<D extends SettingsDocument>(inUse: FileInUse<D>): Promise<void> {
    // The shipped file is requested only when the database has no usable copy.
    this.use(inUse, (await this.readStored(inUse.file)) ?? (await this.fetchShipped(inUse.file)))
  }

  private use<D extends SettingsDocument>({ apply, versions }: FileInUse<D>, document: D) {
    // The document goes in before its version, because setting the version can set off a download.
    // The pair is read afresh, so that a `remote` that arrived during loading isn't lost.
    apply(document)
    versions.set({ ...versions.get(), local: document.version })
  }

  private async fetchShipped<D extends SettingsDocument>(file: SettingsFile<D>): Promise<D> {
    const document = await fetchShippedFile(file)
    if (!Environment.isWeb) this.save(file.key, document) // a browser's database is gone with the page
    return document
  }

  private async readStored<D extends SettingsDocument>(file: SettingsFile<D>): Promise<D | null> {
    const stored = await readPublicSetting(this._root.publicDb, file.key)
    try {
      // A copy that fails the check counts as missing, so `load` falls back to the shipped file
      // instead of failing the start.
      return stored ? checkSettingsFile(file, stored) : null
    } catch {
      return null
    }
  }

  /** Without a good answer everything stays as it is, and the next announcement tries again. */
  private async download<D extends SettingsDocument>({ file, apply, versions }: FileInUse<D>): Promise<void> {
    // Remembered before the first wait, so that the end can tell whether another edition was
    // announced in the meantime.
    const announced = versions.get().remote
    let { local } = versions.get()
    try {
      const { fetchEdition } = await import('./settings-folder')
      const document = await fetchEdition(file, announced)
      // The version in use is read again after the wait. With 7 in use a fetched 6 is dropped,
      // while another 7 is stored and applied again.
      if (document.version >= (versions.get().local ?? 0)) {
        this.save(file.key, document)
        apply(document)
        local = document.version
      }
    } catch (error) {
      console.error('Settings folder:', error)
    }
    const { remote } = versions.get()
    // Clearing the handled announcement takes the reaction's value back to null; if it stayed at 8
    // after a failure, a second announcement of 8 would change nothing. If 9 came during the
    // download of 8, it is kept and its own timer goes on.
    versions.set({ local, remote: remote === announced ? null : remote })
  }

  private save(key: PublicSettingKey, value: unknown) {
    // Callers don't wait for the write. If it fails, the value still holds until the app is
    // closed, and the next start finds the former one.
    this._root.publicDb.Setting.createUpdate(key, value).catch(() => undefined)
  }

  @bind async initPushNotificationsTranslations({ data }: { data: Translations }) {
    if (!Environment.isMobileApp) return
    const { hasPushTexts, passPushTexts } = await import('./push-texts')
    // An edition without push texts is combined with the shipped file, so the phone still gets a
    // complete set.
    const texts = hasPushTexts(data)
      ? data
      : layOver((await fetchShippedFile(SETTINGS_FILES.translations)).data as Texts, data)
    await passPushTexts(texts as Translations)
  }

  @bind @log() async initSettingsFromDatabase() {
    await Promise.all(
      PUBLIC_SETTINGS_BINDINGS.map(async ([key, name, reads]) => {
        const value = await readPublicSetting(this._root.publicDb, key)
        // The name from the table leads to the setter, as it leads to the `o` field in the
        // constructor. A missing or unfit value leaves the default in place.
        if (value !== null && isFit(reads, value)) (this[`set${name}`] as (value: unknown) => void)(value)
      }),
    )
  }

  /** One whose texts can't be fetched comes with the connection, unless another one is chosen by then. */
  private async changeUILanguage() {
    const language = this.cInterfaceLanguage
    // The error is shown after the first failure only. If German fails and French is chosen during
    // the wait, this loop ends, and the reaction has already begun another for French.
    for (let isNews = true; language === this.cInterfaceLanguage && !this.destroyed; isNews = false) {
      try {
        return await this.setupUILanguage()
      } catch (error) {
        if (isNews) BaseStore.emitError(describeException(error))
        await nextChance()
      }
    }
  }

  @bind @log() async setupUILanguage() {
    const language = this.cInterfaceLanguage
    // Taking the focus from a text field also closes the on-screen keyboard.
    if (Environment.isMobileOs && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    // Worked out before the wait, since `initialize` sets the flag once this method is done.
    const isFirst = Environment.isWeb && !this.initialized
    await Promise.all([setDateLocale(language), isFirst ? this.texts.begin(language) : this.texts.load(language)])
    if (language !== this.cInterfaceLanguage) return // chosen meanwhile
    document.documentElement.lang = language
    document.documentElement.dir = language === Language.Ar ? 'rtl' : 'ltr'
    // Switched only now that the texts are there. A failed load throws before this point, so the
    // page keeps its former language and direction.
    i18n.changeLanguage(language)
    this._root.desktopApi?.updateTranslations().catch(() => undefined)
  }

  /**
   * Null means that no supported language was recognised and leaves the default to the caller.
   * Without a `navigator` the search gets an empty text.
   */
  static getLocalInterfaceLanguage(): Language | null {
    return detectLanguage(globalThis.navigator?.language ?? '', null)
  }

  /** No cache answers for this address. */
  static getRemotePath(url: string): string {
    return `${url}?v=${crypto.randomUUID()}`
  }

  /** A palette entry as a colour. */
  static getFormattedPaletteColor(entry: string): string {
    // The entry holds just the inner part: '210 50% 40%' becomes 'hsl(210 50% 40%)'.
    return `hsl(${entry})`
  }

  @actionBound @log('value') setGeneralSettings(value: GeneralSettings) {
    this.oGeneralSettings = value
  }
  @actionBound @log('value') setTermsAndPolicies(value: TermsAndPolicies) {
    this.oTermsAndPolicies = value
  }
  /**
   * Changes the shown language only while the active session has none of its own.
   */
  @actionBound @log('value') setPublicInterfaceLanguage(value: Language) {
    this.oPublicInterfaceLanguage = value
  }
  @actionBound @log('value') setPublicColorTheme(value: ColorThemeSetting) {
    this.oPublicColorTheme = value
  }
  @actionBound @log('value') setPublicDarkTheme(value: boolean) {
    this.oPublicDarkTheme = value
  }
  @actionBound @log('value') setPublicInterfaceTextSize(value: TextSize) {
    this.oPublicInterfaceTextSize = value
  }
  @actionBound @log('value') setPublicLastActiveUser(value: string | null) {
    this.oPublicLastActiveUser = value
  }
  @actionBound @log('value') setUpdateInformedVersion(value: string | null) {
    this.oUpdateInformedVersion = value
  }
  @actionBound @log('value') setGeneralSettingsVersions(value: FileVersions) {
    this.oGeneralSettingsVersions = value
  }
  @actionBound @log('value') setTermsAndPoliciesVersions(value: FileVersions) {
    this.oTermsAndPoliciesVersions = value
  }
  @actionBound @log('value') setVTranslateVersions(value: FileVersions) {
    this.oVTranslateVersions = value
  }
}

/**
 * Goes through `fetchPart`, like other parts of the program that are loaded on demand.
 */
const fetchShippedFile = <D extends SettingsDocument>(file: SettingsFile<D>) =>
  fetchPart(() => fetchSettingsFile(file, `/localSettings/${file.name}`))

/** Documents that ship with the app are named by their path; they open outside of it. */
function completeAddresses(documents: TermsAndPolicies): TermsAndPolicies {
  // A path such as '/legal/en.pdf' is joined to the address of the web app, while a complete
  // address stays as it is. Each language must bring both documents.
  const complete = ({ id, url }: LegalDocument) => ({ id, url: new URL(url, Environment.webAppUrl).href })
  return Object.fromEntries(
    Object.entries(documents).map(([language, { term, policy }]) => [
      language,
      { term: complete(term), policy: complete(policy) },
    ]),
  )
}
