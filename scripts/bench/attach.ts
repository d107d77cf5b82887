import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { withSignedInPage } from '../signed-in-page.ts'

declare global {
  /** Photos of 12 megapixels, none like another. */
  var makePhotos: (count: number) => Promise<File[]>
  /** Milliseconds that workers take to decode and scale so many photos, with nothing else to do. */
  var scalePhotos: (count: number, worker: string) => Promise<number>
}

const PHOTOS = 50
const RUNS = 3
/** Where a worker lies that does nothing but decode and scale. */
const BARE = '/bare/scale.js'

const SCALE = `onmessage = async ({ data }) => {
  const picture = await createImageBitmap(data)
  const canvas = new OffscreenCanvas(1155, 866)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, 1155, 866)
  context.getImageData(0, 0, 1, 1)
  picture.close()
  postMessage(null)
}`

const MAKE_PHOTOS = `globalThis.makePhotos = async count => {
  const canvas = new OffscreenCanvas(4000, 3000)
  const context = canvas.getContext('2d')
  for (let i = 0; i < 6000; i++) {
    context.fillStyle = 'hsl(' + ((i * 47) % 360) + ' 60% ' + (20 + (i % 60)) + '%)'
    context.beginPath()
    context.arc((i * 7919) % 4000, (i * 104729) % 3000, 10 + (i % 90), 0, 7)
    context.fill()
  }
  const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 })
  return Array.from({ length: count }, (_, i) => new File([photo, String(i)], i + '.jpg', { type: photo.type }))
}`

const SCALE_PHOTOS = `globalThis.scalePhotos = async (count, address) => {
  const photos = await makePhotos(count)
  const workers = Array.from({ length: navigator.hardwareConcurrency }, () => new Worker(address))
  const start = performance.now()
  await Promise.all(workers.map(async worker => {
    for (let photo = photos.pop(); photo; photo = photos.pop()) {
      worker.postMessage(photo)
      await new Promise(resolve => (worker.onmessage = resolve))
    }
    worker.terminate()
  }))
  return performance.now() - start
}`

/** Milliseconds until all photos stand in the message, and the longest time in which the page could do nothing else. */
const attachPhotos = (page: Page) =>
  page.evaluate(async count => {
    const { editorStore } = root!.sessionsStore.cActiveSession!
    const photos = await makePhotos(count)
    let longest = 0
    let last = performance.now()
    let isOver = false
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      if (!isOver) port2.postMessage(null)
    }
    port2.postMessage(null)
    const start = performance.now()
    if (!(await editorStore._editorFilesStore.addFiles(photos.map(blob => ({ blob, name: blob.name })))))
      throw new Error('Photos are missing')
    const time = performance.now() - start
    await measureFrame()
    isOver = true
    editorStore.reset()
    return { time, longest }
  }, PHOTOS)

let measured: ReturnType<typeof runPhotos> | undefined
const measurePhotos = () => (measured ??= runPhotos())

async function runPhotos() {
  const runs = { longest: [] as number[], share: [] as number[] }
  await withSignedInPage(async page => {
    await page.route(`**${BARE}`, route => route.fulfill({ contentType: 'text/javascript', body: SCALE }))
    await page.evaluate(`${MAKE_PHOTOS}\n${SCALE_PHOTOS}`)
    await page.waitForFunction(() => root!.sessionsStore.cActiveSession!.editorStore.oEditor)
    for (let run = 0; run < RUNS; run++) {
      const { time, longest } = await attachPhotos(page)
      runs.longest.push(longest)
      const bare = await page.evaluate(([count, worker]) => scalePhotos(count, worker), [PHOTOS, BARE] as const)
      runs.share.push(time / bare)
    }
  })
  return runs
}

export default {
  /** The longest time that fifty photos keep the interface from anything else. */
  'attach-photos-hold': async () => ({ value: median((await measurePhotos()).longest), unit: 'ms' }),
  /** How long it takes, compared with workers that only decode and scale them. */
  'attach-photos-time': async () => ({ value: median((await measurePhotos()).share), unit: 'times' }),
} satisfies Measurements
