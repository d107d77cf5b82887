/*
 * Holds which invitation dialog is open and carries a quick invitation from the form to the
 * written message. The two open methods each close the other dialog. sendQuickInvite registers the
 * invited person with the server, looks for an earlier chat, stores a contact and a chat where
 * they are lacking, and sends the message. Its outcome goes into oQuickInviteSuccess, which stays
 * until closeQuickInviteSuccess clears it. A key listener on the document lives from the
 * constructor to destroy.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { translate } from 'src/core/language/i18n'
import { LastEventType } from 'src/core/records/message-enums'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'
import { describeLists } from '../communication/selection-data'
import { AUTH_LINK_TYPE } from '../links/app-links'
import { AuthLinkMode } from '../links/link-fields'
import { reportFailure } from '../report-failure'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'

export type QuickInvite = { firstName: string; lastName: string; email: string; personalNotes: string }

type QuickInviteSuccess = {
  quorlId: string
  lastName: string
  /** They have written to one another before. */
  hasPreviousChat: boolean
}

/**
 * Setting textContent and reading innerHTML turns typed markup characters into entities: "a & b"
 * comes back as "a &amp;amp; b". Line breaks are replaced only afterwards, or the inserted tags
 * would be escaped as well. The pair \r\n is tried first, so that it gives one break and not two.
 */
const writeAsHtml = (text: string) =>
  Object.assign(document.createElement('p'), { textContent: text.trim() }).innerHTML.replace(/\r\n|\r|\n/g, '<br>')

/** Invites people to Quorl and to conferences. */
export class InviteStore extends BaseStore {
  @observable accessor oShowQuickInviteModal = false
  @observable accessor oShowInviteConferenceModal = false
  @observableRef accessor oQuickInviteSuccess: QuickInviteSuccess | null = null

  constructor(readonly _session: SessionStore) {
    super('Invite')
    // destroy has to pass the very same function to removeEventListener, or the listener would
    // outlive the store; hence the bound method and no inline arrow.
    document.addEventListener('keydown', this.handleKeyDown)
  }

  @actionBound @log('value') setShowQuickInviteModal(value: boolean) {
    this.oShowQuickInviteModal = value
  }
  @actionBound @log('value') setShowInviteConferenceModal(value: boolean) {
    this.oShowInviteConferenceModal = value
  }
  @actionBound @log('value') setQuickInviteSuccess(value: QuickInviteSuccess | null) {
    this.oQuickInviteSuccess = value
  }

  @bind @log() async openQuickInvite(): Promise<void> {
    const { editorStore, panelsStore } = this._session
    this.setShowInviteConferenceModal(false)
    // The invited person becomes the addressee: what is written was meant for somebody else.
    panelsStore.showPanel(PanelId.Dialog)
    // An empty editor is not asked about. Where the user declines, the form stays closed, but the
    // conference dialog is already gone and the dialog panel is already showing.
    if (!editorStore.cIsEmpty && !(await editorStore.resetWithWarn())) return
    this.setShowQuickInviteModal(true)
  }
  @bind @log() closeQuickInvite() {
    this.setShowQuickInviteModal(false)
  }

  @bind @log() openInviteConference() {
    this.setShowQuickInviteModal(false)
    this.setShowInviteConferenceModal(true)
    this._session.panelsStore.showPanel(PanelId.Dialog)
  }
  @bind @log() closeInviteConference() {
    this.setShowInviteConferenceModal(false)
  }

  /** True when the form may be emptied. */
  @bind @log('data') async sendQuickInvite(data: QuickInvite): Promise<boolean> {
    const { firstName, lastName, email, personalNotes } = data
    const au = { t: AUTH_LINK_TYPE, a: AuthLinkMode.Register, fn: firstName, ln: lastName, em: email }
    const result = await RestApi.newQuickInvite(
      { email, first_name: firstName, name: lastName, notes: personalNotes, invite_schemas: { au } },
      this._session.cPrivateRestData,
    )
    // The session may have ended during the request. The server has answered by then, but nothing
    // more is written here.
    if (this.destroyed) return false
    if (!result.success) {
      reportFailure(result)
      return false
    }
    const { id } = result.data
    // The typed address belongs to the user. No contact, chat or message is made and the dialog
    // stays open, yet true lets the form be emptied.
    if (id === this._session.userId) {
      BaseStore.emitError({ message: 'flash.errors.quick_invite_self_invite' })
      return true
    }
    // Has to come before writeTo, which creates a chat for whoever has none: asked afterwards, it
    // would find one for new people, too.
    const hasPreviousChat = await this.hasChat(id)
    // The server has already accepted the invitation, so a failure here is told but does not stop
    // the rest: the outcome is still set and the form still closes.
    try {
      await this.writeTo(id, data, hasPreviousChat)
    } catch (error) {
      console.error('An invited person was not written to', error)
      BaseStore.emitError({ message: 'flash.errors.quick_invite_message_send_failed' })
    }
    this.setQuickInviteSuccess({ quorlId: id, lastName, hasPreviousChat })
    this.closeQuickInvite()
    return true
  }

  @bind @log() async closeQuickInviteSuccess(): Promise<void> {
    // Kept aside because the next line clears the field. A second call finds null and copies
    // nothing. For the id "AB12" and the last name "Doe" the clipboard gets "AB12 Doe".
    const success = this.oQuickInviteSuccess
    this.setQuickInviteSuccess(null)
    if (success) await navigator.clipboard.writeText(`${success.quorlId} ${success.lastName}`)
  }

  /** Whom the contacts don't know yet gets the name and the address that were typed. */
  @bind async getQuickInviteContact(id: string, firstName: string, lastName: string, email: string) {
    const { contactsStore, userSettingsStore } = this._session
    const known = await contactsStore.getShortContact(id)
    // A contact with a known account type is returned as it is; what was typed into the form
    // doesn't overwrite its name or address.
    if (known.accountType !== AccountType.Unknown) return known
    // "Ann" and "Doe" become "Doe, Ann" or "Ann Doe", depending on the user's setting.
    const name = userSettingsStore.oLastNameIsFirst ? `${lastName}, ${firstName}` : `${firstName} ${lastName}`
    await contactsStore.updateContactLocalData(id, name, '')
    await contactsStore.updateContactEmail(id, email)
    // Read once more, since the first answer dates from before both updates.
    return contactsStore.getShortContact(id)
  }

  @bind handleKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, shiftKey, altKey, metaKey } = event
    // Some keydown events, such as those from autofill, carry no key. Lower case makes it work
    // with caps lock, too. Ctrl+R with a further modifier is left to the browser.
    if (key?.toLowerCase() !== 'r' || !ctrlKey || shiftKey || altKey || metaKey) return
    // Each session's store listens on the same document, so only the active one may react. This
    // comes before preventDefault: for guests the browser still reloads.
    if (this._session.isGuest || this._session._root.sessionsStore.cActiveSession !== this._session) return
    event.preventDefault()
    this.openQuickInvite().catch(error => console.error('The invitation does not open', error))
  }

  @bind override destroy() {
    super.destroy()
    document.removeEventListener('keydown', this.handleKeyDown)
  }

  private async hasChat(id: string): Promise<boolean> {
    try {
      return Boolean(await this._session.db.Chat.read.single(id))
    } catch (error) {
      // A failed lookup counts as no chat, so that the invitation goes on; writeTo then writes the
      // chat as for a new person.
      console.error('A chat could not be looked up', error)
      return false
    }
  }

  private async writeTo(id: string, data: QuickInvite, hasPreviousChat: boolean) {
    const { communicationStore, contactBooksManagerStore, db, selectionStore } = this._session
    const { firstName, lastName, email, personalNotes } = data
    const contact: ShortContact = await this.getQuickInviteContact(id, firstName, lastName, email)
    // An existing chat keeps its last event and its time; only a new one starts with an empty
    // text.
    if (!hasPreviousChat) {
      const lastEvent = { type: LastEventType.Text, data: { text: '' } } as const
      await db.Chat.createUpdate({ contactId: id, updatedAt: getServerTime(this._session), lastEvent })
    }
    // Not waited for, and a failure is dropped: contact books must not hold up the message.
    contactBooksManagerStore.handleUpdatedContacts({ create: [id] }).catch(() => undefined)
    await selectionStore.addContactParticipants([contact], ListType.To, false, true)

    const values = { email: writeAsHtml(email), personalNotes: writeAsHtml(personalNotes) }
    // By itself, not by way of the composer: meanwhile somebody may write there to somebody else.
    const isSent = await communicationStore.sendUnattended({
      id: crypto.randomUUID(),
      content: translate('content.labels.quick_invite_qmail_template', values),
      urlToFileInput: new Map(),
      selectionData: describeLists(new Map([[ListType.To, [id]]]), new Map()),
      invitation: true,
    })
    // Ends in the catch of sendQuickInvite, which tells the user that the message was not sent.
    if (!isSent) throw new Error('It was not stored')
  }
}
