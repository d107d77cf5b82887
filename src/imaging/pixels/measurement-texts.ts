import { roundNumber } from '@cornerstonejs/core/utilities'
import { i18n } from 'src/core/language/i18n'

type Value = number | readonly number[] | null | undefined
/** What Cornerstone has worked out about something drawn, in the units that it believes in. */
type Statistics = Partial<
  Record<'length' | 'area' | 'perimeter' | 'angle' | 'mean' | 'max' | 'min' | 'stdDev', Value> &
    Record<'unit' | 'areaUnit' | 'modalityUnit', string | null> & { isEmptyArea: boolean }
>
type Data = { cachedStats?: Record<string, Statistics> }

const isNumber = (value: Value): value is number | readonly number[] =>
  Number.isFinite(typeof value === 'object' ? value?.[0] : value)

/** Cornerstone tells behind a unit where the size of the pixels comes from. */
const UNCALIBRATED = ['Proj', 'Unknown', 'Error']

/** What was measured on the detector is longer than it is in the patient: that must not look like a true length. */
function writeUnit(unit: string | null | undefined) {
  const [name, source] = (unit ?? '').split(' ')
  return UNCALIBRATED.includes(source) ? `${name} (${i18n.find('content.labels.not_calibrated')})` : name
}

/** Where the browser draws by itself, colours have a fourth value that says nothing. */
const COLOURS = 3

const line = (label: string, value: Value, unit: string) =>
  isNumber(value)
    ? [`${label}${roundNumber((typeof value === 'object' ? value.slice(0, COLOURS) : value) as number)} ${unit}`]
    : []

const listPixels = ({ mean, max, min, stdDev, modalityUnit }: Statistics) =>
  Object.entries({ Mean: mean, Max: max, Min: min, 'Std Dev': stdDev }).flatMap(([label, value]) =>
    line(`${label}: `, value, modalityUnit ?? ''),
  )

const listArea = ({ area, areaUnit, isEmptyArea }: Statistics) =>
  isNumber(area) && isEmptyArea ? ['Area: Oblique not supported'] : line('Area: ', area, writeUnit(areaUnit))

const listRegion = (found: Statistics) => [...listArea(found), ...listPixels(found)]

const listOutline = (found: Statistics) => [
  ...listRegion(found),
  ...line('Perimeter: ', found.perimeter, writeUnit(found.unit)),
  ...line('', found.length, writeUnit(found.unit)),
]

declare const saysWhetherTrue: unique symbol
/** Made here alone, so that no tool can show a length without saying whether it is one in the patient. */
export type MeasurementTexts = ((data: Data, target: string) => string[]) & { [saysWhetherTrue]: true }

/** For Cornerstone, which keeps the statistics of each image for itself. */
const write = (list: (found: Statistics) => string[]) =>
  ((data: Data, target: string) => {
    const found = data.cachedStats?.[target]
    return found ? list(found) : []
  }) as MeasurementTexts

/** What stands beside each kind of measurement. */
export const writeLength = write(({ length, unit }) => line('', length, writeUnit(unit ?? 'mm')))
export const writeAngle = write(({ angle }) => line('', angle, '°'))
export const writeRegion = write(listRegion)
export const writeOutline = write(listOutline)
