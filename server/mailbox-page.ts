/*
 * Shows the mails that the server would have sent as one HTML page that reloads itself every few
 * seconds. Each mail becomes an article, in the order given, and the page falls back to a hint
 * when there are none.
 */
import type { SentMail } from './mailbox'
import { createPage, escapeHtml } from './reply'

const REFRESH_SECONDS = 5

const getLink = ({ id, name }: { id: string; name: string }) =>
  `<a href="/_mail/${id}" download="${escapeHtml(name)}">${escapeHtml(name)}</a>`

const getMail = ({ to, subject, text, code, link, attachments = [], sentAt }: SentMail) => {
  // '14:05:09 GMT+0200' is cut to '14:05:09', in the server's time zone.
  const time = new Date(sentAt).toTimeString().slice(0, 8)
  const parts = [
    `<h2>${escapeHtml(subject)}</h2>`,
    `<small>To ${escapeHtml(to)}, ${time}</small>`,
    code && `<p><span class="code">${escapeHtml(code)}</span></p>`,
    `<p>${escapeHtml(text)}</p>`,
    link && `<p><a href="${escapeHtml(link)}">${escapeHtml(link)}</a></p>`,
    attachments.length && `<p><small>Attached: ${attachments.map(getLink).join(', ')}</small></p>`,
  ]
  // A missing code or link is undefined and an empty list of attachments gives 0; both drop out
  // here instead of being printed.
  return `<article>${parts.filter(Boolean).join('')}</article>`
}

export const getMailboxPage = (mails: SentMail[]) =>
  createPage(
    'Mailbox',
    mails.map(getMail).join('') || '<p>No mail yet. Codes and links that the server sends appear here.</p>',
    `<meta http-equiv="refresh" content="${REFRESH_SECONDS}">`,
  )
