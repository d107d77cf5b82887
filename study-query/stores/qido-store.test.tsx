/*
 * Plays searches and openings through the whole page against an archive made of one function,
 * which gets each request's address and gives the answer. A test submits a form, turns pages or
 * selects studies, then reads the stores, the notices and, by `listOpened`, what went to the
 * viewer. Notices are mocked, and their calls are cleared after each test, so counts begin at
 * zero. Many tests leave a promise unawaited on purpose, because something has to happen while the
 * request or the opening is still under way.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as notices from '../notices'
import { getFormState } from '../search/form-state'
import { mapToQidoEntity } from '../search/qido-entity'
import { buildSeriesMetadata, getInstanceUrl } from './study-loader-store'
import { json, openTestPage, SERVER, study } from './test-page'

vi.mock('../notices', () => ({
  dismissNotices: vi.fn(),
  notifyInfo: vi.fn(),
  notifyError: vi.fn(),
  notifyWaiting: vi.fn(() => () => undefined),
}))

const { values: FORM } = getFormState(null)
/**
 * `first` shifts the UIDs so that pages can be told apart: `studies(30, 100)` runs from 1.100 to
 * 1.129.
 */
const studies = (count: number, first = 0) => Array.from({ length: count }, (_, i) => study(`1.${first + i}`))
/**
 * Pages hold thirty studies. A missing offset reads as 0 and gives page 1, an offset of 30 gives
 * page 2.
 */
const getPage = (url: URL) => Number(url.searchParams.get('offset')) / 30 + 1

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  vi.clearAllMocks()
  vi.useRealTimers()
})

it('without a total a full page may have a next one, and an empty next page ends it', async () => {
  // Pages 1 and 2 are full and begin at 1.100 and 1.200. From page 3 on there is nothing.
  const { qidoStore } = openTestPage(url =>
    getPage(url) < 3 ? json(studies(30, getPage(url) * 100)) : new Response(null, { status: 204 }),
  ).root
  await qidoStore.submitForm(FORM, null)
  expect([qidoStore.oIsTotalKnown, qidoStore.cHasNextPage]).toEqual([false, true])
  await qidoStore.goToPage(2)
  await qidoStore.goToPage(3)
  const { oCurrentPage, oTotalCount, cHasNextPage, oBusy, oEntities } = qidoStore
  // Page 3 was empty, so the store stays on page 2 with its studies, and the total is now known: 2
  // × 30 = 60.
  expect([oCurrentPage, oTotalCount, cHasNextPage, oBusy, oEntities[0].studyInstanceUid]).toEqual([
    2,
    60,
    false,
    false,
    '1.200',
  ])
  // The empty page is an end, not a search without results, so nobody is told that nothing was
  // found.
  expect(notices.notifyInfo).not.toHaveBeenCalled()
})

it('an archive that has lost its place on the second page is asked from the beginning', async () => {
  // Any offset but 0 gets an empty list, while the limit is obeyed. Later pages can be had only by
  // asking for more from the start and cutting off the front.
  const { qidoStore } = openTestPage(({ searchParams }) =>
    json(Number(searchParams.get('offset')) ? [] : studies(70).slice(0, Number(searchParams.get('limit')))),
  ).root
  await qidoStore.submitForm(FORM, null)
  await qidoStore.goToPage(2)
  // Taken down before page 3 replaces the entities.
  const second = [qidoStore.oEntities[0].studyInstanceUid, qidoStore.oEntities.length, qidoStore.cHasNextPage]
  await qidoStore.goToPage(3)
  // Page 2 begins at 1.30 although no offset led there. Page 3 holds the remaining 70 − 60 = 10,
  // which also settles the total.
  expect([...second, qidoStore.oEntities.length, qidoStore.oTotalCount]).toEqual(['1.30', 30, true, 10, 70])
})

it('columns are asked for by their tags, and no more where an archive refuses that', async () => {
  const asked: string[][] = []
  const { qidoStore } = openTestPage(({ searchParams }) => {
    const fields = searchParams.getAll('includefield')
    asked.push(fields)
    // Refuses each request that names a column beside the first field, as an archive may that
    // knows only `all`.
    return fields.length > 1 ? new Response('', { status: 400 }) : json(studies(30))
  }).root
  await qidoStore.submitForm(FORM, null)
  await qidoStore.goToPage(2)
  // The first request names columns and is refused, the second repeats it with `all` alone. Page 2
  // makes only one request: the refusal is remembered.
  expect(asked.map(fields => [fields[0], fields.includes('00081030')])).toEqual([
    ['all', true],
    ['all', false],
    ['all', false],
  ])
  expect([qidoStore.oEntities.length, qidoStore.oCurrentPage]).toEqual([30, 2])
})

it('an archive that says how many are left has that many pages', async () => {
  // The first page's 30 and the 45 still left make 75, which is three pages.
  const Warning = '299 a "there are 45 Additional Results that can be requested"'
  const { qidoStore } = openTestPage(url => json(studies(30, getPage(url) * 100), { Warning })).root
  await qidoStore.submitForm(FORM, null)
  const pages = [qidoStore.oTotalCount, qidoStore.cHasNextPage]
  await qidoStore.goToPage(2)
  pages.push(qidoStore.cHasNextPage)
  await qidoStore.goToPage(3)
  // Each page repeats the warning, but the total stays as the first page gave it. Counted anew on
  // page 3 it would be 60 + 30 + 45 = 135.
  expect([...pages, qidoStore.oTotalCount, qidoStore.cHasNextPage]).toEqual([75, true, true, 75, false])
})

it('an archive that knows no pages is shown in pages all the same', async () => {
  // The whole list comes whatever page is asked for, with two entries at its end that are no
  // studies.
  const { qidoStore } = openTestPage(() => json([...studies(36), {}, null])).root
  await qidoStore.submitForm(FORM, null)
  await qidoStore.goToPage(2)
  // `null` is dropped, while `{}` counts towards the total of 37 but gives no row. Page 2
  // therefore shows 36 − 30 = 6.
  expect([qidoStore.oEntities.length, qidoStore.oTotalCount, qidoStore.cHasNextPage]).toEqual([6, 37, false])
})

// The last column is the fault, and null means that the archive answered properly but had nothing.
// An empty body belongs there too, while JSON that is not a list counts as a wrong kind of answer.
it.each<[string, () => Response, string | null]>([
  ['204', () => new Response(null, { status: 204 }), null],
  ['an empty list', () => json([]), null],
  ['an empty answer', () => new Response(''), null],
  ['401', () => new Response('', { status: 401 }), 'login_refused'],
  ['404', () => new Response('', { status: 404 }), 'not_found'],
  ['500', () => new Response('', { status: 500 }), 'failed'],
  ['broken JSON', () => new Response('[{'), 'not_dicom'],
  ['an error as JSON', () => json({ error: 'database' }), 'not_dicom'],
  [
    'no connection',
    () => {
      // This is how `fetch` reports a missing connection: by rejecting, without any status.
      throw new TypeError('Failed to fetch')
    },
    'unreachable',
  ],
])('%s ends the search and says what it was', async (_, answer, fault) => {
  const { qidoStore } = openTestPage(() => answer()).root
  await qidoStore.submitForm(FORM, null)
  expect([qidoStore.oBusy, qidoStore.oEntities.length]).toEqual([false, 0])
  // A new form asks for X-rays only: nobody may read that somebody has no studies at all.
  expect(qidoStore.oOutcome).toMatchObject({ server: fault ? 'A' : 'A · CR', error: fault && { fault } })
  // Exactly one notice each time: an information when nothing was found, an error when the search
  // failed.
  expect([notices.notifyInfo, notices.notifyError].map(notify => vi.mocked(notify).mock.calls.length)).toEqual(
    fault ? [0, 1] : [1, 0],
  )
})

it('what was found and chosen stays when another page does not come', async () => {
  const { qidoStore } = openTestPage(url =>
    getPage(url) === 1 ? json(studies(30)) : new Response('', { status: 503 }),
  ).root
  await qidoStore.submitForm(FORM, null)
  // The selection goes by study UID and not by row, so it can outlast a change of page.
  qidoStore.applySelection({ '1.3': true })
  await qidoStore.goToPage(2)
  const { oCurrentPage, oEntities, oSelectionOrderedUids, oBusy } = qidoStore
  // The page number moves only with a page that has arrived: after the 503 it is still 1, beside
  // the thirty studies that belong to it.
  expect([oCurrentPage, oEntities.length, oSelectionOrderedUids, oBusy]).toEqual([1, 30, ['1.3'], false])
  expect(vi.mocked(notices.notifyError).mock.calls[0][1]).toContain('503')
})

it('of two searches the later one counts, also when its answer comes first', async () => {
  // Holds each request's answer back, so that the test decides which comes first.
  const answers: ((response: Response) => void)[] = []
  const { qidoStore } = openTestPage(() => new Promise(resolve => answers.push(resolve))).root
  const first = qidoStore.submitForm(FORM, null)
  const second = qidoStore.submitForm(FORM, null)
  // The requests go out some time after `submitForm` is called, so there is nothing to answer
  // until both are here.
  await vi.waitUntil(() => answers.length === 2)
  answers[1](json([study('new')]))
  await second
  // The overtaken search gets its answer last. Were it not dropped, `old` would replace `new`.
  answers[0](json([study('old')]))
  await first
  expect(qidoStore.oEntities.map(({ studyInstanceUid }) => studyInstanceUid)).toEqual(['new'])
})

// The id stays the same in the second and third case, so comparing ids alone would not notice the
// change.
it.each<[string, Partial<typeof SERVER> | null]>([
  ['is deleted', null],
  ['gets another address', { url: 'https://b.example' }],
  ['gets another login', { username: 'x', password: 'y' }],
])('the results go when the archive %s, also those that are on their way', async (_, change) => {
  // The executor of a promise runs at once, so the function is set before anybody calls it.
  let sendNextPage!: (response: Response) => void
  const nextPage = new Promise<Response>(resolve => (sendNextPage = resolve))
  const page = openTestPage(url => (getPage(url) === 1 ? json(studies(30)) : nextPage))
  const { qidoStore, settingsStore } = page.root
  await qidoStore.submitForm(FORM, null)
  const late = qidoStore.goToPage(2)
  settingsStore.setPacsServers(change ? [{ ...SERVER, ...change }] : [])
  // The second page arrives after the archive has changed. It belongs to the former one and must
  // not fill the list again.
  sendNextPage(json(studies(6, 30)))
  await late
  expect([qidoStore.oEntities, qidoStore.oBusy, qidoStore.cHasNextPage]).toEqual([[], false, false])
})

it('a login goes to its own archive only, in any letters, and is asked for once', async () => {
  // Notes host and authorization of each request, in order.
  const sent: [string, string | null][] = []
  const other = { ...SERVER, id: 'b', url: 'https://b.example' }
  const page = openTestPage(
    (url, authorization) => {
      sent.push([url.host, authorization])
      return json(studies(1))
    },
    [{ ...SERVER, username: 'айзюрФ', password: 'üp' }, other],
  )
  const { qidoStore, settingsStore } = page.root
  const search = qidoStore.submitForm(FORM, null)
  // The search waits for its login, so awaiting it before this answer would never end.
  page.answerCredentials()
  await search
  // Nobody answers for credentials this time: the search ends only because the login is still
  // known.
  await qidoStore.submitForm(FORM, null)
  settingsStore.setActivePacsId('b')
  await qidoStore.submitForm(FORM, null)
  // The test's host turns letters round, so the stored name and password come back reversed. The
  // header carries their UTF-8 bytes in base64, where `btoa` alone would fail on Cyrillic letters.
  const basic = `Basic ${Buffer.from('Фрюзйа:pü').toString('base64')}`
  // The last request has no header: the second archive has no login and must not get the first
  // one's.
  expect(sent).toEqual([
    ['a.example', basic],
    ['a.example', basic],
    ['b.example', null],
  ])
})

it('behind a proxy that keeps back why, a login comes first among what may be wrong', async () => {
  const page = openTestPage(
    () => Promise.reject(new TypeError('Failed to fetch')),
    [{ ...SERVER, username: 'u', password: 'p' }],
  )
  const search = page.root.qidoStore.submitForm(FORM, null)
  page.answerCredentials()
  await search
  // Without a login the same failure is plain `unreachable`. A rejected `fetch` has no status, so
  // a refused login cannot be ruled out here.
  expect(page.root.qidoStore.oOutcome?.error?.fault).toBe('unreachable_login')
})

it('a login that a browser has forgotten is asked for again, not called wrong', async () => {
  const page = openTestPage(() => new Response('', { status: 401 }), [{ ...SERVER, username: 'u', password: 'p' }])
  const { qidoStore, iframeComStore } = page.root
  vi.spyOn(iframeComStore, 'decryptCredentials').mockRejectedValue(new Error('The host cannot read it'))
  await qidoStore.submitForm(FORM, null)
  // A 401 alone would be `login_refused`. Here the host could not read the login, so the user has
  // to enter it again rather than doubt it.
  expect(qidoStore.oOutcome?.error?.fault).toBe('login_lost')
})

/**
 * One series for every study, so equal series UIDs also occur in different studies.
 */
const SERIES = [{ '0020000E': { Value: ['s'] } }]
/**
 * Chooses by the end of the path: series, then instances, and studies for the rest. The first page
 * is full with 1.29 as its last study, so that a second page exists, which holds 1.99 of another
 * patient.
 */
const answerImages = (url: URL) => {
  if (url.pathname.endsWith('/series')) return json(SERIES)
  return url.pathname.endsWith('/instances')
    ? json([
        {
          '00080018': { Value: ['i'] },
          '00081190': { Value: ['http://evil.example/i'] },
          '00280008': { Value: ['50'] },
        },
      ])
    : json(getPage(url) === 1 ? [...studies(29), study('1.29', 'p1', 'Roe')] : [study('1.99', 'p2', 'Poe')])
}

async function chooseTwoPatients() {
  const page = openTestPage(answerImages)
  const { qidoStore } = page.root
  await qidoStore.submitForm(FORM, null)
  qidoStore.applySelection({ '1.29': true })
  await qidoStore.goToPage(2)
  // A selection replaces the one before, so the study from page 1 has to be named again although
  // its row is no longer shown.
  qidoStore.applySelection({ '1.29': true, '1.99': true })
  return { ...page, qidoStore }
}

it('two patients from different pages are announced, and each image keeps its own name', async () => {
  vi.useFakeTimers()
  const { qidoStore, listOpened } = await chooseTwoPatients()
  // Not awaited: with two patients the opening pauses so that they can be read and the opening
  // stopped.
  const opening = qidoStore.openStudyInQuorl('1.99')
  expect(qidoStore.oOpeningPatients).toEqual(['Roe · p1', 'Poe · p2'])
  // Just short of three seconds nothing may have opened. The next step passes that mark.
  await vi.advanceTimersByTimeAsync(2900)
  expect(listOpened()).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  await opening
  const [{ data }] = listOpened()
  // Both series are called `s`. They don't collide because the data is keyed by study first.
  const series = Object.values(data).map((map: any) => map.s)
  expect(series.map(({ metadata }) => [metadata.patientName, metadata.studyId, metadata.seriesLength])).toEqual([
    ['Roe', '1.29', 50],
    ['Poe', '1.99', 50],
  ])
  // The address that the archive gave would have got the login.
  expect(series[0].items).toEqual([{ url: `${SERVER.url}/studies/1.29/series/s/instances/i`, numberOfFrames: 50 }])
})

// The patient number alone doesn't make a person. In the first case the names differ, in the
// second the birth dates, which are then added to the text. In the last one only one study has a
// birth date: that is no contradiction, so it stays one person and nobody is announced. The
// patterns look for the year alone, since the rest of the date may be written in several ways.
it.each([
  [
    [study('1.0', '0', 'Doe^John'), study('1.1', '0', 'Roe^Jane')],
    ['Doe, John · 0', 'Roe, Jane · 0'],
  ],
  [
    ['19400102', '20010203'].map((born, i) => ({ ...study(`1.${i}`, '0', 'Unknown'), '00100030': { Value: [born] } })),
    [expect.stringMatching(/^Unknown · 0 · .*1940/), expect.stringMatching(/^Unknown · 0 · .*2001/)],
  ],
  [[study('1.0', '7'), study('1.1', '7')], []],
  [[study('1.0', '7'), { ...study('1.1', '7'), '00100030': { Value: ['19400102'] } }], []],
])('two people with one number are two, and one person with two studies is one: %#', async (found, patients) => {
  const { qidoStore } = openTestPage(url => (url.pathname.endsWith('/studies') ? json(found) : answerImages(url))).root
  await qidoStore.submitForm(FORM, null)
  qidoStore.applySelection({ '1.0': true, '1.1': true })
  const opening = qidoStore.openStudyInQuorl('1.0')
  expect(qidoStore.oOpeningPatients).toEqual(patients)
  qidoStore.setMultiplePatientWarningId(null)
  await opening
})

it('an archive that does not decode what it is asked is searched through for whole pages', async () => {
  // Every tenth is a Müller: 40 of 400, at 0, 10, 20 and so on up to 390.
  const names = Array.from({ length: 400 }, (_, i) => (i % 10 ? 'Miller' : 'Müller'))
  const asked: string[] = []
  const { qidoStore } = openTestPage(({ search, searchParams }) => {
    // Taken from the raw query, because `searchParams` would decode it and hide what was really
    // sent.
    asked.push(/PatientName=([^&]*)/.exec(search)![1])
    // An archive that takes `%` literally finds no such name.
    if (search.includes('%')) return json([])
    // The offset is ignored, so the later matches are reached only with a larger limit.
    return json(names.map((name, i) => study(`1.${i}`, 'p', name)).slice(0, Number(searchParams.get('limit'))))
  }).root
  await qidoStore.submitForm({ ...FORM, PatientLastName: 'Müller' }, null)
  const read = () => [qidoStore.oEntities.length, qidoStore.oEntities[0].studyInstanceUid, qidoStore.cHasNextPage]
  // Page 1 holds the matches from 0 to 290. The Millers, which the wildcard lets through as well,
  // are not among the 40.
  expect([read(), qidoStore.oTotalCount]).toEqual([[30, '1.0', true], 40])
  await qidoStore.goToPage(2)
  expect(read()).toEqual([10, '1.300', false])
  // The encoded name finds nothing, and an encoded `*` finds nothing either, though it should
  // match everyone: so the archive doesn't decode. From then on `*` stands for the `ü`, and page 2
  // asks neither question again.
  expect(asked).toEqual(['M%C3%BCller*', '%2A', 'M*ller*', 'M*ller*', 'M*ller*', 'M*ller*'])
})

it('an archive that fails when it is asked whether it decodes is searched all the same', async () => {
  const { qidoStore } = openTestPage(({ search }) => {
    // Only the question whether it decodes is answered with an error.
    if (search.includes('=%2A')) return new Response('', { status: 502 })
    return json(search.includes('%') ? [] : [study('1.0', 'p', 'Müller')])
  }).root
  await qidoStore.submitForm({ ...FORM, PatientLastName: 'Müller' }, null)
  // The study can come only from a request without `%`, so the failed question neither stopped the
  // search nor was told as its outcome.
  expect([qidoStore.oEntities.length, qidoStore.oOutcome]).toEqual([1, null])
})

it('whoever does not want to see them together stops it', async () => {
  const { qidoStore, listOpened } = await chooseTwoPatients()
  const opening = qidoStore.openStudyInQuorl('1.99')
  // Called while the patients are still announced. The opening then has to end by itself, or the
  // next line would wait for ever.
  qidoStore.stopOpening()
  await opening
  expect([listOpened(), qidoStore.oMultiplePatientWarningId]).toEqual([[], null])
  // With nothing selected only the study that was pressed opens, and there is nobody to warn
  // about.
  qidoStore.applySelection({})
  await qidoStore.openStudyInQuorl('1.99')
  expect(Object.keys(listOpened()[0].data)).toEqual(['1.99'])
})

it('of two studies that are pressed one after the other only the second opens', async () => {
  const { root, listOpened } = openTestPage(answerImages)
  await root.qidoStore.submitForm(FORM, null)
  // Both start before either has finished. The first one's promise still resolves, but nothing
  // reaches the viewer from it.
  await Promise.all(['1.1', '1.2'].map(uid => root.qidoStore.openStudyInQuorl(uid)))
  expect(listOpened().map(({ data }) => Object.keys(data))).toEqual([['1.2']])
})

it('a series that cannot be listed is missed aloud, and a long list is read to its end, which not every archive tells', async () => {
  const image = (uid: string) => ({ '00080018': { Value: [uid] } })
  const { root, listOpened } = openTestPage(url => {
    if (url.pathname.endsWith('/series'))
      return json([...SERIES, { '0020000E': { Value: ['t'] }, '0008103E': { Value: ['Lung'] } }])
    // Only the list of images of series `t` fails. Series `s` has to open all the same.
    if (url.pathname.includes('/t/')) return new Response('', { status: 500 })
    if (!url.pathname.endsWith('/instances')) return json(studies(1))
    // The first request carries no offset at all. Later ones get the second image.
    const isFirst = !url.searchParams.get('offset')
    // The warning still speaks of one more image when the last has come, so reading has to end
    // although the count never falls to zero.
    return json([image(isFirst ? '1' : '2')], { Warning: '299 a "There are 1 additional results"' })
  })
  await root.qidoStore.submitForm(FORM, null)
  await root.qidoStore.openStudyInQuorl('1.0')
  const [{ data }] = listOpened()
  // The failed series is left out of the data, and the notice names it by its description.
  expect(Object.keys(data['1.0'])).toEqual(['s'])
  expect(data['1.0'].s.items).toHaveLength(2)
  expect(vi.mocked(notices.notifyError).mock.calls[0][0]).toContain('Missing series: Lung. ')
})

it('a study without series says so: the viewer still shows the one before', async () => {
  const { root, listOpened } = openTestPage(({ pathname }) =>
    pathname.endsWith('/series') ? new Response(null, { status: 204 }) : json(studies(1)),
  )
  await root.qidoStore.submitForm(FORM, null)
  await root.qidoStore.openStudyInQuorl('1.0')
  // The viewer gets the study without any series, so that it doesn't go on showing the former one
  // under a notice about this one.
  expect(listOpened()).toEqual([{ data: { '1.0': {} } }])
  expect(vi.mocked(notices.notifyError).mock.calls[0][0]).toContain('No series found')
})

it('of many series that fail for one reason one notice tells, and only a few are asked for at once', async () => {
  const waiting: (() => void)[] = []
  const series = Array.from({ length: 40 }, (_, i) => ({ '0020000E': { Value: [`s${i}`] } }))
  const { root, listOpened } = openTestPage(({ pathname }) => {
    // Study 1.1 has forty series whose lists all fail, 1.0 has one whose list is empty: two
    // different reasons.
    if (pathname.endsWith('/series')) return json(pathname.includes('/1.1/') ? series : SERIES)
    if (!pathname.endsWith('/instances')) return json(studies(2))
    if (pathname.includes('/1.0/')) return json([])
    // Keeps the requests open, so that those under way at one time can be counted.
    return new Promise(resolve => waiting.push(() => resolve(new Response('', { status: 500 }))))
  })
  await root.qidoStore.submitForm(FORM, null)
  root.qidoStore.applySelection({ '1.0': true, '1.1': true })
  const opening = root.qidoStore.openStudyInQuorl('1.1')
  await vi.waitUntil(() => waiting.length > 1)
  // One more turn of the event loop, so that whatever is sent together has arrived before it is
  // counted.
  await new Promise(resolve => setTimeout(resolve))
  const first = waiting.length
  while (listOpened().length === 0) {
    // `splice` empties the list first, so requests that follow a failure are left for the next
    // round.
    for (const fail of waiting.splice(0)) fail()
    await new Promise(resolve => setTimeout(resolve))
  }
  await opening
  // Forty at once would mean no limit. The exact number is left open.
  expect(first).toBeLessThan(20)
  const told = vi.mocked(notices.notifyError).mock.calls
  // One notice for each reason: the study without images by its patient, and the forty series by
  // their first five names and their number.
  expect(told).toEqual([
    [expect.stringContaining('No series found'), 'Doe'],
    [expect.stringContaining('Missing series: s0, s1, s2, s3, s4, … (40). '), undefined],
  ])
})

// The archive's own address is kept on the same origin, also under another path. It is built from
// the series address when the origin differs, when the address is empty, and when it lacks the
// `/pacs` in front of the same path.
it.each([
  ['https://a.example/pacs/dicom/series/s/instances/i', 'https://a.example/pacs/dicom/series/s/instances/i'],
  ['https://a.example/dicom/series/s/instances/i', 'https://a.example/pacs/dicom/series/s/instances/i'],
  ['https://a.example/wado/series/s/instances/i', 'https://a.example/wado/series/s/instances/i'],
  ['http://10.0.0.1/dicom/series/s/instances/i', 'https://a.example/pacs/dicom/series/s/instances/i'],
  ['', 'https://a.example/pacs/dicom/series/s/instances/i'],
])('an image that the archive names at "%s" is fetched from %s', (named, url) => {
  const instance = { '00080018': { Value: ['i'] }, '00081190': { Value: [named] } }
  expect(getInstanceUrl(instance, 'https://a.example/pacs/dicom/series/s')).toBe(url)
})

// The columns are the images that the archive holds, the status it ends with, and the notices
// expected. The series claims three images, so holding two makes it incomplete.
it.each([
  ['sends the rest when asked again', 3, 204, []],
  ['never sends the rest', 2, 204, ['Incomplete series: Lung']],
  ['refuses to look for more', 2, 404, ['Incomplete series: Lung']],
])('a series that is longer than its list, of an archive that %s', async (_, held, end, told) => {
  const images = Array.from({ length: held }, (__, i) => ({ '00080018': { Value: [`i${i}`] } }))
  const { root, listOpened } = openTestPage(({ pathname, searchParams }) => {
    const series = { '0020000E': { Value: ['s'] }, '0008103E': { Value: ['Lung'] }, '00201209': { Value: [3] } }
    if (pathname.endsWith('/series')) return json([series])
    if (!pathname.endsWith('/instances')) return json(studies(1))
    // Refuses named columns here as well, so each list of images has to manage without them.
    if (searchParams.has('includefield')) return new Response('', { status: 400 })
    const offset = Number(searchParams.get('offset'))
    // Gives two images at most, with no warning that there are more. Only the series' own number
    // leads to the request from offset 2.
    return offset < held ? json(images.slice(offset, offset + 2)) : new Response(null, { status: end })
  })
  await root.qidoStore.submitForm(FORM, null)
  await root.qidoStore.openStudyInQuorl('1.0')
  // An incomplete series still opens with what has come.
  expect(listOpened()[0].data['1.0'].s.items).toHaveLength(held)
  const spoken = vi.mocked(notices.notifyError).mock.calls.map(([text]) => text)
  expect(spoken).toEqual(told.map(text => expect.stringContaining(text)))
})

/**
 * One row with both a series and an image UID, so that it can answer either list.
 */
const PART = [{ ...SERIES[0], '00080018': { Value: ['i'] } }]

it.each([
  ['sends the same part again', () => json(PART)],
  ['has no more then', () => new Response(null, { status: 204 })],
])('what an archive names and never sends is told, also where no series knows its length: it %s', async (_, end) => {
  const Warning = '299 a "There are 1 additional results"'
  const { root, listOpened } = openTestPage(({ pathname, searchParams }) => {
    if (pathname.endsWith('/studies')) return json(studies(1))
    // Only requests for the rest carry an offset. One archive repeats what is known and the other
    // ends, and neither may keep the reading going.
    if (searchParams.has('offset')) return end()
    return json(PART, { Warning })
  })
  await root.qidoStore.submitForm(FORM, null)
  await root.qidoStore.openStudyInQuorl('1.0')
  expect(Object.keys(listOpened()[0].data['1.0'])).toEqual(['s'])
  // Both lists fall short of their warning: that of the study's series, told by the patient's
  // name, and that of the images in `s`.
  expect(vi.mocked(notices.notifyError).mock.calls.flat().join()).toContain('Incomplete series: Doe, s')
})

it('images stand as they were taken, in whatever order the archive has them, and none has frames without end', async () => {
  const make = (uidTag: string, numberTag: string) => (uid: string, number: string, frames?: string) => ({
    [uidTag]: { Value: [uid] },
    [numberTag]: { Value: [number] },
    '00280008': { Value: [frames] },
  })
  const [series, image] = [make('0020000E', '00200011'), make('00080018', '00200013')]
  const { root, listOpened } = openTestPage(({ pathname }) => {
    // As text, 10 would stand before 9. The series without a number goes to the end.
    if (pathname.endsWith('/series')) return json([series('u', ''), series('t', '10'), series('s', '9')])
    if (!pathname.endsWith('/instances')) return json(studies(1))
    // Number and frames come as text, unsorted, and two of the frame counts are beyond use: one
    // enormous, one negative.
    return json([image('c', '10', '2147483647'), image('a', '1', '50'), image('b', '9', '-3')])
  })
  await root.qidoStore.submitForm(FORM, null)
  await root.qidoStore.openStudyInQuorl('1.0')
  const [{ data }] = listOpened()
  expect(Object.keys(data['1.0'])).toEqual(['s', 't', 'u'])
  const { items, metadata } = data['1.0'].s
  // Sorted by number as 1, 9, 10. The unusable frame counts become 0, while 50 is kept.
  expect(items.map(({ url, numberOfFrames }: any) => [url.at(-1), numberOfFrames])).toEqual([
    ['a', 50],
    ['b', 0],
    ['c', 0],
  ])
  // An image without a usable frame count is one picture: 50 + 1 + 1 = 52.
  expect(metadata.seriesLength).toBe(52)
})

it('of a text without end a study, and each of its series, shows the beginning', () => {
  const endless = { Value: ['A'.repeat(100_000)] }
  const row = mapToQidoEntity({
    '00080061': endless,
    '00081030': endless,
    '00100010': { Value: [{ Alphabetic: endless.Value[0] }] },
    '00100030': endless,
  })
  const series = buildSeriesMetadata({ '0008103E': endless, '00080080': endless }, [], row)
  // The name is shortened, but not to nothing: more than a hundred letters remain.
  expect(row.patientLastFirstName.length).toBeGreaterThan(100)
  // Study and series together, each with several such texts, stay under a tenth of a single one.
  expect(JSON.stringify([row, series]).length).toBeLessThan(10_000)
})

it('the people named in chosen studies are written to together', async () => {
  const ids = ['1000000000000014', '1000000000000022']
  // The id is the fifth part of the name, after the last `^`. It becomes the key below, and the
  // first two parts become the text `A, B0`.
  const named = ids.map((id, i) => ({ ...study(`1.${i}`), '00080090': { Value: [{ Alphabetic: `A^B${i}^^^${id}` }] } }))
  const { qidoStore } = openTestPage(() => json([...named, study('1.2')])).root
  await qidoStore.submitForm(FORM, null)
  const ask = () => qidoStore.getPeople('1.0', 'referringPhysician')
  // Nothing is selected, so the study that was asked about counts alone.
  expect(ask()).toEqual({ [ids[0]]: ['A, B0'] })
  qidoStore.applySelection({ '1.1': true, '1.0': false })
  // Now the selection decides: 1.0 was asked about, but only 1.1 is chosen.
  expect(ask()).toEqual({ [ids[1]]: ['A, B1'] })
  qidoStore.applySelection({ '1.2': true })
  // The chosen study names nobody, so the one that was asked about is used again.
  expect(ask()).toEqual({ [ids[0]]: ['A, B0'] })
})
