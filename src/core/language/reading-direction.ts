/** 1 where a line begins at the left, -1 where it begins at the right. */
export const getReadingDirection = (): 1 | -1 => (document.documentElement.dir === 'rtl' ? -1 : 1)

const STARTS_RIGHT_TO_LEFT = /^[^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}]/u
/** Of a text by itself, whatever stands around it. */
export const getTextDirection = (text: string): CanvasDirection => (STARTS_RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr')
