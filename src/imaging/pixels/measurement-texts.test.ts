/*
 * Checks the lines of text beside something drawn, made from statistics as Cornerstone caches
 * them. In each case the writer is called twice: for the image that has statistics, and for
 * another without any, which must give no lines.
 */
import { expect, test } from 'vitest'
import { i18n } from 'src/core/language/i18n'
import { writeAngle, writeLength, writeOutline, writeRegion } from './measurement-texts'

i18n.setTexts('en', { content: { labels: { not_calibrated: 'not calibrated' } } })

/**
 * A deviation of null must leave out its line, not write an empty one.
 */
const pixels = { mean: 104.2, max: [1, 2], min: -838, stdDev: null, modalityUnit: 'HU' }

// Only the second word of a unit is judged: `Proj` adds the warning, while `US` and `ERMF` are
// just dropped. Of four colour values the last is cut off, and without a unit the space before it
// stays at the end of the line.
test.each([
  [writeLength, { length: 50, unit: 'mm' }, ['50.0 mm']],
  [writeLength, { length: 1234.5 }, ['1235 mm']],
  [writeLength, { length: 0.5, unit: 'cm US Region' }, ['0.500 cm']],
  [writeLength, { length: 40.25, unit: 'mm ERMF' }, ['40.3 mm']],
  [writeLength, { length: 40.25, unit: 'mm Proj' }, ['40.3 mm (not calibrated)']],
  [writeLength, { length: 12, unit: 'px' }, ['12.0 px']],
  [writeLength, { length: Number.NaN, unit: 'mm' }, []],
  [writeAngle, { angle: 45.04 }, ['45.0 °']],
  [
    writeRegion,
    { area: 318, areaUnit: 'mm²', ...pixels },
    ['Area: 318 mm²', 'Mean: 104 HU', 'Max: 1.00, 2.00 HU', 'Min: -838 HU'],
  ],
  [writeRegion, { mean: [1, 2, 3, 255] }, ['Mean: 1.00, 2.00, 3.00 ']],
  [writeRegion, { area: 0, isEmptyArea: true }, ['Area: Oblique not supported']],
  [writeOutline, { area: 9, areaUnit: 'mm²', perimeter: 12, unit: 'mm' }, ['Area: 9.00 mm²', 'Perimeter: 12.0 mm']],
])('%o of %j', (write, found, lines) => {
  expect(write({ cachedStats: { image: found } }, 'image')).toEqual(lines)
  expect(write({ cachedStats: { image: found } }, 'another')).toEqual([])
})
