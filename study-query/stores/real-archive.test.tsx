/*
 * Runs the study search and the opening of a study against an Orthanc server instead of stubbed
 * answers. One archive is started and filled before the tests, which share it and only read from
 * it. Each test then makes its own page and search through `search`, and checks the rows or the
 * opened images.
 */
import { findOrthanc, startOrthanc } from '../../scripts/orthanc'
import { drawImages } from '../../scripts/sample-archive'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { getFormState } from '../search/form-state'
import type { StudySearchValues } from '../search/study-search-values'
import { json, openTestPage, SERVER } from './test-page'

const NAMES = [
  'Doe^John',
  'UNKNOWN 17',
  'Müller^Ann Lee',
  'Miller^Ann Lee',
  'van Dijk^Piet',
  "O'Brien^Pat",
  '=金田^花子',
  'Иванов^Иван',
]
const turn = (text: string) => Array.from(text).reverse().join('')

describe.skipIf(!findOrthanc())('in a real archive (skipped without Orthanc)', () => {
  let archive: Awaited<ReturnType<typeof startOrthanc>>
  beforeAll(async () => {
    archive = await startOrthanc('/orthanc')
    const studies = NAMES.map((patientName, i) => ({
      uid: `1.2.3.${i + 1}`,
      patientName,
      patientId: `10 ${i}`,
      date: '20250101',
      series: [{ modality: 'CT', images: 1 }],
    }))
    // Each upload is awaited, so the archive is complete before the first search.
    for (const image of studies.flatMap(drawImages)) await archive.call('/instances', image)
  })
  // `archive` stays undefined if the start failed.
  afterAll(() => archive?.close())

  // Stubs are lifted once the page exists, so that requests reach the archive. The search waits
  // for its credentials: awaiting it before `answerCredentials` would hang.
  async function search(values: Partial<StudySearchValues>) {
    const { username, password } = archive.login
    const server = { ...SERVER, url: archive.url, username: turn(username), password: turn(password) }
    const page = openTestPage(() => json([]), [server])
    vi.unstubAllGlobals()
    const Modality = { id: 'Any', text: 'Any' }
    const searching = page.root.qidoStore.submitForm({ ...getFormState(null).values, Modality, ...values }, null)
    page.answerCredentials()
    await searching
    return page
  }

  it('the images of a study lie below the path that a proxy has put in front', async () => {
    const { root, listOpened } = await search({ PatientLastName: 'Doe' })
    await root.qidoStore.openStudyInQuorl('1.2.3.1')
    const { items, metadata } = listOpened()[0].data['1.2.3.1']['1.2.3.1.0']
    expect([items.length, metadata.seriesLength]).toEqual([1, 1])
    const image = await fetch(items[0].url, { headers: { Authorization: archive.authorization } })
    expect([image.status, await image.text()]).toEqual([200, expect.stringContaining('DICM')])
  })

  // Found names are sorted by code unit, so expected ones must be too: `Miller` precedes `Müller`.
  it.each<[Partial<StudySearchValues>, string[]]>([
    [{ PatientLastName: 'doe' }, ['Doe, John']],
    [{ PatientFirstName: 'john' }, ['Doe, John']],
    [{ PatientLastName: 'Unknown' }, ['UNKNOWN 17']],
    [{ PatientLastName: 'müller' }, ['Müller, Ann Lee']],
    [{ PatientLastName: 'M', PatientFirstName: 'Ann L' }, ['Miller, Ann Lee', 'Müller, Ann Lee']],
    [{ PatientLastName: 'van D' }, ['van Dijk, Piet']],
    [{ PatientLastName: "O'B" }, ["O'Brien, Pat"]],
    [{ PatientLastName: '金田' }, ['金田, 花子']],
    [{ PatientLastName: 'иван' }, ['Иванов, Иван']],
    [{ PatientId: '10 4' }, ['van Dijk, Piet']],
    [{ PatientLastName: 'Möller' }, []],
  ])('%o finds %j', async (values, names) => {
    // A failed search also leaves no rows, so without this check the `Möller` case would pass on
    // an error.
    const { qidoStore } = (await search(values)).root
    expect(qidoStore.oOutcome?.error ?? null).toBeNull()
    expect(qidoStore.oEntities.map(({ patientLastFirstName }) => patientLastFirstName).sort()).toEqual(names)
  })
})
