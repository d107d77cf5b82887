/*
 * Draws a snapshot of database tables as an HTML table, with a picker for which one to show. The
 * two exports at the end feed it the public and the private snapshot held by the debug store. Each
 * value goes through a cell that hides masked data, shortens data URLs and opens JSON objects as a
 * tree.
 */
import { useState } from 'react'
import { MASK } from 'src/core/base/debug'
import type { Tables } from 'src/stores/debug/clean-tables'
import { useRoot } from '../contexts'
import { Select } from '../UI/Select/Select'
import { JsonTree } from './JsonTree'
import styles from './StateViewer.module.css'

/** More would hold up the page; the newest rows are the last. */
const MAX_ROWS = 500

/**
 * Gives undefined for broken JSON. Valid JSON can't produce undefined, so the caller can tell a
 * failure from any parsed value.
 */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
function Cell({ value }: { value: unknown }) {
  // The mask is compared first, before any check by type, so that it is never printed as an
  // ordinary value.
  if (value === MASK) return '••••••'
  if (typeof value !== 'string') return value === null || value === undefined ? null : JSON.stringify(value)
  if (value.startsWith('data:')) return 'base64'
  // Text that begins with {" is tried as JSON; "12", "[1]" and "{}" stay plain text, and so does
  // an object that fails to parse.
  const parsed = value.startsWith('{"') ? parse(value) : undefined
  return parsed === undefined ? value : <JsonTree name="json" value={parsed} />
}

/** The tables of a snapshot, one at a time. */
// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
export function DatabaseRenderer({ data }: { data: Tables | null }) {
  const names = Object.keys(data ?? {})
  const [name, setName] = useState(names[0] ?? '')
  if (!data) return null
  const rows = data[name] ?? []
  // The header takes its columns from the first row, while each row lists its own entries, so the
  // rows must share their keys and key order. Of 1200 rows, 701 to 1200 are drawn and the note
  // below gives the total.
  return (
    <div className={styles.pad}>
      <Select
        name="table"
        label="Table"
        className={styles.picker}
        options={names.map(table => ({ label: table, value: table }))}
        value={name}
        onChange={setName}
      />
      {rows.length ? (
        <table className={styles.table}>
          <thead>
            <tr>
              {Object.keys(rows[0]).map(column => (
                <th key={column} scope="col">
                  {column}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(-MAX_ROWS).map((row, index) => (
              <tr key={index}>
                {Object.entries(row).map(([column, value]) => (
                  <td key={column}>
                    <Cell value={value} />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      ) : (
        <p>No rows</p>
      )}
      {rows.length > MAX_ROWS && <p>{`The last ${MAX_ROWS} of ${rows.length} rows`}</p>}
    </div>
  )
}

// oxlint-disable-next-line mobx/missing-observer -- a snapshot is no state
export const PublicDatabase = () => <DatabaseRenderer data={useRoot().debugStore!.publicDatabaseState} />
// oxlint-disable-next-line mobx/missing-observer -- a snapshot is no state
export const PrivateDatabase = () => <DatabaseRenderer data={useRoot().debugStore!.privateDatabaseState} />
