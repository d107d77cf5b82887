type AnswerErrors =
  | { message: string; details?: string }
  | { details: string }
  | { message: string; [option: string]: unknown }[]
  | Record<string, { error: string }[]>

/** Ends a call with a failure. Messages are translation keys or plain texts. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly errors: AnswerErrors,
  ) {
    super(`Refused with ${status}`)
  }
}

/** Never 401, which ends the session, nor 404, which asks for a new captcha. */
export const refuse = (message: string, details?: string): never => {
  throw new Refusal(422, details ? { message, details } : { message })
}

export const refuseFields = (errors: Record<string, string>): never => {
  throw new Refusal(422, Object.fromEntries(Object.entries(errors).map(([field, error]) => [field, [{ error }]])))
}

export const forbid = (): never => {
  throw new Refusal(403, { message: 'This account may not do that.' })
}
