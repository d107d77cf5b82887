import type { Private } from '../Private/Private'

/** The window of somebody signed in is most of the app. It is fetched with the first session, which waits for it. */
export const privateWindow: { Private?: typeof Private } = {}

export async function loadPrivateWindow() {
  privateWindow.Private ??= (await import('../Private/Private')).Private
}
