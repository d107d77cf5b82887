import { expect, it, vi } from 'vitest'
import { describeException } from './describe-exception'

it.each([
  [new Error('flash.errors.no_connection'), 'flash.errors.no_connection'],
  [new TypeError("Cannot read properties of null (reading 'map')"), 'flash.errors.something_went_wrong'],
  ['thrown text', 'flash.errors.something_went_wrong'],
])('%s is told as "%s"', (error, message) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(describeException(error)).toEqual({ message })
  expect(log).toHaveBeenCalledWith(error)
})
