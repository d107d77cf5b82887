/** For what is only convenient: a browser whose storage is full must not keep anybody from going on. */
export function rememberHere(key: string, text: string) {
  try {
    localStorage.setItem(key, text)
  } catch (error) {
    console.warn(`${key} could not be stored`, error)
  }
}
