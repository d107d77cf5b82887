/*
 * Holds the texts of every language, in two folders, to the English ones and to the rules of their
 * own language. Each JSON file is read as raw text, to check how it is written, and as a tree,
 * which `flatten` turns into pairs of dotted key and text for the other checks. Two tests then
 * look at the program's own texts as a whole: one searches the source code for keys that have no
 * text, the other compares a digest of the texts with the one noted beside their version.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { Language } from 'src/core/language/languages'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { TEXTS_VERSION } from 'src/texts/version'
import { describe, expect, test } from 'vitest'

/**
 * Whatever isn't a string counts as a group: `flatten` and `sort` both go down into it.
 */
type Tree = { [name: string]: string | Tree }

/**
 * The folder above this one, so that paths don't depend on where the tests are started.
 */
const root = new URL('..', import.meta.url)
const readSource = (folder: string, language: Language) =>
  readFileSync(new URL(`${folder}/texts/${language}.json`, root), 'utf8')
/**
 * The pairs come in the order of `Language`, on which `readEnglish` and the digest below rely. A
 * language without a file throws here.
 */
const readTexts = (folder: string) =>
  Object.values(Language).map((language): [Language, Tree] => [language, JSON.parse(readSource(folder, language))])

/**
 * `{ a: { b: 'x', c: 'y' } }` becomes `[['a.b', 'x'], ['a.c', 'y']]`: each level hands its path
 * and a dot down to the next.
 */
const flatten = (tree: Tree, path = ''): [key: string, text: string][] =>
  Object.entries(tree).flatMap(([name, value]) =>
    typeof value === 'string' ? [[path + name, value]] : flatten(value, `${path}${name}.`),
  )

/**
 * Groups are sorted at every depth. The plain `sort()` goes by character codes, so capitals come
 * before small letters.
 */
const sort = (tree: Tree): Tree =>
  Object.fromEntries(
    Object.keys(tree)
      .sort()
      .map(name => [name, typeof tree[name] === 'string' ? tree[name] : sort(tree[name])]),
  )

/** What every translation has to take over: placeholders and markup. */
const getFixedParts = (text: string) => (text.match(/%\{\w+\}|\{\d\}|<[^>]+>/g) ?? []).sort()

/** One thing has one name in each language: whoever reads two looks for two things. These are names that it does not have. */
const NOT_CALLED: Record<string, Partial<Record<Language, RegExp>>> = {
  'a call that has begun': { tr: /arama sırasında/i },
  'a call’s owner': { de: /Besitzer/ },
  'a company': {
    de: /Firm(a|en)\b/,
    fr: /entreprise/i,
    es: /empresa/i,
    it: /aziend/i,
    pt: /empresa/i,
    ru: /компани/i,
    tr: /şirket/i,
    ar: /شركة|شركت/,
    ja: /会社/,
  },
  'a computer': { de: /Rechner/, ja: /コンピュータ(?!ー)/ },
  'a contact book': {
    en: /address book/i,
    de: /Adressbuch|Adressbüch/,
    es: /agenda/i,
    pt: /agendas/i,
    tr: /rehber/i,
    ja: /連絡帳|アドレス帳/,
  },
  'a declined call': {
    en: /cancell?ed/i,
    fr: /\bannulé/i,
    es: /cancelad/i,
    it: /^annullat|chiamata annullat/i,
    pt: /cancelad/i,
    ru: /отмен[её]н/i,
    tr: /iptal edil/i,
    ar: /أُلغي/,
  },
  'a device': { fr: /périphérique/i, tr: /aygıt/i, ja: /デバイス/ },
  'a failed job': {
    en: /failed deliver/i,
    de: /gescheiterte\S* Zustellung/i,
    fr: /remises? échouée/i,
    es: /entregas? fallida/i,
    it: /consegn[ae] non riuscit/i,
    pt: /entregas? falhada/i,
    ru: /неудавш\S+ доставк/i,
    tr: /başarısız (olan )?teslim/i,
    ar: /التسليم الفاشل/,
  },
  'a filter': { ar: /مرشح/ },
  'a folder': { ja: /フォルダ(?!ー)/ },
  'a frame rate': { pt: /taxa de quadros/i },
  'a guest': { tr: /misafir/i },
  'a link that leads somewhere': { pt: /ligaç\S+ (de|do) (convite|registo)|(abr|envi|insir|inser)\S* a ligação/i },
  'a loudspeaker': { pt: /alto-falante/i },
  'a message': { tr: /(?<!\p{L})ileti(ler\p{L}*|ye|de|si)?(?!\p{L})/iu },
  'a microphone': { fr: /microphone/i },
  'a password': { de: /Kennw(ort|ört)/, tr: /parola/i },
  'a recipient': { en: /receivers\b/i },
  'a study': { de: /Studien?\b/, fr: /\bétude/i, es: /\bexamen/i, it: /(dello|lo) studio\b/i, pt: /\bexames?\b/i },
  'a user': { de: /\bNutzer/ },
  'a username': { en: /user name/i, ru: /им(я|ени) пользователя/i },
  'a video': { en: /\bfilm/i, de: /\bFilm/, fr: /\bfilm/i, it: /\bfilm/i, tr: /(?<!\p{L})film/iu, ar: /فيلم/ },
  'an account': { ru: /учётн\S+ запис/i },
  others: { ja: /(?<!その)他の/ },
  'the browser': { ja: /ブラウザ(?!ー)/ },
  'the caller board': { de: /Anrufliste/ },
  'the exchange server': { de: /Exchange-Server/ },
  // A name that is filled in has no cases: it stands behind a colon.
  'somebody by name': { ru: /(абонент|гост|пользовател)\p{L}+ %\{(name|guestName)\}/u },
  'the Quorl ID': {
    fr: /identifiants? Quorl|Quorl ID/i,
    es: /Quorl ID/i,
    it: /Quorl ID/i,
    pt: /Quorl ID/i,
    tr: /Quorl ID/i,
    ar: /Quorl ID/,
  },
  'the settings': { fr: /réglages/i },
  'to check': { tr: /denetle/i },
  'to delete a device': {
    en: /\bremov[^.?]* device|device[^.?]* remov/i,
    de: /Gerät[^.?]* entfern/,
    fr: /retir[^.?]* appareil/i,
    es: /quit[^.?]* dispositivo/i,
    it: /(rimuov|toglier)[^.?]* dispositivo/i,
    pt: /remov[^.?]* dispositivo/i,
    tr: /cihaz(ı|lar|ları)? (listeden )?kaldır/i,
    ar: /إزالة [^.؟]*جهاز/,
  },
  'to log in or out': { en: /\bsign(ed|s|ing)?[ -](in|out)\b/i, de: /(ein|aus)(ge)?logg/i, ja: /サイン(イン|アウト)/ },
  'to upload': { ar: /^تحميل/ },
}

/** Signs that nobody prints in that language, and spaces at which a line would break before a colon or within a quotation. */
const WRONG_SIGNS: Partial<Record<Language, RegExp>> = {
  de: /[«»”]/,
  fr: /[“”„]| :|« |[^\u00a0][;?!»]/,
  es: /[“”„]/,
  it: /[“”„]/,
  pt: /[“”„]/,
  ru: /[“”„]/,
  tr: /[«»„]/,
  ar: /[“”„?;,]/,
  ja: /[“”„«»]|[}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}][,:;?!]/u,
}

/**
 * Takes the first member of `Language` for English: if another one came first, all languages would
 * be measured by that. The map keeps the order of the file, which the comparisons below need.
 */
const readEnglish = (folder: string) => new Map(flatten(readTexts(folder)[0][1]))

/**
 * Read while the tests are collected, since `describe.each` needs the list by then. Each folder is
 * compared with its own English texts.
 */
const texts = ['src', 'study-query'].flatMap(folder =>
  readTexts(folder).map(([language, tree]) => ({ folder, language, tree, english: readEnglish(folder) })),
)

describe.each(texts)('$folder: $language', ({ folder, language, tree, english }) => {
  const entries = flatten(tree)

  // Also finds a key that is written twice, or as a text and as a group: only one of them is left after reading.
  test('has each key once and in order, so that changes are easy to compare', () => {
    // Compares the raw file with what would be written from its sorted tree, so an indent of two
    // spaces and one line break at the end are also required.
    expect(readSource(folder, language)).toBe(`${JSON.stringify(sort(tree), null, 2)}\n`)
  })

  test('has the keys of the English texts', () => {
    // The order counts here too, not just which keys there are.
    expect(entries.map(([key]) => key)).toEqual([...english.keys()])
  })

  test('has no empty text', () => {
    // A space or line break at either end fails as well.
    expect(entries.filter(([, text]) => !text.trim() || text !== text.trim())).toEqual([])
  })

  test('calls each thing by one name', () => {
    // A language that has no pattern for a thing gives undefined and passes. The patterns have no
    // `g` flag: with it, `test` would remember where it stopped and skip matches in the next text.
    const wrong = Object.entries(NOT_CALLED).flatMap(([thing, names]) =>
      entries.filter(([, text]) => names[language]?.test(text)).map(([key, text]) => ({ thing, key, text })),
    )
    // Comparing with an empty list makes a failure print each wrong text with its key.
    expect(wrong).toEqual([])
  })

  test('has the signs that are printed in that language', () => {
    // Signs within a tag are not printed, so they don't count.
    const withoutMarkup = entries.map(([key, text]) => [key, text.replace(/<[^>]+>/g, '')])
    // In French, "Quoi ?" with a plain space is found, because the sign before the question mark
    // isn't a no-break space; with a no-break space it passes.
    expect(withoutMarkup.filter(([, text]) => WRONG_SIGNS[language]?.test(text))).toEqual([])
  })

  test('has the placeholders and the markup of the English texts', () => {
    // The parts are sorted, so a translation may put them in another order, but each has to occur
    // as often as in English.
    const fixedParts = entries.map(([key, text]) => [key, getFixedParts(text)])
    expect(fixedParts).toEqual([...english].map(([key, text]) => [key, getFixedParts(text)]))
  })
})

test('every key that the program uses has a text', () => {
  const english = readEnglish('src')
  const families = Object.keys(readTexts('src')[0][1]).join('|')
  // Finds quoted strings that begin with a top-level group of the texts. The second group matches
  // where a template goes on with a value: `a.b.${c}` gives the key "a.b." and counts as known if
  // some text's key begins so. What follows `KeyUnder<` is left out.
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
  // If the search found next to nothing, the check after it would pass without having looked at
  // anything.
  expect(uses.length).toBeGreaterThan(50)
  expect(uses.filter(({ isKnown }) => !isKnown)).toEqual([])
  // These labels are checked from their table, whatever the search above finds.
  expect(Object.values(VIEWER_BINDS).filter(({ label }) => !english.has(label))).toEqual([])
})

/** Apps in the field take newer texts over only with a higher version: raise it, and write down what is expected here. */
test('texts that have changed have a new version', () => {
  // Made from the parsed texts of `src` alone: spacing in the files doesn't change it, but the
  // order of keys and languages does.
  const digest = createHash('sha256')
    .update(JSON.stringify(readTexts('src')))
    .digest('hex')
    .slice(0, 12)
  const edition = readFileSync(new URL('src/texts/edition.txt', root), 'utf8').trim()
  const [version, known] = edition.split(' ')
  // With "7 abc" in the file and a digest that is now "def", this expects "8 def", so the failure
  // shows the line to write down. Once that is there, the digests agree, nothing is added and it
  // passes.
  expect(edition).toBe(`${Number(version) + (known === digest ? 0 : 1)} ${digest}`)
  // The constant in the code has to be raised together with the file.
  expect(TEXTS_VERSION).toBe(Number(version))
})
