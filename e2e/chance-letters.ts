/*
 * Builds an HTML letter from a number, out of lists, tables and single lines whose parts mix
 * doses, measurements and words with unusual gaps and styles. The choices are drawn from one dice
 * in sequence, so an added or moved draw changes the rest of the letter for the same seed.
 */
import { createDice } from 'src/core/test-dice'

const VALUES =
  '1-0-1|½-0-1|2–0–1–0|12 500 IU|4\u2009245\u2009000/µl|5\u202f000 UI|2.5 mg|2,5\u00a0mg|3.5-5.1 mmol/l|0,4 – 1,2|120/80|14.05.2031|2031-05-14|08:15|+49 30 1234-56|≥ 90 %|±2|− 5|-3|4 x 3 x 2 cm|10⁹/l|1/2|(7)|9*|20'
const WORDS = 'Ramipril|Kalium|Größe|Héparine|für|days|капель|σταγόνων|damla|HbA1c|CO₂|i.v.|!|:|I'
const GAPS = ' | | | |  |\n|\t|\u00a0\u00a0 |\u00a0 \u00a0 |\u2003|, |; | / |<br>'
const LOOKS =
  '<b>|<i>|<u>|<s>|<sup>|<small>|<bdi>|<a href="https://example.org/">|<span style="color: red">|<span style="font-size: 36pt">'
/**
 * Repeated entries weigh more: three of these eight are the plain paragraph.
 */
const LINES = '<p>|<p>|<p>|<div>|<h3>|<blockquote>|<p style="text-align: justify">|<p style="text-align: right">'

/** A short letter as doctors write them, put together by chance. */
export function writeLetter(seed: number): string {
  const random = createDice(Math.imul(seed + 1, 0x9e3779b1))
  const pick = (list: string) => list.split('|')[random(list.split('|').length)]
  // The closing tag takes the first word of the start tag, so a span with a style still ends as
  // span.
  const wrap = (start: string, text: string) => `${start}${text}</${/\w+/.exec(start)![0]}>`
  const writePart = () => {
    const text = pick(random(3) ? VALUES : WORDS)
    // A style may begin inside a value: with cut 4, "2.5 mg" becomes "2.5 " followed by a styled
    // "mg".
    const cut = random(4) ? 0 : random(text.length)
    return random(4) ? text : text.slice(0, cut) + wrap(pick(LOOKS), text.slice(cut) + pick('||| '))
  }
  const writeLine = (length: number) =>
    Array.from({ length: 1 + random(length) }, () => writePart() + pick(GAPS)).join('') + writePart()
  const repeat = (write: (i: number) => string) => Array.from({ length: 1 + random(4) }, (_, i) => write(i)).join('')
  const writeList = (depth: number): string =>
    wrap(
      '<ol>',
      repeat(i =>
        wrap(`<li data-point="${i + 1}.">`, writeLine(4) + (depth < 2 && !random(4) ? writeList(depth + 1) : '')),
      ),
    )
  const writeTable = () =>
    wrap(
      '<table>',
      repeat(() =>
        wrap(
          '<tr>',
          repeat(() => wrap('<td>', writePart())),
        ),
      ),
    )
  // Draws of 2, 3 and 4 all lead to a line, so about three blocks in five are lines.
  return repeat(() => [writeList, writeTable, () => wrap(pick(LINES), writeLine(12))][Math.min(random(5), 2)](0))
}
