import { textToBase64 } from '../bytes/base64'

/** The value of an `Authorization` header; null unless both are there. */
export const getBasicAuth = (username?: string, password?: string) =>
  username && password ? `Basic ${textToBase64(`${username}:${password}`)}` : null
