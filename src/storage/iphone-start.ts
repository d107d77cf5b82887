import { App } from '@capacitor/app'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { directory, stayIn } from './app-directory'
import { appPath } from './file-paths'

/** iOS may start the app in the background, where it can't reach its files yet. */
async function waitUntilActive() {
  try {
    let activate = () => {}
    const activated = new Promise<void>(resolve => (activate = resolve))
    // Listening comes first, or the change could fall between the question and the wait for it.
    const listener = await App.addListener('appStateChange', ({ isActive }) => isActive && activate())
    if (!(await App.getState()).isActive) await activated
    await listener.remove()
  } catch (error) {
    console.error('App state:', error)
  }
}

const hasFiles = (directory: Directory) =>
  Filesystem.readdir({ path: appPath, directory }).then(
    () => true,
    () => false,
  )

/** Earlier versions kept all files where backups take them. They move as a whole, or stay in use there until the next start. */
async function leaveBackups() {
  if ((await hasFiles(directory)) || !(await hasFiles(Directory.Library))) return
  try {
    const [parent] = appPath.split('/')
    await Filesystem.mkdir({ path: parent, directory, recursive: true }).catch(() => undefined) // it may be there
    await Filesystem.rename({ from: appPath, to: appPath, directory: Directory.Library, toDirectory: directory })
  } catch (error) {
    console.error('Files stay in backups:', error)
    stayIn(Directory.Library)
  }
}

export async function startOnIphone() {
  await waitUntilActive()
  await leaveBackups()
}
