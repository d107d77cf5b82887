/*
 * Measures work on files of 1 GiB: hashing one piece by piece in a plain browser, and reading one
 * segment of a file that the desktop shell keeps. Either file starts tiny and is stretched on the
 * disk, so no gigabyte has to be written first. withPage serves the page module whose global
 * `media` gives access to the app's own code, and each measurement brings its own browser or shell
 * and a temporary folder, both gone at the end.
 */
import { mkdtemp, readdir, rm, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { Media } from '../../e2e/media-page.ts'
import { servePageModule } from '../../e2e/page-module.ts'
import { startShell } from '../../shell/start.ts'
import type { Measurements } from '../bench.ts'
import { CHROMIUM_FLAGS, provideChromium } from '../chromium.ts'
import { median } from '../median.ts'

declare const media: Media

const GIB = 1024 ** 3
const SEGMENT = 1024 ** 2
const RUNS = 21

async function withPage<T>(measure: (url: string) => Promise<T>): Promise<T> {
  const site = await servePageModule('e2e/media-page.ts')
  try {
    return await measure(site.url)
  } finally {
    site.close()
  }
}

/** How fast a file of 1 GiB gets its name, measured against the platform's digest of bytes that lie ready. */
const hashShare = () =>
  withPage(async url => {
    const directory = await mkdtemp(join(tmpdir(), 'quorl-bench-'))
    const browser = await chromium.launch({ executablePath: provideChromium(), args: CHROMIUM_FLAGS })
    try {
      const path = join(directory, 'large')
      await writeFile(path, '')
      // Growing a file this way fills it with zeros up to the new length, without passing the data
      // through this process.
      await truncate(path, GIB)
      const page = await browser.newPage()
      await page.goto(url)
      // The module sets the global when it runs; the code below reads it without a check.
      await page.waitForFunction(() => 'media' in globalThis)
      await page.evaluate(() => document.body.append(Object.assign(document.createElement('input'), { type: 'file' })))
      await page.setInputFiles('input', path)
      const shares = await page.evaluate(async () => {
        const { MediaService, FILE_CHUNK_SIZE } = media
        const bytes = new Uint8Array(FILE_CHUNK_SIZE).fill(7)
        const file = document.querySelector('input')!.files![0]
        // Not whole if the chunk size does not divide the file. The baseline therefore digests the
        // whole number of chunks, while the file's rate below counts the fraction too.
        const count = file.size / FILE_CHUNK_SIZE
        const shares: number[] = []
        for (let run = 0; run < 3; run++) {
          const start = performance.now()
          // One digest after the other, over the same bytes in memory, so no reading is included.
          for (let piece = 0; piece < Math.floor(count); piece++) await crypto.subtle.digest('SHA-256', bytes)
          const between = performance.now()
          // The app's way covers slicing, reading, hashing with all pieces under way at once, and
          // merging the digests.
          const pieces = MediaService.sliceBlobToChunks(file, FILE_CHUNK_SIZE)
          const digests = await Promise.all(pieces.map(MediaService.getSha256FromBlob))
          await MediaService.mergeSha256Hashes(digests as string[])
          // The baseline's time per chunk, times the chunks per millisecond of the app's way. For
          // 100 chunks, 1000 ms against 1250 ms gives 10 × (100 / 1250) = 0.8; above 1 the app is
          // faster than the digests in sequence.
          shares.push(((between - start) / Math.floor(count)) * (count / (performance.now() - between)))
        }
        return shares
      })
      return { value: median(shares), unit: 'share' }
    } finally {
      await browser.close()
      await rm(directory, { recursive: true })
    }
  })

/** Milliseconds for one segment of a file of 1 GiB that the desktop shell keeps. */
const readRange = (offset: number) =>
  withPage(async url => {
    const dataDir = await mkdtemp(join(tmpdir(), 'quorl-bench-'))
    const shell = await startShell({ url, dataDir, headless: true })
    try {
      const { page } = shell
      await page.waitForFunction(() => 'media' in globalThis)
      const [user, day, hash] = ['1000000000000001', '2026-12-31', 'large']
      await page.evaluate(
        async ([user, day, hash]) => {
          // The directories come first, then the file. Writing five bytes through the app's own
          // interface puts the file where the app will look for it.
          await media.AppFiles.createAppDir()
          await media.AppFiles.createUserDir(user)
          await media.createFilesApi(user).writeFile(day, hash, new Blob(['start']))
        },
        [user, day, hash],
      )
      // The app decides where below the data folder the file lies, so it is found by the end of
      // its path; `join` uses the platform's separator. If none matches, the next line throws.
      const files = await readdir(dataDir, { recursive: true })
      await truncate(join(dataDir, files.find(file => file.endsWith(join(day, hash)))!), GIB)
      const times = await page.evaluate(
        async ([user, day, hash, offset, length, runs]) => {
          // The address is fetched once, outside the timed part.
          const address = await media.createFilesApi(user).getFileUrl(day, hash)
          const times: number[] = []
          for (let run = 0; run < runs; run++) {
            const start = performance.now()
            const blob = await media.MediaService.fetchRange(address!, offset, length)
            times.push(performance.now() - start)
            // A missing or short answer would look like a fast one, so it ends the measurement.
            // The check comes after the time is taken.
            if (blob?.size !== length) throw new Error(`${blob?.size} bytes in place of ${length}`)
          }
          return times
        },
        [user, day, hash, offset, SEGMENT, RUNS] as const,
      )
      return { value: median(times), unit: 'ms' }
    } finally {
      await shell.close()
      await rm(dataDir, { recursive: true })
    }
  })

/**
 * Both ranges have the same length and differ only in the offset, 0 or 536,870,912, so comparing
 * them shows what the position in the file costs.
 */
export default {
  'hash-share': hashShare,
  'range-read-start': () => readRange(0),
  'range-read-middle': () => readRange(GIB / 2),
} satisfies Measurements
