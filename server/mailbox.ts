import { randomUUID } from 'node:crypto'

/** Its content is found in the mailbox by the id. */
type Attachment = { id: string; name: string }

type Mail = {
  to: string
  subject: string
  text: string
  code?: string
  link?: string
  attachments?: Attachment[]
}
export type SentMail = Mail & { sentAt: number }

const MAX_MAILS = 500
const MAX_FILES_LENGTH = 200_000_000

/** Keeps what a real back end would send, newest first. Nothing of it reaches the disk. */
export class Mailbox {
  mails: SentMail[] = []
  /** Data addresses, oldest first. Old ones go when all together get too large. */
  private readonly files = new Map<string, string>()

  constructor(private now: () => number) {}

  send(mail: Mail) {
    this.mails = [{ ...mail, sentAt: this.now() }, ...this.mails].slice(0, MAX_MAILS)
  }

  /** Once for all mails that have it. */
  keepFile(name: string, file: string): Attachment {
    const id = randomUUID()
    this.files.set(id, file)
    let length = [...this.files.values()].reduce((sum, kept) => sum + kept.length, 0)
    for (const [oldId, old] of this.files) {
      if (length <= MAX_FILES_LENGTH) break
      this.files.delete(oldId)
      length -= old.length
    }
    return { id, name }
  }

  readFile(id: string): Buffer | null {
    const file = this.files.get(id)
    return file === undefined ? null : Buffer.from(file.slice(file.indexOf(',') + 1), 'base64')
  }
}
