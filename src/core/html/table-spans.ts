/** Browsers count no further. */
const MAX_SPANS = { colspan: 1000, rowspan: 65_534, span: 1000 }

/** How many columns or rows a part of a table takes, by one of its attributes. */
export const readSpan = (part: Element, name: keyof typeof MAX_SPANS) =>
  Math.min(Math.max(Number.parseInt(part.getAttribute(name) ?? '', 10) || 1, 1), MAX_SPANS[name])

/** A cell ends before a column that one from above still takes: browsers would draw one over the other. */
export function partCells(root: Element) {
  const groups = new Set(Array.from(root.querySelectorAll('[rowspan]'), cell => cell.closest('tr')?.parentElement))
  for (const group of groups) {
    const rows = Array.from(group?.children ?? [])
    /** The next row in which each column is free. */
    const free: number[] = []
    for (const [i, row] of rows.entries()) {
      let column = 0
      for (const cell of row.children) {
        while (free[column] > i) column++
        const end = column + readSpan(cell, 'colspan')
        const start = column
        // None reaches beyond its group; 0 stands for all rows that are left.
        const height = cell.getAttribute('rowspan')?.trim() === '0' ? rows.length : readSpan(cell, 'rowspan')
        const next = Math.min(i + height, rows.length)
        do free[column++] = next
        while (column < end && !(free[column] > i))
        if (column < end) cell.setAttribute('colspan', String(column - start))
        if (cell.hasAttribute('rowspan')) cell.setAttribute('rowspan', String(next - i))
      }
    }
  }
}
