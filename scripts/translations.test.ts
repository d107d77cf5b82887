import { readdirSync, readFileSync } from 'node:fs'
import { Language } from 'src/core/languages'
import { VIEWER_BINDS } from 'src/core/viewer-tables'
import { describe, expect, test } from 'vitest'

type Tree = { [name: string]: string | Tree }

const root = new URL('..', import.meta.url)
const source = readFileSync(new URL('public/localSettings/vtranslate.json', root), 'utf8')
const file: { version: number; data: Record<string, Tree> } = JSON.parse(source)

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
const getFixedParts = (text: string) => (text.match(/%\{\w+\}|<[^>]+>/g) ?? []).sort()

const english = new Map(flatten(file.data.en))

test('there are texts for all languages of the interface', () => {
  expect(Object.keys(file.data)).toEqual(Object.values(Language))
})

// Also finds a key that is written twice, or as a text and as a group: only one of them is left after reading.
test('keys stand once and in order, so that changes are easy to compare', () => {
  const data = Object.fromEntries(Object.entries(file.data).map(([language, tree]) => [language, sort(tree)]))
  expect(source).toBe(`${JSON.stringify({ version: file.version, data }, null, 2)}\n`)
})

describe.each(Object.entries(file.data))('%s', (_, tree) => {
  const texts = flatten(tree)

  test('has the keys of the English texts', () => {
    expect(texts.map(([key]) => key)).toEqual([...english.keys()])
  })

  test('has no empty text', () => {
    expect(texts.filter(([, text]) => !text.trim() || text !== text.trim())).toEqual([])
  })

  test('has the placeholders and the markup of the English texts', () => {
    const fixedParts = texts.map(([key, text]) => [key, getFixedParts(text)])
    expect(fixedParts).toEqual([...english].map(([key, text]) => [key, getFixedParts(text)]))
  })
})

test('every key that the program uses has a text', () => {
  const families = Object.keys(file.data.en).join('|')
  const literal = new RegExp(`['"\`]((?:${families})\\.[\\w.]+)(\\$\\{)?`, 'g')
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
