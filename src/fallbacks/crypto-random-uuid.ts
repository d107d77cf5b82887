/** Fixed bits: version 4 and its variant. */
const PATTERN = '10000000-1000-4000-8000-100000000000'

crypto.randomUUID ??= () =>
  PATTERN.replace(/[018]/g, digit => {
    const [random] = crypto.getRandomValues(new Uint8Array(1))
    // The mask is 15 for digits 0 and 1, but 3 for 8, which thus becomes 8 to b.
    return (Number(digit) ^ (random & (15 >> (Number(digit) / 4)))).toString(16)
  }) as ReturnType<Crypto['randomUUID']>
