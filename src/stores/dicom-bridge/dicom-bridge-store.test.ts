/*
 * Runs requestStorageLocation() against a faked folder dialog and checks two results: the storage
 * path that the settings hold afterwards, and the error messages that were emitted. Each row
 * supplies the dialog's answer. The path starts as '/old', so a row that expects '/old' shows that
 * the setter was not reached.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession, runOn } from '../settings/test-settings'
import { DicomBridgeStore } from './dicom-bridge-store'

type Answer = Awaited<ReturnType<DesktopApi['requestSelectFolderDialog']>>

const chooseFolder = vi.fn<() => Promise<Answer>>()
const told: string[] = []
// Subscribed once for all rows, so the list is emptied in place before each test; otherwise one
// row's message would show up in the next.
LocalEvents.subscribe({ type: LocalEventType.Error, callback: ({ payload }) => told.push(payload.error.message) })

beforeEach(() => {
  runOn('shell')
  told.length = 0
  vi.spyOn(console, 'error').mockReturnValue()
})

it.each<[string, () => Promise<Answer>, string | null, string[]]>([
  ['is kept', async () => ({ path: '/new', hasPermission: true }), '/new', []],
  ['stays when the dialog is closed', async () => undefined, '/old', []],
  [
    'stays when Quorl may not write in the new one',
    async () => ({ path: '/new', hasPermission: false }),
    '/old',
    ['flash.errors.dicom_bridge_location_permission'],
  ],
  ['stays when the shell fails', () => Promise.reject(new Error('EIO')), '/old', ['flash.errors.something_went_wrong']],
])('the folder %s', async (_, answer, path, errors) => {
  const { root } = createTestRoot()
  const session = createTestSession(root)
  session.userSettingsStore.setDicomBridgeStoragePath('/old')
  chooseFolder.mockImplementation(answer)
  // The store reads desktopApi from the root only when the method runs, so it can be put there
  // after the root was made.
  Object.assign(root, { desktopApi: { requestSelectFolderDialog: chooseFolder } })
  await new DicomBridgeStore(root, session as unknown as SessionStore).requestStorageLocation()
  expect(session.userSettingsStore.oDicomBridgeStoragePath).toBe(path)
  expect(told).toEqual(errors)
})
