/*
 * Measures how closely the background effect follows the outline of a person. A drawn figure
 * before a wall with writing goes through the segmenter, and the mask that comes back steers the
 * effect over a plain white picture. What the effect lets through is then compared, point by
 * point, with the figure drawn alone.
 */
import { BackgroundEffect } from 'src/storage/media/background/background-effect'
import { SegmenterClient } from 'src/storage/media/background/segmenter-client'

const WIDTH = 640
const HEIGHT = 360

/**
 * x and y are the centre, width and height the radii: a width of 47 covers 94 points. Later
 * entries are painted over earlier ones.
 */
type Ellipse = readonly [colour: string, x: number, y: number, width: number, height: number]
/** Somebody whom the model of the app takes for a person. */
const PERSON: readonly Ellipse[] = [
  ['#26415e', 320, 380, 155, 165],
  ['#c98f6b', 320, 210, 28, 40],
  ['#3b2716', 320, 117, 59, 75],
  ['#dba582', 320, 140, 47, 58],
  ['#222222', 301, 125, 8, 4],
  ['#222222', 339, 125, 8, 4],
  ['#a8433f', 320, 168, 18, 5],
]

const createPicture = () => new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!

function drawPerson(context: OffscreenCanvasRenderingContext2D) {
  for (const [colour, x, y, width, height] of PERSON) {
    context.fillStyle = colour
    context.beginPath()
    context.ellipse(x, y, width, height, 0, 0, 2 * Math.PI)
    context.fill()
  }
}

function drawRoom(context: OffscreenCanvasRenderingContext2D) {
  context.fillStyle = 'white'
  context.fillRect(0, 0, WIDTH, HEIGHT)
  context.fillStyle = '#222222'
  context.font = 'bold 45px sans-serif'
  for (let line = 0; line < 8; line++) context.fillText('DR. ANNA BERG, CLINIC', -15 * line, 45 * (line + 1))
}

async function findPerson(): Promise<Uint8Array> {
  const camera = createPicture()
  drawRoom(camera)
  drawPerson(camera)
  const segmenter = new SegmenterClient(() => undefined)
  while (!segmenter.isReady) await new Promise(resolve => setTimeout(resolve, 20))
  const bytes = await segmenter.findPerson(camera.canvas, 0)
  segmenter.dispose()
  return bytes
}

/** How much of a sharp room with writing on its walls stands beside a person, and how much of them is lost, in percent of the width. */
export async function measureRim() {
  const bytes = await findPerson()
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const effect = new BackgroundEffect(canvas, 'BackgroundReplace') // by black
  const [light, seen, person] = [createPicture(), createPicture(), createPicture()]
  light.fillStyle = 'white'
  light.fillRect(0, 0, WIDTH, HEIGHT)
  effect.setPicture(light.canvas)
  effect.render({ bytes, timestampMs: 0 })
  seen.drawImage(canvas, 0, 0)
  drawPerson(person)
  // The figure alone was drawn on a transparent canvas, so its alpha tells exactly which points
  // belong to it.
  const [shown, real] = [seen, person].map(context => context.getImageData(0, 0, WIDTH, HEIGHT).data)
  let [rim, lost, rows] = [0, 0, 0]
  for (let y = 0; y < HEIGHT; y++) {
    if (real[(y * WIDTH + WIDTH / 2) * 4 + 3]) rows++
    for (let x = 0; x < WIDTH; x++) {
      const place = (y * WIDTH + x) * 4
      // White is what the effect keeps, black what replaces it. Red 255 where the figure has alpha
      // 0 adds 1 to the rim; red 0 where it has 255 adds 1 to the loss.
      const difference = (shown[place] - real[place + 3]) / 255
      if (difference > 0) rim += difference
      else lost -= difference
    }
  }
  effect.dispose()
  // 50 is 100 percent shared by two sides: 10 surplus points in each row are 5 a side, or 0.78
  // percent of 640.
  return { rim: (50 * rim) / rows / WIDTH, lost: (50 * lost) / rows / WIDTH }
}
