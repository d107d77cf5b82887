/*
 * Mounts two groups of thirty previews of one drawing and counts the images of the second group,
 * first while the earlier group holds its shares and then after it has left.
 */
import { cleanup, render } from '@testing-library/react'
import { observer } from 'mobx-react-lite'
import { afterEach, expect, it } from 'vitest'
import { createPreviewAddress } from 'src/core/hostile-markup/drawings'
import { useRoom } from './use-room'

afterEach(cleanup)

const Preview = observer(function Preview({ url }: { url: string | null }) {
  return useRoom(url) && <img src={url!} alt="" />
})

/** How many of thirty such drawings are shown, first beside thirty others that then leave. */
async function countShown(content: string): Promise<[beside: number, alone: number]> {
  const url = await createPreviewAddress(new Blob([`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`]))
  const [others, files] = [1, 2].map(() => render(Array.from({ length: 30 }, (_, i) => <Preview key={i} url={url} />)))
  const count = () => files.container.querySelectorAll('img').length
  const beside = count()
  others.unmount()
  const alone = count()
  files.unmount()
  return [beside, alone]
}

it('of many drawings, so many are shown as a page can bear; ordinary plots all are', async () => {
  // A short markup that is costly to draw: 190 references to a group of 100 rectangles, and the
  // group itself, make 19,100 rectangles.
  const parts = `<g id="a">${'<rect width="300" height="150"/>'.repeat(100)}</g>${'<use href="#a"/>'.repeat(190)}`
  const points = Array.from(
    { length: 26_000 },
    (_, i) => `${(i / 87).toFixed(3)},${(75 + 40 * Math.sin(i / 99) + 9 * Math.sin(i * i)).toFixed(3)}`,
  )
  const plot = `<polyline fill="none" stroke="#00f" points="${points.join(' ')}"/>`
  // The earlier group leaves no room, hence 0. Alone, 3 fit and a fourth doesn't, so one drawing's
  // share lies above a quarter and at most at a third.
  expect(await countShown(parts)).toEqual([0, 3])
  // How many plots fit beside the others is left open; only the thirty alone must all be shown.
  expect(await countShown(plot)).toEqual([expect.any(Number), 30])
})
