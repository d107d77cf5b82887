/** What nobody sees and texts bring along: from documents (a hyphen at the end of a line), from pages, half an emoji. */
const UNSEEN = ['\ufffe', '\u0002', '\u00ad', '\u200b', '\ufeff', '\u2060', '\ud83d']

const range = (length: number) => Array.from({ length }, (_, i) => i)
const cells = (texts: readonly (string | number)[], tag = 'td') =>
  `<tr>${texts.map(text => `<${tag}>${text}</${tag}>`).join('')}</tr>`

const VALUES = 'Quick Potassium Sodium Thrombocytes Leukocytes Creatinine Urea Bilirubin Lipase Glucose Albumin'.split(
  ' ',
)
const ROMAN = 'I II III IV V VI VII VIII IX X XI XII XIII XIV XV XVI XVII XVIII'.split(' ')

/** `points`: the numbers of its lists, as they are read. `drawn`: lines that no font of a document has. */
type Letter = { html: string; points?: string[]; drawn?: string[] }

/** As clinics write them. */
const LETTERS: Letter[] = [
  {
    html: `<table><caption>Laboratory until 3 May</caption>${cells(['Date', ...VALUES], 'th')}${range(5)
      .map(i => cells([`0${i + 1}.05.`, ...VALUES.map((_, k) => (1000.55 + 111.1 * k + i).toFixed(2))]))
      .join('')}${cells(['Trend', '↑17.25'])}</table>`,
    drawn: ['↑17.25'],
  },
  {
    html: `<p>Medication</p><table>${cells(['Metoprolol 47.5 mg', '1-0-1', 'RR 120/80'])}${cells(['Ramipril 2.5 mg', '1-0-0'])}${cells(['Until 14.05.2031', '2.5 mg → 5 mg'])}</table>`,
    drawn: ['2.5 mg → 5 mg'],
  },
  {
    // As office programs lay out a letter.
    html: `<table><tbody><tr><td style="width: 30%"><p>Ward 12</p></td><td>${range(40)
      .map(i => `<p>Day ${i + 1}: ${20500 + i} units, then ${i + 1}.25 mg at 08:15</p>`)
      .join('')}<p>5 mg → 10 mg</p></td></tr></tbody></table>`,
    drawn: ['5 mg → 10 mg'],
  },
  {
    html: `<ol>${range(104)
      .map(i => `<li>Finding of ${i + 2} mm</li>`)
      .join('')}</ol>`,
    points: range(104).map(i => `${i + 1}.`),
  },
  {
    html: `<ol type="I">${ROMAN.map(() => '<li>Segment</li>').join('')}</ol>`,
    points: ROMAN.map(point => `${point}.`),
  },
  {
    html: '<ol start="1998"><li>Stent<ol type="a"><li>4 mm<ul><li>left<ol><li>20500 units of heparin</li></ol></li></ul></li></ol></li><li value="2024">Bypass</li></ol>',
    points: ['1998.', 'a.', '•', '1.', '2024.'],
  },
  {
    // Its second part stands on the next page.
    html: `<ul><li>Heparin → see below<ul style="list-style-type: none"><li>${'<br>'.repeat(60)}</li><li>20.5 mg</li></ul></li></ul>`,
    points: ['•', '', ''],
    drawn: ['Heparin → see below', '20.5 mg'],
  },
  {
    html: `<pre>${range(4)
      .map(i => VALUES.map((name, k) => `${name.slice(0, 4)} ${100 + 10 * k + i}`).join('   '))
      .join('\n')}</pre>`,
  },
  {
    html: `<table>${cells(['Guideline', `<a href="https://example.org/">https://example.org/${'guideline-2031/'.repeat(12)}</a>`, '17.25 mg'])}</table>`,
  },
  {
    html: '<p>Héparine 5\u202f000\u202fUI à 3:05\u202fPM, 1\u00a0000\u2009ml; 10<sup>9</sup>/l; <s>15 mg</s> <b>12,5 mg</b></p>',
  },
  {
    // Columns that only blanks keep apart, as in a pasted text.
    html: '<p>Ramipril\u00a0\u00a0 1-0-1\u00a0\u00a0 10 days</p>',
  },
  {
    // A quoted mail, as wide as the sheet.
    html: `<blockquote dir="ltr"><table>${cells(VALUES.slice(0, 9), 'th')}${cells(range(9).map(i => (30_000.25 + i).toFixed(2)))}</table></blockquote>`,
  },
  {
    html: `<blockquote>${'<blockquote>'.repeat(6)}<p>Thrombocytes 245000/µl, Größe 1,85 m</p>${'</blockquote>'.repeat(7)}`,
  },
  {
    html: [
      ...[
        'Nimm täglich 20 Tropfen.',
        'Prenez 20 gouttes par jour.',
        'Tome 20 gotas al día.',
        'Prenda 20 gocce al giorno.',
      ],
      ...[
        'Tome 20 gotas por dia, à noite.',
        'Принимайте 20 капель в день.',
        'Günde 20 damla alın.',
        'Λήψη 20 σταγόνων.',
      ],
      ...['تناول 20 قطرة يومياً', '毎日 20 滴を服用してください。'],
    ]
      .map(line => `<p>${line}</p>`)
      .join(''),
    drawn: ['تناول 20 قطرة يومياً', '毎日 20 滴を服用してください。'],
  },
  {
    html: '<p dir="rtl">Metoprolol 5-10 mg</p><p>Reflux ✓ 👩‍⚕️ 20 mg</p>',
    drawn: ['Metoprolol 5-10 mg', 'Reflux ✓ 👩‍⚕️ 20 mg'],
  },
]

/** All of them in one text, an unseen character in each. */
export const LETTER_HTML = LETTERS.map(
  ({ html }, i) => `${html}<p>Letter${UNSEEN[i % UNSEEN.length]} ${i + 1}</p>`,
).join('')
export const POINTS = LETTERS.flatMap(({ points = [] }) => points)
export const DRAWN = LETTERS.flatMap(({ drawn = [] }) => drawn)

const UNREAD = /(?!\s)\p{Cc}|[\u00ad\u200b\u2060\ufeff\ufffd-\uffff]|\p{Cs}/gu

/** Without blanks, and what nobody sees. */
export const tidy = (text: string) => text.replace(UNREAD, '').replace(/\s/g, '')

/** Its words and numbers, whatever their order. */
export const listWords = (text: string) =>
  text
    .replace(UNREAD, '')
    .normalize('NFKC')
    .match(/\d[\d.,:/-]*\d|\d|\p{L}+/gu)!
    .sort()
