import type { PacsServer } from '../../stores/pacs-store'
import type { QidoTextKey } from '../../texts'

export type ServerValues = Omit<PacsServer, 'id'>

/** A login in the address would be stored readably, and browsers don't send it. Studies are asked for below the path. */
function isArchiveAddress(text: string): boolean {
  if (!/^https?:\/\/[^/]/i.test(text) || !URL.canParse(text)) return false
  const { username, password, search, hash } = new URL(text)
  return !(username || password || search || hash)
}

/** The text that says what is wrong with a field. */
export function checkServer({ title, url }: ServerValues): Partial<Record<keyof ServerValues, QidoTextKey>> {
  const problems: Partial<Record<keyof ServerValues, QidoTextKey>> = {}
  if (!title.trim()) problems.title = 'forms.validation.required'
  if (!url.trim()) problems.url = 'forms.validation.required'
  else if (!isArchiveAddress(url.trim())) problems.url = 'forms.validation.invalid_url'
  return problems
}

export const trimServer = ({ title, url, username, password }: ServerValues): ServerValues => ({
  title: title.trim(),
  url: url.trim().replace(/\/+$/, ''),
  username: username.trim(),
  password: password.trim(),
})
