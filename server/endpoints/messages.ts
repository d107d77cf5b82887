/*
 * Answers the calls by which an account reaches others: invitations by link or mail, requests to
 * talk, pushes and mails; it also stores feedback. The sender is taken from the signed-in account,
 * not from the body, and the work goes on to the mailbox, the signalling or the invitations.
 * Message bodies arrive as HTML and leave as plain text.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { createInvitation } from '../invitations'
import { refuse, Refusal } from '../refusal'
import { readShippedSettings } from '../versions'
import { defineHandlers, SUCCESS } from './handler'
import { isEmail } from './registration'

const MAX_PUSHES = 500

/** Behind the last ">" no tag can end: looking for one there from every "<" would take for ever on a text full of them. */
function removeTags(html: string): string {
  // Without any ">" this is 0, and the text comes back unchanged. For "x<br>y < z" it is 5:
  // "x<br>" becomes "x" and a line break, while "y < z" is kept as it is.
  const end = html.lastIndexOf('>') + 1
  // Ends of cells and blocks must become tabs and line breaks before the last step drops the
  // remaining tags, or cells and paragraphs would run together. Entities are decoded only after
  // this, so a written "&lt;b&gt;" survives as the text "<b>" instead of being removed as a tag.
  const text = html
    .slice(0, end)
    .replace(/<\/t[dh]>/gi, '\t')
    .replace(/<(br|hr|\/(p|div|li|tr|h\d|pre|d[dt]|caption|blockquote))\b[^>]*>/gi, '\n')
    .replace(/<[^>]*>/g, '')
  return text + html.slice(end)
}

/** Mails are shown as text: what stands in a message is not ours to run. */
const getPlainText = (html: string) =>
  removeTags(html)
    .replace(/&nbsp;/g, ' ')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&#39;/g, "'")
    .replace(/&amp;/g, '&')
    .trim()

/**
 * In `create_invite_params` the `i` stands behind the spread, so a body that brings its own can't
 * name another account as the inviter.
 */
export const messageHandlers = defineHandlers({
  'POST invites/create_invite_params': ({ account, body }, services) => ({
    data: { params: createInvitation(services, { ...body, i: account.id }) },
  }),

  /** Whoever hands out a link to a talk agrees to hear from those who follow it. */
  'POST invites/get_invite_params': ({ account, body }, { db, signalling }) => {
    const find = db.prepare<[string], { params: string }>('SELECT params FROM invitations WHERE token = ?')
    const found = find.get(body.params)
    if (!found) return refuse('headers.content.link_invalid')
    const params = JSON.parse(found.params)
    // Nothing is accepted for a visitor who isn't signed in, or for somebody who opens their own
    // link; both still get the params.
    if (account && params.t === 'co' && params.i && params.i !== account.id) signalling.accept(params.i, account.id)
    return { data: { params } }
  },

  'POST invites/new_quick_invite': ({ account, body, origin }, services) => {
    const { accounts, mailbox } = services
    const known = accounts.findByEmail(body.email)
    // A registration that waits for its code may belong to somebody else, or run out.
    if (known && known.status !== 'pending') return { data: { id: known.id } }
    if (!isEmail(body.email)) refuse('forms.errors.invalid_email')
    // A second invitation to the same address reuses the account made by the first, so both
    // answers carry the same id. Its names and `inviterId` stay those of the first invitation.
    const invited =
      accounts.findInvited(body.email) ??
      accounts.create(AccountType.Private, 'invited', {
        details: {
          invitedEmail: body.email.trim(),
          fields: { first_name: body.first_name, name: body.name },
          privateFields: ['email'],
          inviterId: account.id,
        },
      })
    const token = createInvitation(services, { ...body.invite_schemas.au, i: account.id })
    const { first_name = '', name = '' } = account.details.fields
    mailbox.sendRarely(account.id, {
      to: body.email,
      subject: `${first_name} ${name} invites you to Quorl`.trim(),
      text: body.notes || 'Open the link to create your account.',
      link: `${origin}/?params=${token}`,
    })
    return { data: { id: invited.id } }
  },

  'POST registered_accounts/invite': ({ account, body, origin }, services) => {
    if (!isEmail(body.to)) refuse('forms.errors.invalid_email')
    const token = createInvitation(services, { t: 'au', a: 'register', i: account.id })
    services.mailbox.sendRarely(account.id, {
      to: body.to,
      subject: 'An invitation to Quorl',
      text: 'Open the link to create your account.',
      link: `${origin}/?params=${token}`,
    })
    return SUCCESS
  },

  'POST v2/events/new_qmail': ({ account, body }, { signalling }) => {
    // The set asks a receiver who is listed twice only once, and the sender is skipped.
    for (const id of new Set(body.receivers)) if (id !== account.id) signalling.requestCommunication(account.id, id)
    return SUCCESS
  },

  'POST v2/events/send_qmail_push': ({ account, body: { receivers } }, services) => {
    // Whoever is blocked rings no phone, and gets the same answer as everybody.
    const permitted = receivers.external.filter(push => services.signalling.mayWrite(account.id, push.receiverUserId))
    // Internal pushes carry the sender's own id, whatever the body says, so only the external ones
    // go through `mayWrite`.
    const pushes = [
      ...permitted.map(push => ({ userId: push.receiverUserId, deviceId: push.targetDeviceId, count: push.count })),
      ...receivers.internal.map(push => ({ userId: account.id, deviceId: push.targetDeviceId, count: push.count })),
    ]
    // New pushes go in front, so the cut drops the oldest: with 499 kept and 3 new ones, the last
    // 2 go.
    services.pushes = [...pushes, ...services.pushes].slice(0, MAX_PUSHES)
    return SUCCESS
  },

  'POST v2/qmails/bulk_send': ({ account, body }, { accounts, guests, mailbox }) => {
    // An address that stands in several lists counts once towards the limits and gets one mail:
    // two in `to` and one of them again in `cc` make 2.
    const addresses = new Set([body.to, body.cc, body.bcc].flatMap(({ emails }) => emails))
    const max: number =
      readShippedSettings('general_settings.json')!.data.attributes.general_settings.max_email_participants
    if (addresses.size > max) throw new Refusal(422, [{ message: 'flash.errors.max_email_participants', max }])
    // Asked after the general maximum, so a mail that is too large for anybody never reaches the
    // guest's allowance. The allowance is asked about the number of addresses, not of calls.
    if (account.type === AccountType.Guest && !guests.mayMail(account.id, addresses.size))
      throw new Refusal(429, { message: 'flash.errors.server_error' })
    // Shows accounts by name; an id without an account or a name is shown as it is.
    const getAddressees = ({ ids, emails }: { ids: string[]; emails: string[] }) =>
      [...ids.map(id => accounts.find(id)?.details.fields.name ?? id), ...emails].join(', ')
    // Blind copies get no head, since every addressee receives the same text.
    const heads = [`To: ${getAddressees(body.to)}`, ...(body.cc.emails.length ? [`Cc: ${getAddressees(body.cc)}`] : [])]
    // Empty parts are dropped, so a mail without a linked message doesn't end in blank lines.
    const text = [body.email_text, body.linked_message?.email_text ?? ''].map(getPlainText).filter(Boolean)
    const { first_name = '', name = '' } = account.details.fields
    // Each file is kept once, and all the mails share the result.
    const attachments = body.attachments.map(({ name, file }) => mailbox.keepFile(name, file))
    // One mail for each address: nobody learns who got a blind copy.
    for (const to of addresses)
      mailbox.send({
        to,
        subject: `A message from ${first_name} ${name}`.trim(),
        text: [heads.join('\n'), ...text].join('\n\n'),
        attachments,
      })
    return SUCCESS
  },

  'POST feedbacks': ({ account, body }, { db, now }) => {
    db.prepare('INSERT INTO feedbacks VALUES (?, ?, ?)').run(account.id, now(), JSON.stringify(body))
    return SUCCESS
  },
})
