import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import type { Plugin } from 'vite'

/** What somebody reads before they have signed in, and why that may fail. The other texts come a moment later. */
const START = [
  'buttons.enter',
  'buttons.hide',
  'buttons.login',
  'buttons.menu',
  'buttons.privacy_policy_agreement',
  'buttons.show',
  'buttons.terms_agreement',
  'content.and',
  'content.descriptions.offline',
  'content.descriptions.or',
  'content.i_agree_to_the',
  'flash.errors.no_connection',
  'flash.errors.server_error',
  'flash.errors.something_went_wrong',
  'forms.errors.password_blank',
  'forms.errors.password_too_short',
  'forms.labels.guest_name',
  'forms.labels.password',
  'forms.labels.username',
  'headers.content.guest',
  'headers.content.login',
  'headers.sections.log_in_section',
  'headers.sections.problems_logging_in',
  'headers.sections.registration_section',
]

type Texts = { [name: string]: string | Texts }

function pick(texts: Texts, keys: string[][]): Texts {
  const picked = Object.entries(texts).flatMap(([name, value]) => {
    const below = keys.filter(([first]) => first === name).map(([, ...rest]) => rest)
    if (!below.length) return []
    return [[name, typeof value === 'string' ? value : pick(value, below)]]
  })
  return Object.fromEntries(picked)
}

/** `import address from './en.json?start'`: the few texts of the first page, in a file of their own. */
export const startTexts = (): Plugin => ({
  name: 'start-texts',
  enforce: 'pre',
  load(id) {
    const [file, query] = id.split('?')
    if (query !== 'start') return null
    // While somebody edits them, all texts are the first ones.
    if (this.environment.mode !== 'build') return `export { default } from ${JSON.stringify(`${file}?url`)}`
    const texts = pick(
      JSON.parse(readFileSync(file, 'utf8')),
      START.map(key => key.split('.')),
    )
    const reference = this.emitFile({ type: 'asset', name: `start-${basename(file)}`, source: JSON.stringify(texts) })
    return `export default import.meta.ROLLUP_FILE_URL_${reference}`
  },
})
