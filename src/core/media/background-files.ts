const FILM_END = '-v.mp4'

/** Whether a stored call background is a picture. The videos, whose thumbnails lie beside them, are not listed. */
export const isBackgroundPicture = (name: string) => !name.includes('video-') && !name.endsWith(FILM_END)

/** What people bring themselves: a picture, or a film with the picture that stands for it. */
const OWN_PICTURE = 'picture-'
const OWN_FILM = 'film-'

export const isOwnBackground = (name: string) => name.startsWith(OWN_PICTURE) || name.startsWith(OWN_FILM)

export const nameOwnBackground = (id: string, isVideo: boolean) => `${isVideo ? OWN_FILM : OWN_PICTURE}${id}`

/** The film behind one of one's own pictures, if there is one. */
export const getOwnFilm = (name: string) =>
  name.startsWith(OWN_FILM) ? `video-${name.slice(OWN_FILM.length)}` : undefined
