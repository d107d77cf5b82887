/** Writes the parts of a model file; a part is a number or bytes under the number of its field. */
const number = (value: number): number[] => (value > 127 ? [(value % 128) | 128, ...number(value >> 7)] : [value])
const integer = (field: number, value: number) => [...number(field << 3), ...number(value)]
const part = (field: number, content: string | number[]) => {
  const bytes = typeof content === 'string' ? [...new TextEncoder().encode(content)] : content
  return [...number((field << 3) | 2), ...number(bytes.length), ...bytes]
}

const FLOAT = 1
const shape = (name: string, sizes: number[]) => {
  const dimensions = sizes.flatMap(size => part(1, integer(1, size)))
  return [...part(1, name), ...part(2, part(1, [...integer(1, FLOAT), ...part(2, dimensions)]))]
}
const weights = (name: string, sizes: number[], values: number[]) => [
  ...sizes.flatMap(size => integer(1, size)),
  ...integer(2, FLOAT),
  ...part(8, name),
  ...part(9, [...new Uint8Array(new Float32Array(values).buffer)]),
]
const step = (kind: string, from: string[], to: string) =>
  part(1, [...from.flatMap(name => part(1, name)), ...part(2, to), ...part(4, kind)])

/** A model that takes whatever is red for a person: its answer is the logistic function of eight times the red. */
export const RED_MODEL = new Uint8Array([
  ...integer(1, 8),
  ...part(7, [
    ...step('Conv', ['x', 'weights'], 'sum'),
    ...step('Sigmoid', ['sum'], 'mask'),
    ...part(2, 'red'),
    ...part(5, weights('weights', [1, 3, 1, 1], [8, 0, 0])),
    ...part(11, shape('x', [1, 3, 144, 256])),
    ...part(12, shape('mask', [1, 1, 144, 256])),
  ]),
  ...part(8, integer(2, 13)),
])
