type Mail = {
  to: string
  subject: string
  text: string
  code?: string
  link?: string
  attachments?: string[]
}
export type SentMail = Mail & { sentAt: number }

const MAX_MAILS = 500

/** Keeps what a real back end would send, newest first. Nothing of it reaches the disk. */
export class Mailbox {
  mails: SentMail[] = []

  constructor(private now: () => number) {}

  send(mail: Mail) {
    this.mails = [{ ...mail, sentAt: this.now() }, ...this.mails].slice(0, MAX_MAILS)
  }
}
