import type { Translate } from '../../UI/use-translation'

/** The name of a book that no one has named yet; shown in the language of whoever reads it. */
export const INITIAL_BOOK_NAME = 'content.descriptions.initial_cb_name'

export const getBookName = (name: string, t: Translate) => (name === INITIAL_BOOK_NAME ? t(name) : name)
