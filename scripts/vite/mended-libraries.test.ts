/*
 * Checks that each change to a library still finds a file, and that the test named in its comment
 * exists.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import * as changes from './mended-libraries.ts'

const FOLDERS = [
  '@cornerstonejs/dicom-image-loader/dist/esm',
  '@kitware/vtk.js/Rendering/OpenGL',
  'pdfjs-dist/legacy/build',
]
/**
 * Windows separates folders by backslashes, which the filters don't match.
 */
const files = FOLDERS.flatMap(folder => {
  const names = readdirSync(`node_modules/${folder}`, { recursive: true }) as string[]
  return names.map(name => `${folder}/${name}`.replaceAll('\\', '/'))
})

test.each(Object.values(changes).flatMap(create => create()))('$name still has its file to change', plugin => {
  const { filter } = plugin.transform as unknown as { filter: { id: RegExp } }
  expect(files.filter(file => filter.id.test(file))).not.toEqual([])
})

const source = ['libraries', 'pdf'].map(name => readFileSync(`scripts/vite/mended-${name}.ts`, 'utf8')).join('')
/**
 * Pairs each name with the text before it, where the comment stands.
 */
const comments = Array.from(
  source.matchAll(/(.*?)\n +mend\('([^']+)'/gs),
  ([, before, name]) => [name, before] as const,
)

test.each(comments)('the test that fails without %s is there', (_, before) => {
  // A comment without a test leaves "It names none" as the path, so reading it fails.
  const [, file = 'It names none', title] = /\((\S+\.test\.ts): “([^”]+)”/.exec(before) ?? []
  expect(readFileSync(file, 'utf8')).toMatch(new RegExp(`^(test|\\])\\W.*${title}`, 'm'))
})
