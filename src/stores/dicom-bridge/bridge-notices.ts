/*
 * Builds the notices that tell chosen users of received images and of faults, and passes them to
 * BridgeMessages as HTML. addReceived gathers names and a total while images arrive;
 * sendReceiveMessage later turns that tally into text. Both kinds of notice end in one private
 * send, which reads the receiver from the settings at that moment and does nothing if there is
 * none. Failures are thrown to the caller.
 */
import { i18n, labelled, translate } from 'src/core/language/i18n'
import type { FileRecord } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import type { SessionStore } from '../session/session-store'
import { DICOM_BRIDGE_ERRORS as ERRORS } from './bridge-errors'
import type { BridgeMessages } from './bridge-messages'
import { HtmlMessageBuilder } from './html-message-builder'

export type ReceiveNotice = {
  senderId: string
  files: readonly Pick<FileRecord, 'name' | 'dicomMetadata'>[]
}

/** `names` are those of the first files only: somebody else has chosen them, and how many there are. */
export type ReceivedImages = { names: readonly string[]; count: number }

const MAX_NAMES = 10
const MAX_NAME_LENGTH = 100

/**
 * Returns a new tally, so a shared empty one can be the start for every sender. `names` must not
 * hold more than MAX_NAMES, or the slice end turns negative and takes the wrong files. With 8
 * names and 5 new files, 2 names are added and the count rises by 5.
 */
export const addReceived = ({ names, count }: ReceivedImages, files: ReceiveNotice['files']): ReceivedImages => {
  const added = files.slice(0, MAX_NAMES - names.length).map(({ name }) => name.slice(0, MAX_NAME_LENGTH))
  return { names: [...names, ...added], count: count + files.length }
}

/**
 * For text that is final, such as a file name, which must not be looked up as a translation key.
 */
const plain = (text: string) => ({ text, preventTranslate: true }) as const
const label = (
  text: 'content.labels.sender' | 'content.labels.file_names' | 'content.labels.file_name' | 'content.labels.error',
) => ({ ...plain(labelled(translate(text))), bold: true }) as const

/** Tells those whom the user has chosen what the bridge did. */
export class BridgeNotices {
  constructor(
    private readonly session: SessionStore,
    private readonly messages: BridgeMessages,
  ) {}

  async sendReceiveMessage(senderId: string, { names, count }: ReceivedImages): Promise<void> {
    const { userSettingsStore: settings, contactsStore } = this.session
    const sender = await contactsStore.getShortContact(senderId)
    if (sender.deleted) throw new Error(ERRORS.INVALID_USER_ID)
    const notice = new HtmlMessageBuilder()
      .addTextNewLine({ text: 'content.descriptions.dicom_notifications_new_files_received', bold: true })
      .addEmptyNewLine()
      .addTextNewLine(label('content.labels.sender'))
      // Their own name: whoever gets the notice knows nothing of the user's names for people.
      .addTextNewLine(plain(getContactFullName(sender, false, settings.oLastNameIsFirst, true)))
      .addEmptyNewLine()
      .addTextNewLine(label('content.labels.file_names'))
    for (const name of names) notice.addTextNewLine(plain(name))
    // With 12 images and 10 names this is 2; at 0 the line is left out.
    const unnamed = count - names.length
    if (unnamed) notice.addTextNewLine(plain(translate('content.labels.more_notices', { count: unnamed })))
    await this.send(settings.oDicomBridgeMessageNotificationsUserId, notice)
  }

  async sendErrorMessage(message: string, fileName?: string): Promise<void> {
    const notice = new HtmlMessageBuilder()
      .addTextNewLine({ text: 'flash.errors.dicom_bridge_error', bold: true })
      .addEmptyNewLine()
    if (fileName !== undefined) {
      notice.addTextNewLine(label('content.labels.file_name')).addTextNewLine(plain(fileName)).addEmptyNewLine()
    }
    notice.addTextNewLine(label('content.labels.error')).addTextNewLine(plain(message))
    // DICOM_BRIDGE_003 is looked up as flash.errors.dicom_bridge_003. A message without such an
    // entry stands alone.
    const explanation = i18n.find(`flash.errors.${message.toLowerCase()}`)
    if (explanation) notice.addTextNewLine(plain(explanation))
    await this.send(this.session.userSettingsStore.oNotificationsReceiverUserId, notice)
  }

  private async send(receiverId: string | null, notice: HtmlMessageBuilder) {
    if (receiverId) await this.messages.sendHtmlMessage(receiverId, notice.build())
  }
}
