/*
 * Checks how a structured report gets from DICOM bytes to the page. Most tests build a report from
 * elements, write it as a file, parse and flatten it, and compare the texts of the rendered
 * article with the expected lines. Two of the later ones stop at the flattener, as they are about
 * the number of rows and about copying. The reports beyond the limit for long content check first
 * that a part is there, then wait for the rest.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { DicomParserService } from 'src/imaging/files/dicom-parser-service'
import { DicomSrFlattener } from 'src/imaging/reports/dicom-sr-flattener'
import { DICOM_TAGS } from 'src/imaging/files/dicom-tags'
import { type DicomElements, writeDicom } from 'src/imaging/files/test-dicom'
import type { SrNode } from 'src/imaging/reports/sr-document'
import { content, REPORT } from 'src/imaging/reports/test-report'
import type { SessionStore } from 'src/stores/session/session-store'
import { SessionContext } from 'src/components/contexts'
import { DicomSrContent } from './DicomSrContent'

afterEach(cleanup)

/**
 * Takes the whole way from elements to the page. The session is cast from the one setting that the
 * component reads, so a component that reads more of it needs more here.
 */
async function show(report: DicomElements, oUse24HourTime = true) {
  const service = new DicomParserService()
  await service.parse(new Blob([writeDicom(report)]))
  const session = { userSettingsStore: { oUse24HourTime } } as SessionStore
  render(
    <SessionContext value={session}>
      <DicomSrContent {...DicomSrFlattener.flatten(service.parseSR())!} fontScale={2} />
    </SessionContext>,
  )
  const article = screen.getByRole('article')
  // Selectors run from the article. ':scope > div' takes its direct children, which are the lines
  // of a short report but the parts of a long one.
  const read = (selector: string) => Array.from(article.querySelectorAll(selector), line => line.textContent)
  return { article, head: read('dl > div'), lines: read(':scope > div') }
}

test('a report reads as a document, with its words as they are', async () => {
  const { article, head, lines } = await show(REPORT)
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('content.descriptions.sr_comprehensive')
  // Label and value run together, since textContent puts nothing between dt and dd. The labels are
  // translation keys.
  expect(head).toEqual([
    'content.descriptions.sr_completion_flagPARTIAL — Dictated',
    'content.descriptions.sr_verification_flagVERIFIED',
    'content.descriptions.sr_verifying_observers03.01.2024 — Dr Ayşe Çelik, Nordhafen',
    'Südklinik',
    'content.descriptions.sr_content_date_time02.01.2024, 14:11:12',
  ])
  // The tags around 'Kein' are expected as letters: markup in a report must stay text and not
  // become elements. The empty string is a blank line.
  expect(lines).toEqual([
    'CT thorax',
    ...['Finding:', '<b>Kein</b> Befund'],
    ...['Whole report:', 'Lung:', '2 nodules', 'clear', '', 'Heart:', 'Bones:', 'well'],
    ...['Site:', 'Верхняя доля', 'Nowhere:'],
    ...['Length:', '12.5 mm', '02.01.2024, 12:00:00', 'Volume:', 'Not measured', 'Weight:'],
    ...['Image:', '1.2.3', 'No image:', 'Object:', '1.2.3'],
    ...['Author:', '太郎 山田', 'Day:', '31.12.2023', 'Hour:', '07:05:00', 'Some time:', 'noon'],
    ...['Moment:', '02.01.2024, 23:59:59', 'Reference:', '1.2.9', 'Outline:'],
  ])
  // The comparison above sees texts alone, so the bold ones are looked up by their element.
  const bold = Array.from(article.querySelectorAll('b'), ({ textContent }) => textContent)
  expect(bold).toEqual(expect.arrayContaining(['Lung:', 'clear', 'Heart:', 'Bones:']))
  expect(bold).not.toContain('well')
})

test('a date of which only the year or the month is known is there', async () => {
  // Each text is both the name and the value, so it comes back twice: '202402:' as the label, then
  // '02.2024' as the date. What can't be read as a date stays as it was written.
  const moments = ['202402', '2023', 'last spring'].map(text =>
    content('DATETIME', text, { [DICOM_TAGS.SR_DATE_TIME]: ['DT', text] }),
  )
  // This item has no value of its own; the time of its observation is what follows the label.
  const observed: DicomElements = { [DICOM_TAGS.SR_OBSERVATION_DATE_TIME]: ['DT', '202211'] }
  const { lines } = await show(content('CONTAINER', 'History', {}, [...moments, content('NUM', 'Weight', observed)]))
  const dates = ['202402:', '02.2024', '2023:', '2023', 'last spring:', 'last spring']
  expect(lines).toEqual(['History', ...dates, 'Weight:', '11.2022'])
})

test('headings lie ever deeper, and nobody hides an unknown kind of report', async () => {
  // Eight containers inside one another, two more than there are heading levels in HTML.
  const nest = (depth: number): DicomElements =>
    content('CONTAINER', `Level ${depth}`, {}, depth < 8 ? [nest(depth + 1)] : [])
  await show({ ...nest(1), [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.3'] })
  const [title, ...headings] = screen.getAllByRole('heading')
  expect(title.textContent).toBe('content.descriptions.sr_unknown')
  // The indent is 16 pixels for each depth after the first: levels 1 and 2 start at 0, level 3 at
  // 16, level 8 at 96. The level in the data stops at 6 while the indent goes on growing.
  expect(
    headings.map(heading => [
      heading.textContent,
      heading.dataset.level,
      Number.parseInt(heading.parentElement!.style.marginInlineStart, 10),
    ]),
  ).toEqual([0, 0, 16, 32, 48, 64, 80, 96].map((indent, i) => [`Level ${i + 1}`, `${Math.min(i + 1, 6)}`, indent]))
})

test('the clock is the one that the user has chosen', async () => {
  // The same moments as in the first test: 07:05:00 and 23:59:59 there. The clock changes, the
  // order of day and month does not.
  const { lines } = await show(REPORT, false)
  expect(lines).toEqual(expect.arrayContaining(['7:05:00 AM', '02.01.2024, 11:59:59 PM']))
})

test('a long report comes in parts, with all of its lines', async () => {
  // A row counts as 1 plus a hundredth of its letters, so 6000 findings come to more than 6000
  // lines, over the limit of 5000 that keeps a report whole.
  const findings = Array.from({ length: 6000 }, (_, i) => content('CONTAINER', `Finding ${i}`))
  const { article, lines } = await show({ ...REPORT, ...content('CONTAINER', 'CT thorax', {}, findings) })
  // These are the parts and the mark at their end, not the findings.
  expect(lines.length).toBeLessThan(100)
  const read = () => Array.from(article.querySelectorAll('[dir=auto]'), line => line.textContent)
  // Ten parts of about 180 rows are there at first, some 1800 rows. The others follow by timer,
  // hence the wait below.
  expect(read().length).toBeLessThan(3000)
  await waitFor(() => expect(read()).toEqual(['CT thorax', ...findings.map((_, i) => `Finding ${i}`)]))
})

test('a report of long texts comes in parts, too', async () => {
  // Few rows but many letters: a text of 10,000 letters counts as about 101 lines, so 60 of them
  // pass the limit although there are just 121 rows.
  const texts = Array.from({ length: 60 }, (_, i) => `${i} ${'a'.repeat(10_000)}`)
  const items = texts.map(text => content('TEXT', 'Finding', { [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', text] }))
  const { article } = await show({ ...REPORT, ...content('CONTAINER', 'CT thorax', {}, items) })
  const read = () => Array.from(article.querySelectorAll('[dir=auto]'), line => line.textContent)
  // A part is full after two such texts, so the first ten parts hold about 41 rows.
  expect(read().length).toBeLessThan(60)
  await waitFor(() => expect(read()).toEqual(['CT thorax', ...texts.flatMap(text => ['Finding:', text])]))
})

test('a text of a million lines is read, too', async () => {
  // Stops at the flattener and draws nothing. Handing this many rows to one call as separate
  // arguments, as push(...rows) does, could exceed what the engine takes.
  const text = content('TEXT', 'Report', { [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', 'a\n'.repeat(1e6)] })
  const service = new DicomParserService()
  await service.parse(new Blob([writeDicom({ ...REPORT, ...content('CONTAINER', 'CT thorax', {}, [text]) })]))
  expect(DicomSrFlattener.flatten(service.parseSR())!.content.length).toBeGreaterThan(1e6)
})

test('a text that lies deep in a report is not copied from level to level', () => {
  const item = (valueType: string, value: string, children: SrNode[]): SrNode => ({
    ...{ valueType, value, children },
    ...{ relationshipType: 'ROOT', conceptName: null, observationDateTime: null },
  })
  let report = item('TEXT', 'a\nb', [])
  // Wraps the text in 100 containers without a name or a value. They add no rows, so the first row
  // is the text's own, at depth 100.
  for (let level = 0; level < 100; level++) report = item('CONTAINER', '', [report])
  const flatten = vi.spyOn(DicomSrFlattener, 'flattenNode')
  const rows = DicomSrFlattener.flattenNode(report, 0, 1)
  // A set compares arrays by identity: a size of 1 means that the recorded calls all returned the
  // very same list.
  const lists = new Set(flatten.mock.results.map(({ value }) => value))
  flatten.mockRestore()
  expect(rows.at(0)).toEqual({ type: 'bold', text: 'a', depth: 100 })
  expect(lists.size).toBe(1)
})
