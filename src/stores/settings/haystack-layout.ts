/** The parts of a saved login, hidden in a long random text. */
export enum HaystackField {
  Username = 'Username',
  Password = 'Password',
  Token = 'Token',
  LoginTime = 'LoginTime',
}

const DIGITS = '0123456789'
const UPPER = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** Never change a value: installed apps would no longer read what they stored. */
export const HAYSTACK_LAYOUT = {
  /** In the order in which they lie in the text. */
  capacities: {
    [HaystackField.Token]: 487,
    [HaystackField.Username]: 64,
    [HaystackField.Password]: 64,
    [HaystackField.LoginTime]: 13,
  },
  minLength: 32_000,
  extraLength: 5000,
  pieceLength: 3,
  /** From the start of one piece to the start of the next. */
  spacing: 29,
  gapFactor: 17,
  /** Which character of the device id moves the fields. */
  deviceIdCharacter: 11,
  alphabet: `${DIGITS}${UPPER}${UPPER.toLowerCase()}!#$%&()*+,-./:;`,
} as const

const FIELDS = Object.keys(HAYSTACK_LAYOUT.capacities) as HaystackField[]

function getSpan(field: HaystackField): number {
  const capacity = HAYSTACK_LAYOUT.capacities[field]
  return Math.ceil(capacity / HAYSTACK_LAYOUT.pieceLength) * HAYSTACK_LAYOUT.spacing + capacity
}

export function getFieldStartPosition(field: HaystackField, characterCode: number): number {
  let end = 0
  for (const [index, name] of FIELDS.entries()) {
    const start = end + (index + 1) * HAYSTACK_LAYOUT.gapFactor * characterCode
    if (name === field) return start
    end = start + getSpan(name)
  }
  throw new Error(`A saved login has no field ${field}`)
}

/** Earlier versions counted the token twice before the password. */
export function getFieldStartPositionOld(field: HaystackField, characterCode: number): number {
  const start = getFieldStartPosition(field, characterCode)
  if (FIELDS.indexOf(field) < FIELDS.indexOf(HaystackField.Password)) return start
  return start + getFieldStartPosition(HaystackField.Token, characterCode) + getSpan(HaystackField.Token)
}

/** Random numbers below a limit, each equally likely. */
function randomNumbers(count: number, limit: number): Uint16Array {
  const numbers = new Uint16Array(count)
  const batch = new Uint16Array(Math.min(count, 16_384))
  const usable = 65_536 - (65_536 % limit)
  for (let done = 0; done < count; ) {
    crypto.getRandomValues(batch)
    for (let i = 0; i < batch.length && done < count; i++) if (batch[i] < usable) numbers[done++] = batch[i] % limit
  }
  return numbers
}

export function generateRandomString(): string {
  const { alphabet, minLength, extraLength } = HAYSTACK_LAYOUT
  const length = minLength + randomNumbers(1, extraLength)[0]
  let text = ''
  for (const index of randomNumbers(length, alphabet.length)) text += alphabet[index]
  return text
}

export function writeDataInHaystack(text: string, value: string, start: number): string {
  const { pieceLength, spacing } = HAYSTACK_LAYOUT
  let result = ''
  let position = 0
  for (let done = 0, at = start; done < value.length; done += pieceLength, at += spacing) {
    const piece = value.slice(done, done + pieceLength)
    result += text.slice(position, at) + piece
    position = at + piece.length
  }
  return result + text.slice(position)
}

export function parseField(text: string, field: HaystackField, characterCode: number, oldLayout = false): string {
  const { capacities, pieceLength, spacing } = HAYSTACK_LAYOUT
  const start = (oldLayout ? getFieldStartPositionOld : getFieldStartPosition)(field, characterCode)
  let value = ''
  for (let at = start; value.length < capacities[field]; at += spacing) {
    const piece = text.slice(at, at + Math.min(pieceLength, capacities[field] - value.length))
    if (!piece) break
    value += piece
  }
  return value
}
