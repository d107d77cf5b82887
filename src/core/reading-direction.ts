/** 1 where a line begins at the left, -1 where it begins at the right. */
export const getReadingDirection = (): 1 | -1 => (document.documentElement.dir === 'rtl' ? -1 : 1)
