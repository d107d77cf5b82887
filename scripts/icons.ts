// Writes the kit's glyphs from icons.tsv: node --import tsx scripts/icons.ts
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'

const OUTLINES = 'node_modules/@tabler/icons/icons/outline'
const TARGET = 'src/components/UI/Icon/glyphs.ts'

function drawing(source: string): string {
  if (source.startsWith('M')) return source
  const svg = readFileSync(`${OUTLINES}/${source}.svg`, 'utf8')
  // The first path is the empty box around the drawing.
  return [...svg.matchAll(/<path d="(M[^"]+)"/g)].map(path => path[1]).join('')
}

const rows = readFileSync('scripts/icons.tsv', 'utf8')
  .split('\n')
  .filter(line => line && !line.startsWith('#'))
  .map(line => line.split('\t'))

const entries = rows.map(([name, source]) => `  ${name}: '${drawing(source)}',`)
writeFileSync(
  TARGET,
  `// Written by scripts/icons.ts. Outlines of Tabler Icons (MIT) and own drawings, in a box of 24 by 24.\nexport const GLYPHS = {\n${entries.join('\n')}\n}\n`,
)
execFileSync('node_modules/.bin/biome', ['format', '--write', TARGET], { stdio: 'inherit' })
