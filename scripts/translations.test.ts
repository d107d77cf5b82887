import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { Language } from 'src/core/languages'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { TEXTS_VERSION } from 'src/texts/version'
import { describe, expect, test } from 'vitest'

type Tree = { [name: string]: string | Tree }

const root = new URL('..', import.meta.url)
const readSource = (folder: string, language: Language) =>
  readFileSync(new URL(`${folder}/texts/${language}.json`, root), 'utf8')
const readTexts = (folder: string) =>
  Object.values(Language).map((language): [Language, Tree] => [language, JSON.parse(readSource(folder, language))])

const flatten = (tree: Tree, path = ''): [key: string, text: string][] =>
  Object.entries(tree).flatMap(([name, value]) =>
    typeof value === 'string' ? [[path + name, value]] : flatten(value, `${path}${name}.`),
  )

const sort = (tree: Tree): Tree =>
  Object.fromEntries(
    Object.keys(tree)
      .sort()
      .map(name => [name, typeof tree[name] === 'string' ? tree[name] : sort(tree[name])]),
  )

/** What every translation has to take over: placeholders and markup. */
const getFixedParts = (text: string) => (text.match(/%\{\w+\}|\{\d\}|<[^>]+>/g) ?? []).sort()

/** Names of things that have another one in that language: whoever reads two looks for two things. */
const SECOND_NAMES: Record<Language, RegExp> = {
  [Language.En]: /\bsign(ed|s|ing)?[ -](in|out)\b|receivers\b/i,
  [Language.De]: /Exchange-Server|Firm(a|en)\b|Anrufliste|Besitzer|\bNutzer|Rechner/,
  [Language.Ru]: /учётн\S+ запис|компани|им(я|ени) пользователя/i,
  [Language.Fr]: /entreprise|microphone|réglages|identifiants? Quorl|Quorl ID/i,
  [Language.Es]: /empresa|agenda|Quorl ID/i,
  [Language.It]: /aziend|videocamer|Quorl ID/i,
  [Language.Ja]: /会社|デバイス|連絡帳|アドレス帳|ブラウザ(?!ー)|フォルダ(?!ー)/,
  [Language.Pt]: /empresa|agendas|alto-falante|taxa de quadros|Quorl ID/i,
  [Language.Tr]: /(?<!\p{L})ileti(ler\p{L}*|ye|de|si)?(?!\p{L})|şirket|aygıt|parola|misafir|rehber|Quorl ID/iu,
  [Language.Ar]: /شركة|شركت|مرشح|Quorl ID/,
}

const readEnglish = (folder: string) => new Map(flatten(readTexts(folder)[0][1]))

const texts = ['src', 'study-query'].flatMap(folder =>
  readTexts(folder).map(([language, tree]) => ({ folder, language, tree, english: readEnglish(folder) })),
)

describe.each(texts)('$folder: $language', ({ folder, language, tree, english }) => {
  const entries = flatten(tree)

  // Also finds a key that is written twice, or as a text and as a group: only one of them is left after reading.
  test('has each key once and in order, so that changes are easy to compare', () => {
    expect(readSource(folder, language)).toBe(`${JSON.stringify(sort(tree), null, 2)}\n`)
  })

  test('has the keys of the English texts', () => {
    expect(entries.map(([key]) => key)).toEqual([...english.keys()])
  })

  test('has no empty text', () => {
    expect(entries.filter(([, text]) => !text.trim() || text !== text.trim())).toEqual([])
  })

  test('calls each thing by one name', () => {
    expect(entries.filter(([, text]) => SECOND_NAMES[language].test(text))).toEqual([])
  })

  test('has the placeholders and the markup of the English texts', () => {
    const fixedParts = entries.map(([key, text]) => [key, getFixedParts(text)])
    expect(fixedParts).toEqual([...english].map(([key, text]) => [key, getFixedParts(text)]))
  })
})

test('every key that the program uses has a text', () => {
  const english = readEnglish('src')
  const families = Object.keys(readTexts('src')[0][1]).join('|')
  const literal = new RegExp(`(?<!KeyUnder<)['"\`]((?:${families})\\.[\\w.]+)(\\$\\{)?`, 'g')
  const files = ['src', 'server', 'shell'].flatMap(folder =>
    readdirSync(new URL(folder, root), { recursive: true, encoding: 'utf8' })
      .filter(path => /\.tsx?$/.test(path) && !path.includes('.test.'))
      .map(path => `${folder}/${path}`),
  )
  const uses = files.flatMap(path =>
    [...readFileSync(new URL(path, root), 'utf8').matchAll(literal)].map(([, key, isPrefix]) => ({
      path,
      key,
      isKnown: isPrefix ? [...english.keys()].some(known => known.startsWith(key)) : english.has(key),
    })),
  )
  expect(uses.length).toBeGreaterThan(50)
  expect(uses.filter(({ isKnown }) => !isKnown)).toEqual([])
  expect(Object.values(VIEWER_BINDS).filter(({ label }) => !english.has(label))).toEqual([])
})

/** Apps in the field take newer texts over only with a higher version: raise it, and write down what is expected here. */
test('texts that have changed have a new version', () => {
  const digest = createHash('sha256')
    .update(JSON.stringify(readTexts('src')))
    .digest('hex')
    .slice(0, 12)
  const edition = readFileSync(new URL('src/texts/edition.txt', root), 'utf8').trim()
  expect(edition).toBe(`${TEXTS_VERSION} ${digest}`)
})
