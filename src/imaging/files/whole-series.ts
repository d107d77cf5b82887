const getFolder = (path: string) => path.slice(0, path.lastIndexOf('/') + 1)

/** Where an image lay, and to which series it belongs. */
export type SeriesPlace = { path: string; series: string }
/** `series` is missing where the file ends before it tells, and empty for what belongs to none. */
type Damaged = { path: string; series?: string }

/**
 * The series that lack an image, which nobody may take for whole ones. A file that doesn't tell where it belongs may be a
 * part of each series in its folder.
 */
export function findIncompleteSeries(images: readonly SeriesPlace[], damaged: readonly Damaged[]): Set<string> {
  const unplaced = new Set(damaged.filter(({ series }) => series === undefined).map(({ path }) => getFolder(path)))
  const neighbours = images.filter(({ path }) => unplaced.has(getFolder(path)))
  return new Set([...damaged, ...neighbours].flatMap(({ series }) => series || []))
}
