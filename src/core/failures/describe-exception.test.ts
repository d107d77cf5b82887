import { expect, it, vi } from 'vitest'
import { describeException, describeSaveFailure } from './describe-exception'

it.each([
  [new Error('flash.errors.no_connection'), 'flash.errors.no_connection'],
  [new TypeError("Cannot read properties of null (reading 'map')"), 'flash.errors.something_went_wrong'],
  [new Error('ENOSPC: no space left on device, write'), 'flash.errors.disk_full'],
  [new Error('database or disk is full'), 'flash.errors.disk_full'],
  ["ENOSPC: System limit for number of file watchers reached, watch '/inbox'", 'flash.errors.too_many_files_open'],
  ["EMFILE: too many open files, open '/home/anna/x'", 'flash.errors.too_many_files_open'],
  [new DOMException('The quota has been exceeded.', 'QuotaExceededError'), 'flash.errors.disk_full'],
  ["EACCES: permission denied, open '/home/anna/x'", 'flash.errors.no_access'],
  ["ENOENT: no such file or directory, scandir '/home/anna'", 'flash.errors.path_gone'],
  ['thrown text', 'flash.errors.something_went_wrong'],
])('%s is told as "%s"', (error, message) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(describeException(error)).toEqual({ message })
  expect(log).toHaveBeenCalledWith(error)
})

it.each([
  ['ENOSPC: no space left on device, copyfile', { message: 'flash.errors.disk_full' }],
  ['No such file', { message: 'flash.errors.file_not_saved', options: { name: 'scan.png' } }],
  ['EIO: i/o error, read', { message: 'flash.errors.file_not_saved', options: { name: 'scan.png' } }],
])('a file that is not saved for the reason "%s" is told in plain words', (reason, entry) => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(describeSaveFailure('scan.png', reason)).toEqual(entry)
})
