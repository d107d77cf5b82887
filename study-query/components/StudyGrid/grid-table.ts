/*
 * Sets up the table library for the study grid: which features it uses, and how each column reads,
 * sorts and filters a study. Sorting goes through compareStudies and filtering through
 * passesFilter, so the library only decides when to call them.
 */
import {
  columnFilteringFeature,
  columnOrderingFeature,
  columnSizingFeature,
  createFilteredRowModel,
  createSortedRowModel,
  type ColumnDef,
  type ReactTable,
  rowSortingFeature,
  tableFeatures,
} from '@tanstack/react-table'
import { i18n } from 'src/core/language/i18n'
import type { QidoEntity } from '../../search/qido-entity'
import { GRID_COLUMNS, QidoGridField } from './grid-columns'
import { type ColumnFilter, isFilterEmpty, passesFilter } from './text-filter'

export const GRID_FEATURES = tableFeatures({
  columnFilteringFeature,
  columnOrderingFeature,
  columnSizingFeature,
  rowSortingFeature,
  filteredRowModel: createFilteredRowModel(),
  sortedRowModel: createSortedRowModel(),
})
export type GridTable = ReactTable<typeof GRID_FEATURES, QidoEntity>

/**
 * Numbers inside texts compare by value: "CT 2" comes before "CT 10".
 */
const compareTexts = (a: string, b: string) => a.localeCompare(b, i18n.language, { numeric: true })

/** What has no date stands first, like an empty text. */
export function compareStudies(field: QidoGridField, a: QidoEntity, b: QidoEntity): number {
  const { sortField } = GRID_COLUMNS[field]
  // Two missing dates give -Infinity minus -Infinity, which is NaN; the final || 0 makes them
  // equal, as a sort needs.
  if (sortField) return (a[sortField] ?? -Infinity) - (b[sortField] ?? -Infinity) || 0
  return compareTexts(a[field], b[field])
}

export const COLUMN_DEFINITIONS: ColumnDef<typeof GRID_FEATURES, QidoEntity>[] = Object.values(QidoGridField).map(
  field => ({
    id: field,
    accessorFn: study => study[field],
    // Takes the whole study instead of the cell's value, because dates sort by a timestamp held in
    // another field.
    sortFn: ({ original: a }, { original: b }) => compareStudies(field, a, b),
    filterFn: Object.assign(
      ({ original }: { original: QidoEntity }, _: string, filter: ColumnFilter) =>
        passesFilter(original[field], filter),
      { autoRemove: (filter?: ColumnFilter) => !filter || isFilterEmpty(filter) },
    ),
    sortDescFirst: false,
  }),
)
