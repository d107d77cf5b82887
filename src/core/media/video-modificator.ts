/** What takes the place of the room behind a person. */
export type VideoModificator =
  | { type: 'BackgroundBlur' }
  /** `sourceUrl` holds until the page is closed; `sourceId` is the name of the stored file. */
  | { type: 'BackgroundReplace'; sourceId: string; sourceUrl: string; isVideo: boolean }
