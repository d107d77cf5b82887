import { loadGlyphs } from 'src/components/UI/Icon/glyph'
import { prepareDates } from 'src/core/time/date-locale'
import type { Private } from '../Private/Private'

/** The window of somebody signed in is most of the app. It is fetched with the first session, which waits for it. */
export const privateWindow: { Private?: typeof Private } = {}

export async function loadPrivateWindow() {
  const [{ Private }] = await Promise.all([import('../Private/Private'), prepareDates(), loadGlyphs()])
  privateWindow.Private = Private
}
