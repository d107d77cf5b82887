/** Browsers count no further. */
const MAX_SPANS = { colspan: 1000, rowspan: 65_534, span: 1000 }

/** How many columns or rows a part of a table takes, by one of its attributes. */
export const readSpan = (part: Element, name: keyof typeof MAX_SPANS) =>
  Math.min(Math.max(Number.parseInt(part.getAttribute(name) ?? '', 10) || 1, 1), MAX_SPANS[name])
