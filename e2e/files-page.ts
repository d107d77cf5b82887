/*
 * Puts the app's file storage on a page under the global name storage, for tests to call from
 * outside. Errors that the app announces gather in reported, which the tests read and empty.
 */
import { desktopApi } from 'src/core/desktop/desktop-api'
import { Environment } from 'src/core/environment/environment'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { readImages } from 'src/imaging/files/read-images'
import { DuplicateInstanceProbe } from 'src/storage/duplicate-instance-probe'
import { AppFiles, createFilesApi } from 'src/storage/files-api'
import { ZipService } from 'src/storage/zip-service'

const reported: object[] = []
LocalEvents.subscribe({ type: LocalEventType.Error, callback: ({ payload }) => reported.push(payload.error) })

const storage = {
  isWeb: Environment.isWeb,
  AppFiles,
  createFilesApi,
  desktopApi,
  reported,
  ZipService,
  DuplicateInstanceProbe,
  readImages,
}
export type Storage = typeof storage

// Comes last: once the name exists, everything behind it is ready.
Object.assign(globalThis, { storage })
