import { readdir } from 'node:fs/promises'
import { Advice } from './advice.ts'
import { provideNativeModule } from './native-module.ts'

export type Measurements = Record<string, () => Promise<{ value: number; unit: string }>>

const folder = new URL('bench/', import.meta.url)
const files = (await readdir(folder)).filter(file => file.endsWith('.ts')).sort()
const modules = await Promise.all(files.map(file => import(new URL(file, folder).href)))
const measurements: Measurements = Object.assign({}, ...modules.map(module => module.default))

const names = process.argv.slice(2)
const unknown = names.filter(name => !Object.hasOwn(measurements, name))
if (unknown.length)
  throw new Advice(`Unknown: ${unknown.join(', ')}. There are: ${Object.keys(measurements).join(', ')}`)

provideNativeModule()

// One after the other: side by side they would measure each other.
for (const name of names.length ? names : Object.keys(measurements)) {
  const { value, unit } = await measurements[name]()
  console.log(`${name} = ${Number(value.toFixed(2))} ${unit}`)
}
