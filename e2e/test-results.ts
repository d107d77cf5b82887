import { mkdir } from 'node:fs/promises'
import { basename } from 'node:path'
import type { RunnerTestCase } from 'vitest'

let count = 0

/** Where something that tells of this test can be kept: the path without its ending. */
export async function placeResult({ name, file }: Pick<RunnerTestCase, 'name' | 'file'>): Promise<string> {
  await mkdir('test-results', { recursive: true })
  const words = `${basename(file.name, '.test.ts')} ${name}`.replace(/[^\p{L}\p{N}]+/gu, '-').slice(0, 100)
  return `test-results/${words}-${++count}`
}
