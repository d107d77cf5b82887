// Supplies URL.canParse where it's missing, by trying the constructor.
URL.canParse ??= (url, base) => {
  try {
    return Boolean(new URL(url, base))
  } catch {
    return false
  }
}
