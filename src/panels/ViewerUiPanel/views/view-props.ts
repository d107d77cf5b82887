/*
 * Fixes the props a view gets; the store's type stays open.
 */
import type { TileName } from 'src/core/viewer/viewer-sources'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'

export type ViewProps<Store> = { source: ShownSource; store: Store; tile: TileName }
