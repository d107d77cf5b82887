import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { formatDateTime } from 'src/core/language/formatters'
import type { PatientQuestion } from 'src/stores/editor/editor-dicom-store'

const NOTHING = '-'

/** Those whose images were found, with what tells people of one name apart. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function PatientList({ question: { patients, answer } }: { question: PatientQuestion }) {
  const options = patients.map(({ id, name, birthDate, sex }) => {
    const birth =
      birthDate === undefined ? '' : formatDateTime({ timestamp: birthDate, date: true, monthInNumber: true })
    return { value: id, label: [name, birth, sex].map(fact => fact || NOTHING).join(' | '), icon: 'user' as const }
  })
  return <ButtonSelectList options={options} onChange={answer} />
}
