import { writeDate } from 'src/core/time/date-text'

/** Studies on one page. */
export const QIDO_PAGE_SIZE = 30

type NameParameter = 'PatientName' | 'ReferringPhysicianName'

const writeDay = (date?: Date | null) => (date ? writeDate(date, 'yyyyMMdd') : '')

/** Composes the address of a search for studies (QIDO-RS) on one archive. */
export class QidoQueryBuilder {
  private readonly url: URL
  private readonly searchParams: URLSearchParams
  private page = 1

  constructor(baseUrl: string) {
    this.url = new URL(`${baseUrl}/studies`)
    this.searchParams = this.url.searchParams
    this.searchParams.set('includefield', 'all')
    this.goToPage(1)
  }

  setPatientName = (text: string, isGivenName = false) => this.setPersonName('PatientName', text, isGivenName)
  setReferringPhysicianName = (text: string, isGivenName = false) =>
    this.setPersonName('ReferringPhysicianName', text, isGivenName)
  setPatientID = (text: string) => this.set('PatientID', text)
  setStudyInstanceUID = (text: string) => this.set('StudyInstanceUID', text)
  setStudyID = (text: string) => this.set('StudyID', text)
  setModalitiesInStudy = (text: string) => this.set('ModalitiesInStudy', text)
  setAccessionNumber = (text: string) => this.set('AccessionNumber', text)
  setStudyDescription = (text: string) => this.set('StudyDescription', text)

  /** One day, a range, or everything up to a day. */
  setStudyDate(from?: Date | null, to?: Date | null) {
    const [first, last] = [writeDay(from), writeDay(to)]
    if (last) return this.set('StudyDate', `${first}-${last}`)
    if (first) return this.set('StudyDate', first)
    this.searchParams.delete('StudyDate')
    return this
  }

  goToPage(page: number) {
    if (page < 1) return this
    this.page = page
    return this.set('limit', String(QIDO_PAGE_SIZE)).set('offset', String((page - 1) * QIDO_PAGE_SIZE))
  }

  /** The page, and everything before it. */
  readToPage = (page: number) => this.set('limit', String(page * QIDO_PAGE_SIZE)).set('offset', '0')

  getCurrentPage = () => this.page
  getModality = () => this.searchParams.get('ModalitiesInStudy') ?? ''

  build = () => this.url.href

  private set(name: string, value: string) {
    this.searchParams.set(name, value)
    return this
  }

  /** Family and given name are two parts of one pattern. The family name stands alone: some people have no other. */
  private setPersonName(name: NameParameter, text: string, isGivenName: boolean) {
    if (!text) return this
    const [family = '*', given = '*'] = this.searchParams.get(name)?.split('^') ?? []
    const pattern = `${text.trim()}*`
    const parts = isGivenName ? [family, pattern] : [pattern, given]
    return this.set(name, parts[1] === '*' ? parts[0] : parts.join('^'))
  }
}
