import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'
import { isGuestId } from 'src/core/accounts/user-id'
import { DatabaseService } from 'src/storage/database-service'
import { AppFiles, createFilesApi } from 'src/storage/files-api'
import { FilesApiCommon } from 'src/storage/files-api-common'
import { forgetWebData } from '../web-apps/web-data'
import type { RootStore } from '../root-store'
import { HaystackService } from '../settings/haystack-service'

/** What the back end answers where an account is gone for good. */
export const DELETED_ACCOUNT_CODE = 410

/** Those of the accounts that are gone for good. None while nobody can say so. */
export async function findDeletedAccounts(userIds: string[], restData: RestData): Promise<string[]> {
  if (!userIds.length) return []
  const { success, data } = await RestApi.checkDeletedUsers(userIds, restData)
  return success ? userIds.filter(id => data.includes(id)) : []
}

/** All that somebody without a session has stored on this device; the saved login last, by which it is found again. */
export async function forgetAccount(userId: string, { publicDb }: Pick<RootStore, 'publicDb'>): Promise<void> {
  await DatabaseService.deletePrivateDb(userId)
  const files = createFilesApi(userId)
  if (files instanceof FilesApiCommon) files.destroy()
  const failure = await files.deleteUserDir()
  if (failure) throw new Error(failure)
  await forgetWebData(userId)
  await HaystackService.delete(publicDb, userId)
}

/** Guests whose session has ended with the app. */
export async function findLeftGuests(): Promise<string[]> {
  return (await AppFiles.getDirContent()).map(({ name }) => name).filter(isGuestId)
}

/** Nobody gets a guest's id again. The folder goes last, by which the rest is found again. */
export async function forgetGuest(userId: string): Promise<void> {
  await DatabaseService.deletePrivateDb(userId)
  await forgetWebData(userId)
  AppFiles.cleanOldGuests(userId)
}
