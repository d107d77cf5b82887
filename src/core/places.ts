/**
 * Finds the names of countries and regions by code in tables that hold no entries here; a missing
 * country gives undefined, a missing region an empty string.
 */
export type Place = { name: string; native_name: string; code: string }
export const COUNTRIES: readonly Place[] = []
export const COUNTRIES_BY_CODE: Readonly<Record<string, Place | undefined>> = {}
export const REGIONS: Readonly<Record<string, readonly Place[] | undefined>> = {}
export function getCountryName(code: string): string | undefined {
  return COUNTRIES_BY_CODE[code]?.name
}
export function getRegionName(country: string, region: string): string {
  return REGIONS[country]?.find(({ code }) => code === region)?.name ?? ''
}
