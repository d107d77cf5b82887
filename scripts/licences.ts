import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Advice } from './advice.ts'

/** Permissive: whoever gets the app has to be told of them, and nothing else follows. */
const ALLOWED = [
  '0BSD',
  'Apache-2.0',
  'BSD-2-Clause',
  'BSD-3-Clause',
  'BSL-1.0',
  'CC0-1.0',
  'ISC',
  'MIT',
  'OFL-1.1',
  'Unlicense',
  'Zlib',
]

/** Packages that say it in words only. */
const READ_BY_HAND: Record<string, string> = {
  'tinymce-i18n': 'MIT', // of the folder langs6, which is all that is used
}

const LINE = `\n\n${'-'.repeat(80)}\n\n`

type Manifest = { name: string; version: string; license?: string | { type: string }; licenses?: { type: string }[] }

const readLicence = ({ name, license, licenses }: Manifest): string =>
  READ_BY_HAND[name] ??
  (typeof license === 'string' ? license : license?.type) ??
  licenses?.map(({ type }) => type).join(' OR ') ??
  ''

/** Of "A OR B" one is enough, of "A AND B" both are needed. */
const isAllowed = (licence: string) =>
  licence
    .replace(/[()]/g, '')
    .split(' OR ')
    .some(choice => choice.split(' AND ').every(name => ALLOWED.includes(name)))

/** The licences of the packages in these folders, with their texts; fails where nobody has allowed one. */
export function composeLicences(folders: readonly string[]): string {
  const packages = folders.map(folder => {
    const manifest: Manifest = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
    const files = readdirSync(folder).filter(file => /^(licen[cs]e|copying|notice)/i.test(file))
    const texts = files.map(file => readFileSync(join(folder, file), 'utf8').trim())
    return { title: `${manifest.name} ${manifest.version}`, licence: readLicence(manifest), texts }
  })
  const refused = packages.filter(({ licence }) => !isAllowed(licence))
  if (refused.length) {
    const names = refused.map(({ title, licence }) => `${title} (${licence || 'none'})`).join(', ')
    throw new Advice(`Nobody has allowed the licence of ${names}. What is allowed stands in scripts/licences.ts.`)
  }
  return packages.map(({ title, licence, texts }) => [`${title}\n${licence}`, ...texts].join('\n\n')).join(LINE)
}
