/*
 * Answers the search pages that run in tabs and carries out what they ask: showing studies,
 * addressing persons found in them, and enciphering or deciphering logins. A message passes the
 * checks in handleIframeMessage, then goes through a table of handlers, whose failures become
 * messages for the user. In the other direction, reactions tell the search tabs of changes in
 * session, language or theme. Persons who can't be addressed without asking are kept here as
 * questions until the user answers, the session changes or others are chosen instead.
 */
import { actionBound, compareStructural, computed, observableRef, reaction } from 'mobx'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import {
  type CredentialsPayload,
  IframeQidoMessageIn,
  IframeQidoMessageOut,
  type OpenStudyPayload,
  type PayloadsIn,
  type PayloadsOut,
  type SelectContactPayload,
  TABRIX_TAB_ID,
  type ThemePayload,
} from 'src/core/study-search/messages'
import { validateUserId } from 'src/core/accounts/user-id'
import { ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import type { ShortContact } from 'src/storage/records'
import { IframeNavigatorStore } from '../web-apps/iframe-navigator-store'
import type { NavigatorTab } from '../web-apps/navigators-store'
import type { RootStore } from '../root-store'
import { sharesName } from './shared-names'
import { getStudySources } from './study-sources'

/**
 * Has an entry for each outgoing type, so a type added to the enum without a handler does not
 * compile. Each handler gets the payload that belongs to its type.
 */
type Handlers = { [T in IframeQidoMessageOut]: (payload: PayloadsOut[T], event: MessageEvent) => unknown }
type Contacts = ReadonlyMap<string, ShortContact>
/** `names`: those by which the studies call the person with this account's number. */
type OtherAccount = { contact: ShortContact; names: readonly string[] }

/**
 * One shared empty map stands for "no question". Setting it again when it is already there is no
 * change and wakes no observer, but it must not be filled: queueTabrixUnknownContacts copies
 * before it adds.
 */
const NOBODY: Contacts = new Map()

/** The window's end of the messages with the tabs that search a hospital's archive. */
export class IframeQidoComStore extends BaseStore {
  static isTabrixTab = (tab: NavigatorTab): tab is IframeNavigatorStore =>
    tab instanceof IframeNavigatorStore && tab.bookmark.id === TABRIX_TAB_ID

  /** Found in a study, but no account is known for them: the user decides. */
  @observableRef accessor oPendingTabrixUnknownContacts: Contacts = NOBODY
  /** Their accounts bear none of the names in the studies, where anybody may have written their number. */
  @observableRef accessor oOtherAccounts: readonly OtherAccount[] = []

  /**
   * This table is also the list of accepted message types: handleIframeMessage ignores whatever is
   * not an own key of it.
   */
  private readonly handlers: Handlers = {
    [IframeQidoMessageOut.Init]: () => this.sendInitConfig(),
    [IframeQidoMessageOut.OpenStudy]: payload => this.openStudy(payload),
    [IframeQidoMessageOut.SelectContact]: payload => this.selectContacts(payload),
    // Logins need the event as well, because the answer goes back to the asking window alone.
    [IframeQidoMessageOut.EncryptCredentials]: (payload, event) =>
      this.handleCredentials(payload, event, IframeQidoMessageIn.EncryptCredentials, LocalCryptoService.encrypt),
    [IframeQidoMessageOut.DecryptCredentials]: (payload, event) =>
      this.handleCredentials(payload, event, IframeQidoMessageIn.DecryptCredentials, LocalCryptoService.decrypt),
  }

  constructor(readonly _root: RootStore) {
    super('IframeQidoCom')
    // The bound method itself is registered, not a wrapper, since destroy must pass the same
    // function to remove it.
    window.addEventListener('message', this.handleIframeMessage)
    this.setupReactions(
      // A page that introduced itself while somebody else was in front has had no answer.
      reaction(
        () => this.session,
        () => {
          // The questions are held here and not in the session. Left open, an answer would add the
          // persons to a message of the user who is now in front.
          this.dropQuestions()
          this.sendInitConfig()
        },
      ),
      // Whom a question would add belongs to the chat in which it was asked.
      reaction(
        () => this.session?.selectionStore.oLastReplacement,
        () => this.dropQuestions(),
      ),
      reaction(
        () => _root.settingsStore.cInterfaceLanguage,
        language => this.send(IframeQidoMessageIn.UpdateLanguage, { language }),
      ),
      reaction(
        () => this.theme,
        theme => theme && this.send(IframeQidoMessageIn.UpdateTheme, theme),
        { equals: compareStructural },
      ),
    )
  }

  /**
   * Read anew each time, so after an await it may be another session than before. Methods that
   * wait keep their own reference and compare the two.
   */
  private get session() {
    return this._root.sessionsStore.cActiveSession
  }
  /**
   * Without a session there are no tabs, so nothing is sent and no message is accepted.
   */
  private get tabs(): IframeNavigatorStore[] {
    return this.session?.navigatorsStore.oTabs.filter(IframeQidoComStore.isTabrixTab) ?? []
  }
  /**
   * Copies only the values the pages need, so that the structural comparison in the reaction
   * ignores other changes in the settings.
   */
  private get theme(): ThemePayload | null {
    const settings = this.session?.userSettingsStore
    if (!settings) return null
    const { hue, saturation } = settings.oColorTheme.color
    return { darkMode: Boolean(settings.oDarkTheme), color: { hue, saturation } }
  }

  @computed get cHasPendingUnknownContacts(): boolean {
    return this.oPendingTabrixUnknownContacts.size > 0
  }

  /** Any page in a tab can send messages: only the search itself is heard, and only from its own address. */
  @bind handleIframeMessage(event: MessageEvent) {
    const { origin, source } = event
    const { type, payload } = (event.data ?? {}) as { type?: IframeQidoMessageOut; payload?: never }
    if (!type || !source || !Object.hasOwn(this.handlers, type)) return
    // Both conditions are needed. A tab that was led to another site keeps its window object, and
    // another tab may show a page of the same origin.
    if (!this.tabs.some(tab => tab.element.contentWindow === source && tab.address.origin === origin)) return
    // The async wrapper turns an error thrown directly by a handler into a rejection, so one catch
    // covers both kinds.
    const handle = async () => this.handlers[type](payload as never, event)
    handle().catch(error => BaseStore.emitError(describeException(error)))
  }

  private send<Type extends IframeQidoMessageIn>(type: Type, payload: PayloadsIn[Type]) {
    // Goes to every search tab of the active session. Answers meant for one page are posted in
    // handleCredentials instead.
    for (const tab of this.tabs) tab.sendMessage({ type, payload })
  }

  @bind @log() sendInitConfig() {
    const { session, theme } = this
    if (!session || !theme) return
    this.send(IframeQidoMessageIn.UpdateEnvironment, { isWeb: Environment.isWeb })
    this.send(IframeQidoMessageIn.UpdateUserId, { userId: session.userId })
    this.send(IframeQidoMessageIn.UpdateLanguage, { language: this._root.settingsStore.cInterfaceLanguage })
    this.send(IframeQidoMessageIn.UpdateTheme, theme)
  }

  @bind @log() async openStudy(payload: OpenStudyPayload): Promise<void> {
    await this.session?.viewerStore.view(getStudySources(payload), ViewerSourceOrigin.Wado)
  }

  /** The numbers come from names in an archive: only those that can be somebody's are looked up. */
  @bind @log('payload') async selectContacts({ userIds, ctrlKey, names = {} }: SelectContactPayload): Promise<void> {
    const { session } = this
    if (!session) return
    const { contactsStore, selectionStore, panelsStore } = session
    // Begun before the lookup, so that isCurrent can tell afterwards whether others were chosen
    // meanwhile. Without Ctrl the argument is true and overtakes choices still waiting; with Ctrl
    // several can wait side by side.
    const isCurrent = selectionStore.beginChoice(!ctrlKey)
    // Lookups run together and keep the order of userIds. If one of them fails, the whole choice
    // fails and nobody is addressed.
    const found = await Promise.all(userIds.filter(validateUserId).map(id => contactsStore.getShortContact(id)))
    // They are for nobody else's message, nor for one to others who were chosen since.
    if (session.destroyed || session !== this.session || !isCurrent()) return
    const unknown = found.filter(({ accountType }) => accountType === AccountType.Unknown)
    // One name that doesn't fit is enough to ask. Clara Moreau, called "MOREAU, C" in one study
    // and "Weber, Hanna" in another, becomes a question. An account for which no names were sent
    // does not.
    const isOther = (contact: ShortContact) => names[contact.id]?.some(name => !sharesName(contact, name))
    const others = found.filter(
      contact => contact.id !== session.userId && !unknown.includes(contact) && isOther(contact),
    )
    // This may still contain the user, who is left out later in address.
    const known = found.filter(contact => !unknown.includes(contact) && !others.includes(contact))
    // Without Ctrl the choice starts afresh. This comes before the new questions are stored,
    // because a change of oLastReplacement makes the reaction drop all that are open.
    if (!ctrlKey) {
      this.setPendingTabrixUnknownContacts(NOBODY)
      selectionStore.activateBlankMode()
    }
    const asked = others.map(contact => ({ contact, names: names[contact.id] }))
    this.setOtherAccounts(ctrlKey ? [...this.oOtherAccounts, ...asked] : asked)
    // With Ctrl the choice begun above goes on, so it still ends if others are chosen while
    // persons are being added. Without Ctrl, address begins one of its own.
    if (known.length) await this.address(known, ctrlKey ? isCurrent : undefined)
    if (known.length || others.length) panelsStore.showPanel(PanelId.Dialog)
    // Adding persons takes time, so the session is compared once more. By now those addressed are
    // known, and the queue can leave them out.
    if (session === this.session) this.queueTabrixUnknownContacts(unknown)
  }

  @bind @log('isMeant') async answerOtherAccounts(isMeant: boolean): Promise<void> {
    const contacts = this.oOtherAccounts.map(({ contact }) => contact)
    // Emptied before the persons are added, so a second answer given meanwhile finds nobody left
    // to add.
    this.setOtherAccounts([])
    if (isMeant && this.session) await this.address(contacts)
  }

  /** Whoever is addressed already stays where they are. `isCurrent`: of a choice that others may still join. */
  private async address(
    contacts: readonly ShortContact[],
    isCurrent = this.session!.selectionStore.beginChoice(false),
  ) {
    // The callers have made sure that there is a session.
    const { selectionStore, userId } = this.session!
    const isMissing = ({ id }: ShortContact) => id !== userId && !selectionStore.oParticipants.has(id)
    const added = contacts.filter(isMissing)
    // Counts those who will be addressed in the end. With ANNA there and BEN added it is 1 + 1 =
    // 2, so single mode ends; a first person gives 0 + 1 = 1 and keeps it.
    const count = selectionStore.cParticipantsCount + added.length
    const isSingle = count === 1
    // If everybody named is there already, only the mode is set to fit the count. Self mode is
    // left for when nobody is addressed and no question is open, as an answer could still add
    // somebody.
    if (added.length) await selectionStore.addContactParticipants(added, ListType.To, false, isSingle, isCurrent)
    else if (count) selectionStore.setSingleMode(isSingle)
    else if (!this.oOtherAccounts.length) selectionStore.activateSelfMode() // the study names nobody but the user
  }

  @actionBound @log('contacts') queueTabrixUnknownContacts(contacts: readonly ShortContact[]) {
    const { session } = this
    if (!session || !contacts.length) return
    // Observers notice a new map, not a change inside the old one, so the entries are copied. Keys
    // are account numbers, so a person found twice is asked about once.
    const pending = new Map(this.oPendingTabrixUnknownContacts)
    for (const contact of contacts) {
      if (!session.selectionStore.oParticipants.has(contact.id)) pending.set(contact.id, contact)
    }
    // Stays empty when all of them are addressed already and nothing was waiting. Then there is
    // nothing to ask, and the panel is not brought up.
    if (!pending.size) return
    this.setPendingTabrixUnknownContacts(pending)
    session.panelsStore.showPanel(PanelId.Dialog)
  }

  @bind @log() async acceptTabrixUnknownContacts(): Promise<void> {
    // Taken out before the next line puts the empty map in their place.
    const pending = [...this.oPendingTabrixUnknownContacts.values()]
    this.rejectTabrixUnknownContacts()
    if (this.session) await this.address(pending)
  }

  private dropQuestions() {
    this.rejectTabrixUnknownContacts()
    this.setOtherAccounts([])
  }

  @bind @log() rejectTabrixUnknownContacts() {
    this.setPendingTabrixUnknownContacts(NOBODY)
  }

  /** Logins for archives lie enciphered where the search keeps them. Its arguments are never logged. */
  @bind async handleCredentials(
    { requestId, username, password }: CredentialsPayload,
    { source, origin }: MessageEvent,
    type: IframeQidoMessageIn.EncryptCredentials | IframeQidoMessageIn.DecryptCredentials,
    transform: (text: string) => Promise<string>,
  ): Promise<void> {
    // Naming the origin of the request makes the browser drop the answer if the window has moved
    // to another site since.
    const answer = (payload: PayloadsIn[typeof type]) =>
      (source as Window | null)?.postMessage({ type, payload }, origin)
    try {
      // Name and password succeed or fail together: if either can't be transformed, the page gets
      // isFailed and no half login.
      const [name, secret] = await Promise.all([transform(username), transform(password)])
      answer({ requestId, username: name, password: secret })
    } catch (error) {
      console.error('A login for an archive:', error)
      answer({ requestId, isFailed: true })
    }
  }

  @bind override destroy() {
    super.destroy()
    window.removeEventListener('message', this.handleIframeMessage)
  }

  /**
   * Code after an await no longer runs inside an action, so changes to the questions go through
   * setters that are actions themselves.
   */
  @actionBound private setOtherAccounts(value: readonly OtherAccount[]) {
    this.oOtherAccounts = value
  }
  @actionBound @log() setPendingTabrixUnknownContacts(value: Contacts) {
    this.oPendingTabrixUnknownContacts = value
  }
}
