import { THUMB_SUFFIX } from 'src/core/media/file-types'
import type { ListType } from 'src/core/records/record-enums'
import type { FilesApi } from 'src/storage/files-api'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileInput, UrlToFileInput } from '../editor/file-input'
import { describeLists, type SelectionData } from './selection-data'

/** How far a message has come since somebody pressed "Send". */
export enum QmailStage {
  /** Not stored yet. */
  Waiting = 'Waiting',
  /** Stored; the back end has to take the mail. */
  Mailing = 'Mailing',
  /** The back end was given the mail and has not answered: it may have taken it. */
  Unanswered = 'Unanswered',
  /** Reported as not sent: leaves only when the person sends it again. */
  Returned = 'Returned',
}

/** A composed message that waits for being stored and sent. */
export type OutgoingQmail = {
  /** The message gets the same id: created anew after a break, it is not there twice. */
  id: string
  /** Without one: waiting. */
  stage?: QmailStage
  linkedId?: string
  content: string
  urlToFileInput: UrlToFileInput
  selectionData: SelectionData
  invitation: boolean
}

type StoredFile = Omit<FileInput, 'thumb'> & { url: string; thumbUrl?: string }
type StoredLists = [ListType, readonly string[]][]
type StoredQmail = Pick<OutgoingQmail, 'id' | 'stage' | 'linkedId' | 'content' | 'invitation'> & {
  files: StoredFile[]
  contacts: StoredLists
  emails: StoredLists
}

const toStored = ({ urlToFileInput, selectionData, ...qmail }: OutgoingQmail): StoredQmail => ({
  ...qmail,
  files: Array.from(urlToFileInput, ([url, { thumb, ...file }]) => ({ ...file, url, thumbUrl: thumb?.url })),
  contacts: [...selectionData.contactsIdsLists],
  emails: [...selectionData.emailsLists],
})

/** Addresses of files die with the page that made them: the content gets those of this one. */
async function fromStored(stored: StoredQmail, files: FilesApi): Promise<OutgoingQmail> {
  const { files: storedFiles, contacts, emails, ...qmail } = stored
  const urlToFileInput = new Map<string, FileInput>()
  for (const { url, thumbUrl, ...file } of storedFiles) {
    const blob = thumbUrl ? await files.getEditorFile(file.id + THUMB_SUFFIX) : null
    const thumb = blob && { blob, url: URL.createObjectURL(blob) }
    // A series is named by itself, not by an address.
    const newUrl = file.dicomMetadata ? url : ((await files.getEditorFileUrl(file.id)) ?? url)
    qmail.content = qmail.content.replaceAll(url, newUrl)
    if (thumbUrl && thumb) qmail.content = qmail.content.replaceAll(thumbUrl, thumb.url)
    urlToFileInput.set(newUrl, { ...file, thumb })
  }
  return { ...qmail, urlToFileInput, selectionData: describeLists(new Map(contacts), new Map(emails)) }
}

const stageOf = ({ stage = QmailStage.Waiting }: OutgoingQmail) => stage

/** What a row says, null while nobody knows; and when that is stored. */
type Row = { stage: QmailStage | null; written: Promise<unknown> }

/** The outbox keeps what has not been sent where the user's other data lies, so that it outlives the app's end. */
export class Outbox {
  private readonly rows = new Map<string, Row>()
  /** Messages of the last run wait for the next start: nobody knows which files they need. */
  hasUnread = false

  constructor(private readonly db: Pick<PrivateSQL, 'OutgoingQmail' | 'files'>) {}

  /**
   * All that waits from now on; ends once it is stored, whoever has begun that. What is not stored or removed this time is
   * the next time.
   */
  async save(qmails: readonly OutgoingQmail[]): Promise<void> {
    const changed = qmails.filter(qmail => this.rows.get(qmail.id)?.stage !== stageOf(qmail))
    const goneIds = [...this.rows.keys()].filter(id => !qmails.some(qmail => qmail.id === id))
    if (changed.length || goneIds.length) await this.write(changed, goneIds)
    await Promise.all(qmails.flatMap(({ id }) => this.rows.get(id)?.written ?? []))
  }

  private async write(changed: readonly OutgoingQmail[], goneIds: readonly string[]) {
    const written = this.db.OutgoingQmail.createDelete(
      changed.map(qmail => [qmail.id, toStored(qmail)]),
      goneIds,
    )
    // While they are written: the database writes in turn, so the last one to begin is what the row will say.
    const rows = changed.map(qmail => ({ id: qmail.id, row: { stage: stageOf(qmail), written } as Row }))
    for (const { id, row } of rows) this.rows.set(id, row)
    try {
      await written
    } catch (error) {
      for (const { row } of rows) row.stage = null
      throw error
    }
    for (const id of goneIds) this.rows.delete(id)
  }

  /** What the last run has left, without what was sent since the start. */
  async load(): Promise<OutgoingQmail[]> {
    this.hasUnread = true
    const stored: ReadonlyMap<string, StoredQmail> = await this.db.OutgoingQmail.read.all()
    const left = [...stored.values()].filter(({ id }) => !this.rows.has(id))
    const read = left.map(qmail =>
      fromStored(qmail, this.db.files).catch(error => {
        console.error(`The waiting message ${qmail.id} can't be read`, error)
        return null
      }),
    )
    const qmails = (await Promise.all(read)).filter(qmail => qmail !== null)
    this.hasUnread = qmails.length < left.length
    return qmails
  }

  /** From now on the rows of these leave with them. */
  adopt(qmails: readonly OutgoingQmail[]) {
    for (const qmail of qmails) this.rows.set(qmail.id, { stage: stageOf(qmail), written: Promise.resolve() })
  }
}
