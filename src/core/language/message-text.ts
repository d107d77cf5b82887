/** Stands between several messages in one text. */
export const MESSAGE_SEPARATOR = ';;'

/** A translation key with its values. They travel unescaped, so a value holds none of "&", "=", "?" and ";;". */
export function composeMessage(key: string, options: Record<string, string | number>): string {
  const values = Object.entries(options).map(([name, value]) => `${name}=${value}`)
  return values.length ? `${key}?${values.join('&')}` : key
}

export function parseMessage(text: string): { message: string; options: Record<string, string> } {
  const [message, values] = text.split('?')
  if (values === undefined) return { message: text, options: {} }
  const options = values.split('&').map(piece => piece.split('='))
  return { message, options: Object.fromEntries(options.map(([name, value]) => [name, value])) }
}
