/*
 * Runs the measurements named on the command line, or all of them, and prints a line for each. The
 * modules in the bench folder export tables from name to function, which are merged into one, so a
 * name must be unique across the files.
 */
import { readdir } from 'node:fs/promises'
import { Advice } from './advice.ts'
import { provideNativeModule } from './native-module.ts'

export type Measurements = Record<string, () => Promise<{ value: number; unit: string }>>

const folder = new URL('bench/', import.meta.url)
const files = (await readdir(folder)).filter(file => file.endsWith('.ts')).sort()
const modules = await Promise.all(files.map(file => import(new URL(file, folder).href)))
const measurements: Measurements = Object.assign({}, ...modules.map(module => module.default))

const all = Object.keys(measurements)
/** "store-10k" stands for its measurements on each engine. */
const names = process.argv.slice(2).flatMap(asked => {
  // An exact name wins; otherwise "call" stands for "call-hidden-tile" and "call-connect". The
  // hyphen keeps "att" from matching "attach-memory".
  const found = all.includes(asked) ? [asked] : all.filter(name => name.startsWith(`${asked}-`))
  if (!found.length) throw new Advice(`Unknown: ${asked}. There are: ${all.join(', ')}`)
  return found
})

// Comes after the names are checked, so a mistyped one fails before any preparation.
await provideNativeModule()

// One after the other: side by side they would measure each other.
for (const name of names.length ? names : all) {
  const { value, unit } = await measurements[name]()
  console.log(`${name} = ${Number(value.toFixed(2))} ${unit}`)
}
