import { useMemo, useState } from 'react'
import type { ShortContact } from 'src/storage/records'

/** A contact, or the initial that those behind it share. */
export type Row = ShortContact | string

/** Contacts in their order. With `getName`, the initial stands before the first of those who share it. */
export function buildRows(
  contacts: readonly ShortContact[],
  getName?: (contact: ShortContact) => string,
): readonly Row[] {
  if (!getName) return contacts
  let previous = ''
  return contacts.flatMap((contact): Row[] => {
    const [initial = '*'] = getName(contact).toUpperCase()
    if (initial === previous) return [contact]
    previous = initial
    return [initial, contact]
  })
}

export const getRowKey = (row: Row, index: number) => (typeof row === 'string' ? `${row}${index}` : row.id)

/** In a loop: a function that is called for each of 20,000 rows takes four times as long. */
function isSameOrder(rows: readonly Row[], order: readonly Row[]): boolean {
  if (rows.length !== order.length) return false
  for (let i = 0; i < rows.length; i++)
    if (rows[i] !== order[i] && getRowKey(rows[i], i) !== getRowKey(order[i], i)) return false
  return true
}

/** Stays the same list while only what the rows show changes: among thousands, no place needs to be computed again. */
export function useOrder(rows: readonly Row[]): readonly Row[] {
  const [order, setOrder] = useState(rows)
  if (useMemo(() => isSameOrder(rows, order), [rows, order])) return order
  setOrder(rows)
  return rows
}
