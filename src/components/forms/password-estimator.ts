import { zxcvbn, zxcvbnOptions } from '@zxcvbn-ts/core'
import * as common from '@zxcvbn-ts/language-common'
import * as de from '@zxcvbn-ts/language-de'
import * as en from '@zxcvbn-ts/language-en'
import * as es from '@zxcvbn-ts/language-es-es'
import * as fr from '@zxcvbn-ts/language-fr'
import * as it from '@zxcvbn-ts/language-it'
import * as ja from '@zxcvbn-ts/language-ja'
import * as pt from '@zxcvbn-ts/language-pt-br'

// The packages use the same names for their lists: without the language in the name only the last one would count.
const languages = Object.entries({ de, en, es, fr, it, ja, pt }).flatMap(([language, { dictionary }]) =>
  Object.entries(dictionary).map(([name, words]) => [`${name}-${language}`, words]),
)

zxcvbnOptions.setOptions({
  graphs: common.adjacencyGraphs,
  dictionary: { ...common.dictionary, ...Object.fromEntries(languages) },
  useLevenshteinDistance: true,
})

export const estimateStrength = (password: string): number => zxcvbn(password).score
