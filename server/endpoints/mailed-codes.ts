/*
 * Sends and spends mailed codes for the handlers, turning each failure into a refusal, so that a
 * caller only goes on after success.
 */
import type { Account } from '../accounts'
import type { CodePurpose } from '../codes'
import { refuse } from '../refusal'
import type { Services } from '../services'
import { SUCCESS } from './handler'

const WRONG_CODE = 'flash.errors.confirmation_code_invalid'
const NEW_CODE = 'flash.errors.code_too_many_request_new_sent'

export function spendCode({ codes }: Services, { id }: Account, purpose: CodePurpose, code: string) {
  const result = codes.use(id, purpose, code)
  if (result !== 'right') refuse(result === 'renewed' ? NEW_CODE : WRONG_CODE)
}

export const refuseMoreCodes = () => refuse('flash.errors.too_many_codes')

/**
 * Without an `address` the code goes to the account's own email; callers that pass one override
 * it.
 */
export function sendCode({ codes }: Services, { id, email }: Account, purpose: CodePurpose, address = email ?? '') {
  if (!codes.send(id, purpose, address)) refuseMoreCodes()
  return SUCCESS
}
