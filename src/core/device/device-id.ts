const HAYSTACK_UUID_COUNT = 1024
const HAYSTACK_UUID_LENGTH = 32
const HYPHEN = -1

/**
 * Where each character of the device id hides in the haystack. Never change an entry: installed apps
 * would read another id out of what they stored.
 */
export const DEVICE_ID_POSITIONS: readonly number[] = [
  17158, 3147, 32501, 20125, 20332, 18041, 1971, 11767, -1, 19854, 9098, 2014, 19749, -1, 17975, 32737, 25724, 27891,
  -1, 16386, 6227, 5482, 6264, -1, 30543, 847, 29085, 26461, 18396, 23192, 13333, 27327, 9040, 27821, 9522, 11692,
]

/** A new identity for this device, together with the random text that hides it on disk. */
export function createNewDeviceId(): { deviceId: string; haystack: string } {
  const haystack = Array.from({ length: HAYSTACK_UUID_COUNT }, () => crypto.randomUUID().replaceAll('-', ''))
    .join('')
    .split('')
  const deviceId = crypto.randomUUID()
  DEVICE_ID_POSITIONS.forEach((position, i) => {
    if (position !== HYPHEN) haystack[position] = deviceId[i]
  })
  return { deviceId, haystack: haystack.join('') }
}

/** The id hidden in a stored haystack, or null when the text is damaged. */
export function getDeviceIdFromHaystack(haystack: string): string | null {
  if (haystack.length !== HAYSTACK_UUID_COUNT * HAYSTACK_UUID_LENGTH) return null
  return DEVICE_ID_POSITIONS.map(position => (position === HYPHEN ? '-' : haystack[position])).join('')
}
