/** All that XML may hold; browsers have more in their pages. */
const FORBIDDEN = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

/** For a drawing: one sign that nobody sees, as PDF viewers copy it for a hyphen, would keep all of it from being drawn. */
export const toXml = (node: Node): string => new XMLSerializer().serializeToString(node).replace(FORBIDDEN, '')
