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
const DAY = 24 * 60 * 60_000
const MAX_A_DAY = 5
const MAX_FILES_LENGTH = 200_000_000

/** Keeps what a real back end would send, newest first. Nothing of it reaches the disk. */
export class Mailbox {
  mails: SentMail[] = []
  /** Data addresses, oldest first. Old ones go when all together get too large. */
  private readonly files = new Map<string, string>()
  /** What is sent rarely, with its times. */
  private readonly rare = new Map<string, number[]>()

  constructor(private now: () => number) {}

  send(mail: Mail) {
    this.mails = [{ ...mail, sentAt: this.now() }, ...this.mails].slice(0, MAX_MAILS)
  }

  /** For what others can have sent to an address: so often a day that nobody misses it, and nobody is flooded. */
  sendRarely(reason: string, mail: Mail) {
    const now = this.now()
    for (const [key, times] of this.rare) if (times.at(-1)! <= now - DAY) this.rare.delete(key)
    const key = `${reason} ${mail.to.trim().toLowerCase()}`
    const times = (this.rare.get(key) ?? []).filter(time => time > now - DAY)
    if (times.length >= MAX_A_DAY) return
    this.rare.set(key, [...times, now])
    this.send(mail)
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
