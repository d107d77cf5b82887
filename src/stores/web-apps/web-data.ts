import { desktopApi } from 'src/core/desktop/desktop-api'
import { Environment } from 'src/core/environment/environment'
import { forgetSearches } from 'src/core/study-search/stored-searches'

/** What web applications keep here of somebody who won't come back, such as logins to a hospital's systems. */
export async function forgetWebData(userId: string): Promise<void> {
  forgetSearches(userId)
  if (Environment.isDesktopApp) await desktopApi.clearPartitionCache(userId)
}
