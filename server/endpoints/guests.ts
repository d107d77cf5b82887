/*
 * Lets somebody in without a registration, in two calls. The first reserves a name and hands out a
 * picture, and the second checks the answer and turns the reservation into an active guest account
 * with a token. The reservation ties the calls together: the second finds it by uuid and compares
 * name and picture with it before anything is created.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { refuse, Refusal } from '../refusal'
import { GUEST_SESSION_MS } from '../tokens'
import { defineHandlers, SUCCESS } from './handler'

export const guestHandlers = defineHandlers({
  'POST guest_accounts': ({ body, origin }, { accounts, captchas, guests }) => {
    const username = body.guest.username.trim()
    // A repeated request names its earlier reservation, whose uuid goes both to the check for
    // reserved names and to the new reservation.
    const reservation = body.uuid ? guests.find(body.uuid) : null
    const isTaken = accounts
      .list({ type: AccountType.Guest })
      .some(({ details }) => details.fields.name?.toLowerCase() === username.toLowerCase())
    if (isTaken || guests.isReserved(username, reservation?.uuid)) refuse('forms.errors.username_taken')

    const { uuid, captchaId } = guests.reserve(username, captchas.create(), reservation?.uuid)
    return { data: { attributes: { uuid, image: { id: captchaId, url: `${origin}/captcha/${captchaId}.svg` } } } }
  },

  'POST guest_accounts/confirm': ({ body }, { accounts, captchas, guests, tokens, now }) => {
    const reservation = guests.find(body.uuid)
    if (!reservation || reservation.username !== body.username.trim() || reservation.captchaId !== body.image_id)
      return refuse('Please ask for another picture.')
    // Reached only when name and picture match the reservation, so a mismatched request never gets
    // to the captcha.
    const result = captchas.solve(body.image_id, body.answer)
    if (result === 'gone') refuse('Please ask for another picture.')
    if (result === 'wrong') refuse('flash.errors.wrong_captcha_answer')

    guests.release(reservation.uuid)
    const { id } = accounts.create(AccountType.Guest, 'active', { details: { fields: { name: reservation.username } } })
    const token = tokens.createForGuest(id, body.device_id)
    // In whole seconds, while both summands are milliseconds: a sum of 1700000000999 becomes
    // 1700000000.
    const expiration = Math.floor((now() + GUEST_SESSION_MS) / 1000)
    return { data: { id, attributes: { token, token_expiration: expiration } } }
  },

  'PUT guest_accounts/release_name': ({ query }, { guests }) => {
    guests.release(query.uuid)
    return SUCCESS
  },

  'GET guest_accounts/:id': ({ params }, { accounts }) => {
    const guest = accounts.find(params.id)
    if (guest?.type !== AccountType.Guest) throw new Refusal(404, { message: 'forms.errors.user_not_found' })
    if (guest.status === 'deleted') throw new Refusal(410, { message: 'forms.errors.user_not_found' })
    return { data: { id: guest.id, attributes: { username: guest.details.fields.name } } }
  },
})
