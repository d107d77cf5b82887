import { toPoints } from 'src/stores/editor/font-sizes'

/** Stacks as they are stored in messages; the first one is called by the word for it. */
export const FONTS: readonly (readonly [name: string | null, stack: string])[] = [
  [null, 'sans-serif'],
  ['Andale Mono', 'andale mono, monospace'],
  ['Arial', 'arial, helvetica, sans-serif'],
  ['Arial Black', 'arial black, sans-serif'],
  ['Book Antiqua', 'book antiqua, palatino, serif'],
  ['Comic Sans MS', 'comic sans ms, sans-serif'],
  ['Courier New', 'courier new, courier, monospace'],
  ['Georgia', 'georgia, palatino, serif'],
  ['Helvetica', 'helvetica, arial, sans-serif'],
  ['Impact', 'impact, sans-serif'],
  ['Symbol', 'symbol'],
  ['Tahoma', 'tahoma, arial, helvetica, sans-serif'],
  ['Terminal', 'terminal, monaco, monospace'],
  ['Times New Roman', 'times new roman, times, serif'],
  ['Trebuchet MS', 'trebuchet ms, geneva, sans-serif'],
  ['Verdana', 'verdana, geneva, sans-serif'],
  ['Webdings', 'webdings'],
  ['Wingdings', 'wingdings'],
]

/** In points. */
export const FONT_SIZES = [8, 9, 10, 11, 12, 14, 18, 24, 30, 36, 48, 60, 72, 96]

/** The number on the button of sizes. */
export const readFontSize = (value: string): string => /^(\d+(?:\.\d+)?)pt$/.exec(toPoints(value))?.[1] ?? '12'
