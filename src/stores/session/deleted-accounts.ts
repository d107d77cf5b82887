import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'
import { DatabaseService } from 'src/storage/database-service'
import { forgetWebData } from '../navigators/web-data'
import type { RootStore } from '../root-store'
import { HaystackService } from '../settings/haystack-service'

/** Those of the accounts that are gone for good. None while nobody can say so. */
export async function findDeletedAccounts(userIds: string[], restData: RestData): Promise<string[]> {
  if (!userIds.length) return []
  const { success, data } = await RestApi.checkDeletedUsers(userIds, restData)
  return success ? userIds.filter(id => data.includes(id)) : []
}

/** All that somebody without a session has stored on this device; the saved login last, by which it is found again. */
export async function forgetAccount(userId: string, { publicDb }: Pick<RootStore, 'publicDb'>): Promise<void> {
  const db = await DatabaseService.openPrivateDb(userId)
  await db.destroy(true)
  forgetWebData(userId)
  await HaystackService.delete(publicDb, userId)
}
