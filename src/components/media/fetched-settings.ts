/*
 * Imports the settings component dynamically, through the fetched wrapper.
 */
import { fetched } from '../UI/fetched'

export const AudioVideoSettings = fetched(
  async () => (await import('./AudioVideoSettings/AudioVideoSettings')).AudioVideoSettings,
)
