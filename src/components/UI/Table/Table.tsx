import type { ReactNode } from 'react'
import { useTranslation } from '../use-translation'
import styles from './Table.module.css'

type Props = {
  /** `label` may be a translation key, `width` any width of a style. */
  columns: readonly { label: string; width: string | number }[]
  rows: readonly (readonly ReactNode[])[]
}

export function Table({ columns, rows }: Props) {
  const t = useTranslation()
  return (
    <table className={styles.table}>
      <thead>
        <tr>
          {columns.map(({ label, width }) => (
            <th key={label} scope="col" style={{ width, maxWidth: width }}>
              {t.text(label)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {/* Rows and cells have no identity beyond their place. */}
        {rows.map((cells, row) => (
          <tr key={row}>
            {cells.map((cell, column) => (
              <td key={column}>{cell}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
