/*
 * Composes a mail from the composer's html and, if there is one, a linked message, and hands it to
 * the back end. Own files are looked up by id and hash in the editor's storage, files of the
 * linked message through the database and a temporary URL. Both kinds become blobs first, and are
 * then merged and encoded as base64. A file that is known but can't be read rejects the whole
 * composition, so sending never gets as far as asking whether the mail may leave.
 */
import type { EmailMessage } from 'src/api/bodies'
import { RestApi } from 'src/api/rest-api'
import type { ApiResult } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { formatDateTime } from 'src/core/language/formatters'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { MediaService } from 'src/storage/media-service'
import type { FileRecord, MessageRecord } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { serializeDraft, serializeStored } from './email-html'
import type { QmailFiles } from './qmail-files'
import type { SelectionData } from './selection-data'

/** Tells the files of the linked message from the message's own. */
const LINKED_ATTACHMENT_ID_PREFIX = 'Q-'

type Attachment = { id: string; name: string; blob: Blob }
type Composed = Pick<EmailMessage, 'emailText' | 'linkedMessage' | 'attachments'>
type EmailContent = QmailFiles & { html: string; linkedId?: string }

/** A file that stands in the text twice is attached once. */
async function toAttachments(list: readonly Attachment[]): Promise<EmailMessage['attachments']> {
  // A repeated id keeps its first place and takes the last entry: f1, f2, f1 gives f1, f2. This
  // comes before the encoding, so a repeated file is encoded once.
  const byId = new Map(list.map(attachment => [attachment.id, attachment]))
  return Promise.all(
    Array.from(byId.values(), async ({ id, name, blob }) => {
      const file = await MediaService.getBase64FromBlob(blob)
      return { id, name, file, inline: false as const, attachment: true as const }
    }),
  )
}

/** Brings messages to people who have only an e-mail address: the back end mails them. */
export class CommunicationEmail extends BaseStore {
  constructor(readonly _session: SessionStore) {
    super('CommunicationEmail')
  }

  /** The back end's answer. `mayLeave` is asked once the mail is made, which takes a while: null when it may not. */
  @bind @log() async send(
    selectionData: SelectionData,
    content: EmailContent,
    mayLeave: () => Promise<boolean>,
  ): Promise<ApiResult | null> {
    const composed = await this.compose(content)
    // A list without entries becomes an empty array, so to, cc and bcc each have both fields.
    const getReceivers = (listType: ListType) => ({
      ids: [...(selectionData.contactsIdsLists.get(listType) ?? [])],
      emails: [...(selectionData.emailsLists.get(listType) ?? [])],
    })
    const message: EmailMessage = {
      ...composed,
      to: getReceivers(ListType.To),
      cc: getReceivers(ListType.Cc),
      bcc: getReceivers(ListType.Bcc),
    }
    // Asked last, since the answer may change while files are read and encoded.
    return (await mayLeave()) ? RestApi.sendMessageOnEmail(message, this._session.cPrivateRestData) : null
  }

  /** Fails where something of it is missing: half a message must not count as sent. */
  async compose({ html, linkedId, ...files }: EmailContent): Promise<Composed> {
    const own = await this.serializeHtmlForEmail(html, files)
    const linked = linkedId ? await this.serializeLinkedMessageForEmail(linkedId) : null
    // Own and linked files are merged by id in one go; only the prefix keeps a file that is in
    // both from being dropped as a repeat.
    const attachments = await toAttachments([...own.attachments, ...(linked?.attachments ?? [])])
    return { emailText: own.html, attachments, linkedMessage: linked?.linkedMessage }
  }

  private serializeHtmlForEmail(html: string, { fileIdToMetadata, hashToFileContent }: QmailFiles) {
    return serializeDraft<Attachment>(html, async ({ dataset: { fileId: id = '' } }) => {
      const metadata = fileIdToMetadata.get(id)
      const content = metadata && hashToFileContent.get(metadata.hash)
      // Null means that the tile's id leads to no known content, and nothing is attached for it.
      // Content that is known but can't be read throws below instead.
      if (!content) return null
      const { name, type } = metadata
      const blob = await this._session.db.files.getEditorFile(content.fileId)
      if (!blob) throw new Error(`The file ${id} can't be read`)
      // The blob is wrapped anew so that it carries the type from the metadata, whatever type the
      // stored one has.
      return { name, attachment: { id, name, blob: new Blob([blob], { type }) } }
    })
  }

  private async serializeLinkedMessageForEmail(linkedId: string) {
    const { db, userId } = this._session
    const message = await db.Message.read.single(linkedId)
    if (!message || message.type === MessageType.Deleted) throw new Error(`Message ${linkedId} was deleted`)
    // Other types, such as calls, have no text to pass on: the mail goes out without a linked
    // message.
    if (message.type !== MessageType.Editor) return null
    const files = new Map((await db.File.read.byMessageId(linkedId)).map(file => [file.id, file]))
    const { html, attachments } = await serializeStored<Attachment>(message.eHtml ?? '', async ({ dataset }) => {
      const file = files.get(dataset.file ?? '')
      // Without a record there is neither name nor attachment, and the mail is still made. A
      // record whose content is gone makes it fail.
      if (!file) return {}
      const { name } = file
      const id = LINKED_ATTACHMENT_ID_PREFIX + file.id
      return { name, attachment: { id, name, blob: await this.getStoredFile(file) } }
    })
    // With no text left, the attachments are dropped too, as null stands for both.
    if (!html) return null
    const senderId = message.senderId ?? userId
    return { attachments, linkedMessage: { email_text: html, sender_id: senderId, date: this.getDate(message) } }
  }

  private async getStoredFile({ id, dir, hash, type }: FileRecord): Promise<Blob> {
    const url = dir ? await this._session.db.files.getFileUrl(dir, hash) : undefined
    const blob = url && (await MediaService.getBlobFromUrl(url))
    // The URL is needed until the blob has been read. Releasing it ahead of the check frees it
    // also when no blob came back.
    if (url) URL.revokeObjectURL(url)
    if (!blob) throw new Error(`The file ${id} is not here`)
    return new Blob([blob], { type })
  }

  private getDate({ createdAt }: MessageRecord): string {
    // A missing or zero time gives an empty date instead of one in 1970.
    if (!createdAt) return ''
    const { oTimezone: timezone, oUse24HourTime: use24Hours } = this._session.userSettingsStore
    return formatDateTime({ timestamp: createdAt, timezone, use24Hours, date: true, time: true, monthInNumber: true })
  }
}
