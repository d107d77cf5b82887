/*
 * Plays a sound and, in the desktop app, shows a notice for each message it is given, and reports
 * messages that can't be stored for want of room. Notices run detached from the caller: the
 * sender's name is looked up first, then title and text are chosen by whether the screen is shown
 * to others. The times of earlier reports are kept in memory, so a new instance starts without
 * them.
 */
import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { Environment } from 'src/core/environment/environment'
import { translate } from 'src/core/language/i18n'
import type { LastEvent } from 'src/core/records/message-enums'
import { buildLastEvent } from 'src/storage/last-event'
import type { MessageRecord } from 'src/storage/records'
import { ContactsStore } from '../contacts/contacts-store'
import { SoundName } from '../media/sounds'
import type { SessionStore } from '../session/session-store'
import { getNotificationContentFromEvent } from './notice-text'

/**
 * 24 × 60 × 60 × 1000 milliseconds.
 */
const DAY_MS = 86_400_000

/** Tells the user of what arrives. */
export class MessageAnnouncer {
  /** Whose messages wait for room on the disk, and when the user was told. */
  private readonly toldOfWaiting = new Map<string, number>()

  constructor(
    private readonly session: Pick<SessionStore, '_root' | 'userId' | 'contactsStore' | 'userSettingsStore'>,
  ) {}

  /**
   * The sound comes before the check, so it is played outside the desktop app and for messages
   * without text as well. A notice that fails is dropped: it must not disturb the storing of the
   * message.
   */
  announce(message: MessageRecord, files: Parameters<typeof buildLastEvent>[0]['files'], senderId: string) {
    this.playMessageSound()
    if (!Environment.isDesktopApp || !message.eHtml) return
    this.showNotice(buildLastEvent({ ...message, files }), senderId).catch(() => undefined)
  }

  /** The disk is full. Their devices try again and again; the user hears of it once a day. */
  @bind async tellOfWaitingMessage(authorId: string): Promise<void> {
    // An author told of at 1,000 stays quiet until 86,401,000. The time is noted before the name
    // is looked up, so a second call in the meantime returns here.
    const now = Date.now()
    if (now < (this.toldOfWaiting.get(authorId) ?? 0) + DAY_MS) return
    this.toldOfWaiting.set(authorId, now)
    // From the user's own id come copies of their other devices; these get a text without a name.
    if (authorId === this.session.userId) return BaseStore.emitError({ message: 'flash.errors.copies_wait_for_room' })
    const name = ContactsStore.getContactFullName(await this.session.contactsStore.getShortContact(authorId))
    BaseStore.emitError({ message: 'flash.errors.message_waits_for_room', options: { name } })
  }

  playMessageSound() {
    const { oQmailUseAllSpeakers, cMultiDeviceSoundConfig, cSingleDeviceSoundConfig } = this.session.userSettingsStore
    const config = oQmailUseAllSpeakers ? cMultiDeviceSoundConfig : cSingleDeviceSoundConfig
    this.session._root.soundsStore.playSound(SoundName.MessageIn, config)
  }

  /** Who is shown the screen learns neither who has written nor what. */
  private async showNotice(event: LastEvent, senderId: string) {
    const { contactsStore, userId, _root } = this.session
    const sender = await contactsStore.getShortContact(senderId)
    // Decided after the contact has been read, so sharing that began during the lookup still hides
    // the name.
    const [title, text] = _root.sessionsCallsStore?.cIsScreenShown
      ? [translate('content.labels.notification_incoming_qmail_body'), '']
      : [ContactsStore.getContactFullName(sender), getNotificationContentFromEvent(event)]
    await desktopApi.newChatMessage(userId, senderId, title, text)
  }
}
