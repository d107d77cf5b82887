type FileSize = { value: number; key: string }

const FILE_SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

function round(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals
}

/** `decimals` only steers when the next unit is taken; the value keeps two. */
export function formatFileSize(bytes: number, decimals = 1): FileSize {
  if (Math.abs(bytes) < 1024) return { value: bytes, key: 'B' }
  let value = bytes / 1024
  let unit = 1
  while (round(Math.abs(value), decimals) >= 1024 && unit < FILE_SIZE_UNITS.length - 1) {
    value /= 1024
    unit++
  }
  return { value: round(value, 2), key: FILE_SIZE_UNITS[unit] }
}
