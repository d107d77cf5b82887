export const USER_ID_LENGTH = 16
export const GUEST_ID_LENGTH = 20

/** Multiplication in the dihedral group D5. */
const D = [
  '0123456789',
  '1234067895',
  '2340178956',
  '3401289567',
  '4012395678',
  '5987604321',
  '6598710432',
  '7659821043',
  '8765932104',
  '9876543210',
]
const P = [
  '0123456789',
  '1576283094',
  '5803796142',
  '8916043527',
  '9453126870',
  '4286573901',
  '2793806415',
  '7046913258',
]
const INVERSE = '0432156789'

const getCheckValue = (digits: string, offset: number) =>
  Array.from(digits).reduceRight((check, digit, i) => +D[check][+P[(digits.length - 1 - i + offset) % 8][+digit]], 0)

/** Whether a text of digits ends in its Verhoeff check digit. */
export const isVerhoeffValid = (digits: string) => /^\d+$/.test(digits) && getCheckValue(digits, 0) === 0

export const appendCheckDigit = (digits: string) => digits + INVERSE[getCheckValue(digits, 1)]

/** The length alone tells the kind of an account. */
export const isUserId = (id: string) => id.length === USER_ID_LENGTH
export const isGuestId = (id: string) => id.length === GUEST_ID_LENGTH

export const validateUserId = (id: string) => (isUserId(id) || isGuestId(id)) && isVerhoeffValid(id)

/** Compares the ids as numbers: two devices that differ in nothing else agree by this who does what. */
export const isLargerId = (a: string, b: string) => (a.length === b.length ? a > b : a.length > b.length)
