import { utilities } from '@cornerstonejs/core'

type Value = number | readonly number[] | null | undefined
/** What the toolkit has worked out about one drawn measurement, in the units that it believes in. */
type Statistics = Partial<
  Record<'length' | 'area' | 'perimeter' | 'mean' | 'max' | 'min' | 'stdDev', Value> &
    Record<'unit' | 'areaUnit' | 'modalityUnit', string | null> & { isEmptyArea: boolean }
>
type Data = { cachedStats?: Record<string, Statistics> }

const isNumber = (value: Value): value is number | readonly number[] =>
  Number.isFinite(typeof value === 'object' ? value?.[0] : value)

const write = (value: Value) => utilities.roundNumber(value as number | number[])

/** The toolkit tells behind the unit where a spacing comes from. */
const UNCALIBRATED = /\s(Proj|Unknown|UNKNOWN|ERROR)/

/** What was measured on the detector is longer than it is in the patient: that must not look like a true length. */
const writeUnit = (unit: string | null | undefined) => {
  const [name = ''] = (unit ?? '').split(' ')
  return UNCALIBRATED.test(unit ?? '') ? `${name} (not calibrated)` : name
}

const line = (label: string, value: Value, unit: string) => (isNumber(value) ? [`${label}${write(value)} ${unit}`] : [])

const listPixels = ({ mean, max, min, stdDev, modalityUnit }: Statistics) =>
  Object.entries({ Mean: mean, Max: max, Min: min, 'Std Dev': stdDev }).flatMap(([label, value]) =>
    line(`${label}: `, value, modalityUnit ?? ''),
  )

const listArea = ({ area, areaUnit, isEmptyArea }: Statistics) =>
  isNumber(area) && isEmptyArea ? ['Area: Oblique not supported'] : line('Area: ', area, writeUnit(areaUnit))

const read = (list: (found: Statistics) => string[]) => (data: Data, target: string) => {
  const found = data.cachedStats?.[target]
  return found ? list(found) : []
}

/** What stands beside each kind of measurement. */
export const writeLength = read(found => line('', found.length, writeUnit(found.unit ?? 'mm')))
export const writeRegion = read(found => [...listArea(found), ...listPixels(found)])
export const writeOutline = read(found => [
  ...writeRegion({ cachedStats: { found } }, 'found'),
  ...line('Perimeter: ', found.perimeter, writeUnit(found.unit)),
  ...line('', found.length, writeUnit(found.unit)),
])
