/** 1 where a line begins at the left, -1 where it begins at the right. */
export const getReadingDirection = (): 1 | -1 => (document.documentElement.dir === 'rtl' ? -1 : 1)

/** Marks that nobody sees count as letters; neither digits do nor the signs in and behind them. */
const STARTS_RIGHT_TO_LEFT =
  /^[^\p{L}\u200e]*(?![\p{N}\u066a-\u066c])[\p{Script=Arabic}\p{Script=Hebrew}\u061b\u061c\u061f\u0640\u200f]/u
export type TextDirection = 'ltr' | 'rtl'
/** Of a text by itself, whatever stands around it. */
export const getTextDirection = (text: string): TextDirection => (STARTS_RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr')
