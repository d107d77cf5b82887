import { type KeyUnder, translate } from 'src/core/language/i18n'

/** Hue, saturation and lightness, eight to a row. */
const COLOURS = `
  0,0,0 0,0,26 0,0,40 0,0,60 0,0,72 0,0,85 0,0,94 0,0,100
  0,100,50 36,100,50 60,100,50 120,100,50 180,100,50 240,100,50 276,100,50 300,100,50
  0,66,78 36,89,78 45,100,78 120,34,78 180,25,80 237,61,78 276,34,78 300,36,78
  0,65,72 36,89,72 45,100,72 120,37,72 180,27,72 220,61,72 276,37,72 300,36,72
  0,67,60 36,89,69 45,100,64 120,38,63 180,26,57 221,61,65 276,37,63 300,37,62
  0,100,50 36,78,56 45,88,56 121,36,48 180,35,41 220,55,51 276,36,48 300,37,48
  0,100,40 36,94,36 45,100,35 120,61,28 180,66,25 220,86,31 276,61,28 300,62,28
  0,100,30 36,94,20 45,100,20 120,61,20 180,67,20 220,87,21 276,61,20 300,63,20
`
  .trim()
  .split(/\s+/)
  .map(colour => colour.split(',').map(Number))

type Name = KeyUnder<'content.labels.colour'>

/** From where on the circle of hues each is called so. */
const HUES: readonly (readonly [from: number, name: Name])[] = [
  [330, 'red'],
  [290, 'magenta'],
  [255, 'violet'],
  [200, 'blue'],
  [160, 'turquoise'],
  [75, 'green'],
  [42, 'yellow'],
  [20, 'orange'],
  [0, 'red'],
]

function findName(hue: number, saturation: number, lightness: number): Name {
  if (!saturation) return lightness === 0 ? 'black' : lightness === 100 ? 'white' : 'grey'
  return HUES.find(([from]) => hue >= from)![1]
}

/** Value and name by turns, as the component wants them. Who can't see a colour hears its name, and how light it is. */
export const listColours = (): string[] =>
  COLOURS.flatMap(([hue, saturation, lightness]) => {
    const name = findName(hue, saturation, lightness)
    const shade = name === 'black' || name === 'white' ? '' : ` ${lightness} %`
    return [`hsl(${hue}, ${saturation}%, ${lightness}%)`, translate(`content.labels.colour_${name}`) + shade]
  })
