/*
 * Pins exact shades in light and dark mode, then changes the colour to show that only the main
 * palette follows it.
 */
import { expect, it } from 'vitest'
import { buildAllPalettes, toCssVariables } from './palettes'

it('mirrors the plain shades in dark mode and leaves the fixed ones alone', () => {
  const green = { hue: 140, saturation: 25 }
  const light = buildAllPalettes(false, green)
  const dark = buildAllPalettes(true, green)
  expect(light).toMatchObject({ main1: '140,25%,6%', main16: '140,25%,93%', main18: '140,25%,99%', text15: '0,0%,90%' })
  // Dark mode swaps shade n for 19 - n: danger8 takes shade 11, and 11 * 6 gives 66%.
  expect(dark).toMatchObject({ main1: '140,25%,99%', 'static-main1': '140,25%,6%', danger8: '360,70%,66%' })
  expect(toCssVariables(light)).toMatch(/^--static-main1:140,25%,6%;--main1:140,25%,6%;--static-main2:/)
  const own = buildAllPalettes(false, { hue: 200, saturation: 50 })
  expect(own.main6).toBe('200,50%,36%')
  expect(own.success6).toBe(light.success6)
})
