export function Private() {
  return null
}
