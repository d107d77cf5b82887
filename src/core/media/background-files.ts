/** Whether a stored call background is a picture. The videos, whose thumbnails lie beside them, are not listed. */
export const isBackgroundPicture = (name: string) => !name.includes('video-') && !name.endsWith('-v.mp4')
