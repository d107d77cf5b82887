const isWebAddress = (text: string) => URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)

/** The address of a web page as somebody types it, completed where they leave out "https://"; null when it is none. */
export function completeWebAddress(text: string): string | null {
  const typed = text.trim()
  if (/^[a-z][\w+.-]*:\/\//i.test(typed)) return isWebAddress(typed) ? typed : null
  const completed = `https://${typed}`
  return isWebAddress(completed) && !/^(javascript|data|mailto|tel|blob|about):/i.test(typed) ? completed : null
}
