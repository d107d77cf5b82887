/*
 * Checks how numbers are kept in one line by running keepNumbersWhole on small pieces of HTML.
 * Each piece is parsed into a detached element, its spans are turned into brackets, and the text
 * that results is compared with the expected one, so both the place of each span and the untouched
 * rest are covered. Two more tests feed very long or deeply nested input and bound the processor
 * time.
 */
import { expect, test } from 'vitest'
import { markParts } from './number-order'
import { keepNumbersWhole } from './whole-numbers'

/**
 * Left open on purpose: the parser closes the tags. The whole chain is needed, as a cell outside a
 * table would be dropped.
 */
const TABLE = '<table><tbody><tr><td>'

// Brackets mark a span, and "[+" one that goes on with a number from the text before. Without a
// font size only the 30 characters count: four values such as "12 500-13 400-11 200-10 800" take
// 27, a fifth would make 33 and stands alone. At 48pt, or 64 pixels, "12 500" is 5.5 digits wide,
// which makes 352 of the 400 pixels allowed, while "245 000" would need 416 and gets no span.
// "01.05.2031" alone stays bare, since nothing in it lets a line break.
test.each([
  [`${TABLE}Ramipril 1-0-1, from 2031-05-14`, 'Ramipril [1-0-1], from [2031-05-14]'],
  ['<p>3.5-5.1 mmol/l; <b>0,4–1,2</b></p>', '[3.5-5.1] mmol/l; [0,4–1,2]'],
  [`${TABLE}½-0-1½, 1-¼-0 mg`, '[½-0-1½], [1-¼-0] mg'],
  ['<p>1 - 0 - 1, 2\u00a0–\u00a03 tablets - 10 days - 5 mg', '[1 - 0 - 1], [2\u00a0–\u00a03] tablets - 10 days - 5 mg'],
  ['<p>2031-05-14 - 2031-05-21 - 2031-06-01, 1 - 100 000', '[2031-05-14 - 2031-05-21] - [2031-06-01], [1 - 100 000]'],
  ['<p>1 1/2 tablets, 1 ½-0-1, 1- 0- 2, 5—10 мг, 3 5/2', '[1 1/2] tablets, [1 ½-0-1], [1- 0- 2], [5—10] мг, [3 5/2]'],
  ['<p>Bilan -1 500 ml, Лейкоциты-12 500, ١ ١/٢', 'Bilan -[1 500] ml, Лейкоциты-[12 500], [١ ١/٢]'],
  [
    '<p>01.05.2031-07.05.2031 500-0-500, 2031-05-14–2031-05-21 1/2-0-1/2',
    '[01.05.2031-07.05.2031] [500-0-500], [2031-05-14–2031-05-21] [1/2-0-1/2]',
  ],
  [
    '<p>1:10 000, 1/10 000, 1:1 280, 5/1/2031 500-0-500 5/8/2031 250-0-250',
    '[1:10 000], [1/10 000], [1:1 280], 5/1/2031 [500-0-500] 5/8/2031 [250-0-250]',
  ],
  [
    '<p>12/5/2031-19/5/2031 500-500-500, 245 000 250 000 260 000 300 000',
    '[12/5/2031-19/5/2031] [500-500-500], [245 000 250 000] [260 000 300 000]',
  ],
  [
    '<p>01.05.31 - 07.05.31 1/2 - 0 - 1/2, 01.05.2031-07.05.2031 1/2-0-1 1/2',
    '[01.05.31 - 07.05.31] [1/2 - 0 - 1/2], [01.05.2031-07.05.2031] [1/2-0-1 1/2]',
  ],
  ['<p>01.05.2031 100 - 100 - 100 - 100', '01.05.2031 [100 - 100 - 100 - 100]'],
  [
    '<p>01.05.2031 - 14.05.2031 - 1 - 0 - 1, 1000-0-0-1000, 500-0-0-2000 mg',
    '[01.05.2031 - 14.05.2031] - [1 - 0 - 1], [1000-0-0-1000], [500-0-0-2000] mg',
  ],
  ['<p>01/05 - 07/05 500 - 500 - 500 - 500, RR 120 / 80', '[01/05 - 07/05] [500 - 500 - 500 - 500], RR [120 / 80]'],
  ['<p>12 500-13 400-11 200-10 800-9 700', '[12 500-13 400-11 200-10 800]-[9 700]'],
  [
    '<p>50/1 000 mg, 12,5/1 000 mg, 850/1 500 ml, 5/100 000, 19/10 500',
    '[50/1 000] mg, [12,5/1 000] mg, [850/1 500] ml, [5/100 000], 19/10 500',
  ],
  [
    '<p>12-14.05.2031, 01.05-07.05.2031, 14.-16.05.2031, 5～10mg, 2031/05/14 - 1 - 0 - 1',
    '[12-14.05.2031], [01.05-07.05.2031], [14.-16.05.2031], [5～10]mg, 2031/05/14 - [1 - 0 - 1]',
  ],
  ['<p>T-Score –2,5, Bilanz –1 500 ml, 1‐0‐1, 5 –10', 'T-Score [–2,5], Bilanz [–1 500] ml, [1‐0‐1], 5 [–10]'],
  ['<li>12 500 units, 1\u2009245\u2009000.5/µl</li>', '[12 500] units, [1\u2009245\u2009000.5]/µl'],
  ['50 mg 100 ml, 4 times, 17.25, -5, T-2031', '50 mg 100 ml, 4 times, 17.25, -5, T-2031'],
  ['<p>錠２５０ｍｇ、０．５ｍｇ、１－０－１、５錠', '錠[２５０]ｍｇ、[０．５]ｍｇ、[１－０－１]、５錠'],
  [
    '<p>用量：２５０ｍｇ，1-0-1, 0．5 ml, Plaquettes:250 000/mm3',
    '用量：[２５０]ｍｇ，[1-0-1], [0．5] ml, Plaquettes:[250 000]/mm3',
  ],
  ['<p>١ - ٠ - ١، ١٢ ٥٠٠', '[١ - ٠ - ١]، [١٢ ٥٠٠]'],
  ['1-1-1-0-1-1-0 from 2031-05-14 150-0-150-0', '[1-1-1-0-1-1-0] from [2031-05-14] [150-0-150-0]'],
  // Long lines of it are broken on paper.
  [`${TABLE}<pre>1-0-1  12 500</pre>`, '[1-0-1]  [12 500]'],
  // One dose of a plan is bold, as it has changed.
  [
    '<p>1-0-<b>2</b>, 12 <b>500<img></b>; <i>½</i>-0-<a>1</a></p><p>1-0-</p>5',
    '[1-0-][+2], [12 ][+500]; [½][+-0-][+1][1-0]-5',
  ],
  [
    '<p style="font-size: 48pt">12 500-13 400, 245 000</p><p><b style="font-size: 48pt">Now</b> 245 000',
    '[12 500]-[13 400], 245 000Now [245 000]',
  ],
  ['<p style="font-size: 24pt">1 - 0 - 1 - 1, 12 – 10 – 12 – 14', '[1 - 0 - 1 - 1], [12 – 10 – 12 – 14]'],
  ['<style>a { margin: 0 100px }</style>', 'a { margin: 0 100px }'],
  ['<p>1.2.840.113619.2.55.3.283111.5-1</p>', '1.2.840.113619.2.55.3.283111.5-1'],
])('in %s each number stands in one line, unless it is longer than a phone is wide', (html, expected) => {
  const text = document.createElement('div')
  text.innerHTML = html
  // The second run must change nothing: it finds the same numbers again, but skips texts that are
  // already within a span.
  for (let i = 0; i < 2; i++) keepNumbersWhole(text)
  // The list is fixed when it is made, so spans can be replaced while it is walked.
  for (const whole of text.querySelectorAll('.wholeNumber')) {
    // In "1-0-<b>2</b>" the number starts at 0, but the bold text only at 4, so its span carries
    // the second class and shows as "[+2]".
    const mark = whole.matches('.joinedNumber') ? '+' : ''
    whole.replaceWith(`[${mark}${whole.textContent}]`)
  }
  expect(text.textContent).toBe(expected)
})

test('a row of digits without an end holds nothing up', () => {
  const text = document.createElement('p')
  // One run of digits, then long chains with each kind of separator: an expression that tries
  // every split again would take time that grows with the square of the length.
  text.textContent = `${'1'.repeat(200_000)} ${'1 '.repeat(100_000)}${'1.'.repeat(100_000)}${'1-'.repeat(100_000)}${'1 - '.repeat(10_000)}`
  const start = process.cpuUsage() // the clock also tells how busy the machine is
  keepNumbersWhole(text)
  // Usage is counted in microseconds, so this allows two seconds.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
})

test('numbers within many blocks from the right hold nothing up', () => {
  const text = document.createElement('div')
  // No div closes before the end, so 500 lie in each other around some 98,000 characters. Reading
  // all of the text once per level would mean 49 million steps.
  text.innerHTML = `${'<div dir="rtl">1'.repeat(500)} ${'1 '.repeat(49_000)}a${'</div>'.repeat(500)}`
  const start = process.cpuUsage()
  // Only the time counts here; what gets marked is not looked at.
  markParts(text)
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
})
