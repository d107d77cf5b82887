import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { JobType } from 'src/core/records/job-enums'
import type { FileRecord } from 'src/storage/records'
import { getServerTime } from '../server-time'
import { findDeleted } from '../contacts/find-deleted'
import type { SessionStore } from '../session/session-store'
import type { UrlToFileInput } from '../editor/file-input'
import type { MessageIds } from './message-ids'
import type { MessageRecords } from './message-records'
import type { OutgoingQmail } from './outbox'
import { getTodayFilesDirName, storeContents } from './qmail-contents'
import { type FileMetadata, type QmailFiles, readFileTiles } from './qmail-files'
import type { QmailNotices } from './qmail-notices'
import { makeQmailRows } from './qmail-rows'
import { type SelectionData, withoutContacts } from './selection-data'
import { getSizeErrors, MAX_ATTACHMENT_SIZE, MB } from './size-check'
import { serializeHtmlForQmail } from './stored-html'

type Needs = '_root' | 'db' | 'chatStore' | 'contactsStore' | 'devicesStore' | 'jobsManagerStore'

/**
 * Makes a stored message of what somebody has composed: first its files, then its jobs, then its rows. Only then others
 * hear of it: whatever breaks off before leaves nothing that looks like a message.
 */
export class QmailCreation {
  readonly _id = makeTraceId('QmailCreation')

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly records: MessageRecords,
    private readonly notices: QmailNotices,
    private readonly nameText: MessageIds['nameText'],
  ) {}

  /** In megabytes. */
  @bind getFilesSizeLimit(isEmail: boolean): number {
    return isEmail ? this.session._root.settingsStore.oGeneralSettings.emailSize : MAX_ATTACHMENT_SIZE / MB
  }

  /** False when the files are too large for these addressees, which is reported. */
  @bind validateBlobsSize(
    files: UrlToFileInput,
    { hasContacts, hasEmails }: SelectionData,
    linkedFiles: readonly FileRecord[] = [],
  ): boolean {
    const limits = {
      ...((hasContacts || !hasEmails) && { qmail: this.getFilesSizeLimit(false) }),
      ...(hasEmails && { email: this.getFilesSizeLimit(true) }),
    }
    const errors = getSizeErrors(files.values(), limits, linkedFiles)
    errors.forEach(BaseStore.emitError)
    return !errors.length
  }

  /** With the directories of contents that the user has sent before, or next to which others have theirs. */
  private async getFilesFromHtml(html: string, files: UrlToFileInput): Promise<QmailFiles> {
    const { fileIdToMetadata, hashToFileContent, hashless } = readFileTiles(html, files)
    for (let i = 0; i < hashless; i++) BaseStore.emitError({ message: 'flash.errors.hash_not_found' })
    const { ownDir, isInDir } = this.session.db.File.read
    const today = getTodayFilesDirName()
    const apart = `${today}_${crypto.randomUUID()}`
    const located = Array.from(fileIdToMetadata, async ([id, file]): Promise<[string, FileMetadata]> => {
      const dir = (await ownDir(file)) ?? ((await isInDir(file.hash, today)) && apart)
      return [id, dir ? { ...file, dir } : file]
    })
    return { fileIdToMetadata: new Map(await Promise.all(located)), hashToFileContent }
  }

  /** False when it turns out to be too large, which is reported. */
  @bind @log() async createQmail(qmail: OutgoingQmail): Promise<boolean> {
    const { linkedId, urlToFileInput: inputs } = qmail
    const selectionData = await this.leaveOutDeleted(qmail.selectionData)
    const linkedFiles = linkedId ? await this.session.db.File.read.byMessageId(linkedId) : []
    if (!this.validateBlobsSize(inputs, selectionData, linkedFiles)) return false

    const release = await this.session.db.Message.holdContents(Array.from(inputs.values(), ({ hash }) => hash))
    try {
      await this.storeMessage({ ...qmail, selectionData })
    } finally {
      release()
    }
    return true
  }

  private async storeMessage(qmail: OutgoingQmail) {
    const { id, content, linkedId, invitation, selectionData, urlToFileInput } = qmail
    const { db } = this.session
    const files = await storeContents(db.files, await this.getFilesFromHtml(content, urlToFileInput))
    // Where the same content of somebody else could not be checked, the user's own lies now.
    for (const file of files.values()) await db.uncheckedFiles.set(file, false)
    const html = serializeHtmlForQmail(content)
    const rows = makeQmailRows({
      id,
      now: getServerTime(this.session),
      html,
      files,
      selectionData,
      linkedId,
      // The user may delete it before the answer leaves.
      linked: linkedId ? await this.nameText(linkedId) : undefined,
      invitation,
    })
    const { devicesStore, jobsManagerStore } = this.session
    const { copyLater, getSendJobs, getSyncJobs, savePendingJobs, deleteMessageJobs, updateBusy } = jobsManagerStore
    const ids = rows.map(({ message }) => message.id)
    const areDevicesKnown = !devicesStore || devicesStore.oDevices.size > 0
    updateBusy(true) // no job may start before its message is there
    try {
      const receiversIds = [...selectionData.contactsIdsLists.values()].flat()
      await savePendingJobs([
        ...getSendJobs(id, receiversIds),
        ...ids.flatMap(messageId => getSyncJobs(JobType.SyncQmailToInternalDevice, messageId)),
      ])
      const [{ message, chats, receivers, files }, twin] = rows
      await this.records.saveMessage(message, chats, receivers, files, false, twin)
    } catch (error) {
      void deleteMessageJobs(ids)
      throw error
    } finally {
      updateBusy(false)
    }
    if (!areDevicesKnown) await copyLater(ids).catch(error => console.error('Own devices get no copy', error))
  }

  private async leaveOutDeleted(selectionData: SelectionData): Promise<SelectionData> {
    const { contactsStore, _root } = this.session
    const ids = [...selectionData.contactsIdsLists.values()].flat()
    const canAsk = ids.length && _root.socketApi.oIsConnected
    const deletedIds = canAsk ? await findDeleted(this.session, ids) : []
    for (const id of ids) if (!deletedIds.includes(id)) contactsStore.saveContact(id, true).catch(() => undefined)
    return withoutContacts(selectionData, deletedIds)
  }

  /** Of a stored message: to the back end, which asks for consent where somebody wants it. */
  async announceQmail(id: string): Promise<void> {
    const contactsIds = await this.session.db.MessageReceiver.read.contactsIdsByMessageId(id)
    if (contactsIds.length) await this.notices.add(id, contactsIds)
  }
}
