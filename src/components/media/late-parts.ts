import { fetched } from '../UI/fetched'

// What records and shows comes when somebody wants it.

export const AudioVideoSettings = fetched(
  async () => (await import('./AudioVideoSettings/AudioVideoSettings')).AudioVideoSettings,
)
export const MediaModal = fetched(async () => (await import('./MediaModal/MediaModal')).MediaModal)
export const CropModule = fetched(async () => (await import('./AvatarInput/CropModule')).CropModule)
