const WORD = "[\\w!#$%&'*+/=?{|}~^`-]+"

/** An e-mail address, whole. Top-level names such as "hospital" are long. */
export const EMAIL_PATTERN = new RegExp(`^${WORD}(?:\\.${WORD})*@(?:[a-zA-Z\\d-]+\\.)+[a-zA-Z]{2,63}$`)
