import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Plugin } from 'vite'
import 'core-js/actual/array-buffer/transfer-to-fixed-length'
import 'core-js/actual/promise/with-resolvers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { lacksPart } from 'src/storage/media/pdf-file'
import { packedPage, packedPages } from '../sample-pdf.ts'
import { mendedWorkers } from './mended-libraries.ts'

const WORKER = resolve('node_modules/pdfjs-dist/legacy/build/pdf.worker.mjs')

let folder: string

/** Documents are read here by what reads them in the app. */
beforeAll(async () => {
  type Change = { filter: { id: RegExp }; handler(code: string): string }
  const changes = mendedWorkers().map(({ transform }: Plugin) => transform as unknown as Change)
  const code = changes
    .filter(({ filter }) => filter.id.test(WORKER.replaceAll('\\', '/')))
    .reduce((code, { handler }) => handler(code), await readFile(WORKER, 'utf8'))
  folder = await mkdtemp(resolve('node_modules/.pdf-')) // there, nothing else changes it
  const file = join(folder, 'pdf.worker.mjs')
  await writeFile(file, code)
  await import(/* @vite-ignore */ pathToFileURL(file).href)
})
afterAll(() => rm(folder, { recursive: true }))

test.each<[name: string, isCut: boolean, start: string, part: string, count: number]>([
  ['a long report', false, 'BT /F 9 Tf ', '0 9 Td (No effusion) Tj ', 1e4],
  ['a large plan', false, '', '1 2 m 300 400 l S ', 3e5],
  ['a list', true, '[', '0 ', 2.1e6],
  ['a dictionary', true, '<<', '/a 0 ', 2.1e6],
  ['a text', true, '(', 'a', 5.1e6],
  ['a text of digits', true, '<', 'a', 1.1e7],
  ['a name', true, '/', 'a', 5.1e6],
  ['what it unpacks to', true, '', ' ', 1.35e8],
  ['commands', true, '', 'q Q ', 5.1e5],
  ['commands within others', true, '', 'q ', 5000],
  ['a line', true, '', '0 0 9 9 re ', 2.4e5],
  ['lines', true, '', `${'0 0 9 9 re '.repeat(2e5)}f `, 4],
  ['letters', true, 'BT /F 9 Tf ', `(${'a'.repeat(4e6)}) Tj `, 3],
])('a page says whether it is cut short as it has too much: %s', async (_, isCut, start, part, count) => {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const task = getDocument({ data: new Uint8Array(packedPage(start, part, count)), verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  await page.getOperatorList()
  expect(lacksPart(page)).toBe(isCut)
  await task.destroy()
})

test('a page that has too much says nothing of another that is read at the same time', async () => {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const data = new Uint8Array(packedPages(['', '1 2 m 300 400 l S ', 3e5], ['', 'q ', 5000]))
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const pages = await Promise.all([document.getPage(1), document.getPage(2)])
  await Promise.all(pages.map(page => page.getOperatorList()))
  expect(pages.map(lacksPart)).toEqual([false, true])
  await task.destroy()
})
