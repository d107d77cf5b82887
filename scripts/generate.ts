import { spawnSync } from 'node:child_process'
import { Advice } from './advice.ts'

/** What is kept in the repository, but written by a program. Each program's first lines say what it needs. */
const GENERATORS: Record<string, string[]> = {
  icons: [process.execPath, '--import', 'tsx', 'scripts/icons.ts'],
  'dicom-names': ['/usr/bin/python3', 'scripts/dicom-names.py'],
  'sample-images': ['/usr/bin/python3', 'scripts/sample-images.py'],
  sounds: ['sh', 'scripts/sounds.sh'],
}

const names = process.argv.slice(2)
const unknown = names.filter(name => !Object.hasOwn(GENERATORS, name))
if (unknown.length || !names.length) {
  throw new Advice(`Say what is to be written anew: ${Object.keys(GENERATORS).join(', ')}`)
}
for (const name of names) {
  const [program, ...args] = GENERATORS[name]
  const { status, error } = spawnSync(program, args, { stdio: 'inherit' })
  if (error) console.error(error.message)
  if (status !== 0) process.exit(1)
}
