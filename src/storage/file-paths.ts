import { Environment } from 'src/core/environment/environment'
import { joinPath } from 'src/core/addresses/path-part'

/** Everything that isn't a database lies below it, in the library directory of the phone app or the browser's store. */
export const appPath = `QUORL/${Environment.envType}`

export const deviceIdFilePath = `${appPath}/qdids`
/** The public database of early versions. */
export const publicDbPath = `${appPath}/service`

/** In the order in which the directories are made. */
const USER_DIRECTORIES = {
  userPath: [],
  avatarsPath: ['avatars'],
  localAvatarsPath: ['localAvatars'],
  backgroundsPath: ['backgrounds'],
  filesPath: ['files'],
  tempPath: ['temp'],
  segmentsPath: ['temp', 'segments'],
  editorFilesPath: ['temp', 'editorFiles'],
}

export type UserPaths = Readonly<Record<keyof typeof USER_DIRECTORIES, string>>

export function getUserPaths(userId: string): UserPaths {
  const paths = Object.entries(USER_DIRECTORIES).map(([name, parts]) => [name, joinPath(appPath, userId, ...parts)])
  return Object.fromEntries(paths)
}
