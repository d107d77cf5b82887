/*
 * Lists the patients whose images are about to open, for as long as the store holds a warning id.
 */
import { observer } from 'mobx-react-lite'
import { t } from '../texts'
import { Dialog } from './kit/Dialog'
import { QidoButton } from './kit/QidoButton'
import { QidoIcon } from './kit/QidoIcon'
import styles from './MultiplePatientNotice.module.css'
import { useQidoRoot } from './qido-root-context'

/** The images come after a moment, unless somebody stops them. */
export const MultiplePatientNotice = observer(function MultiplePatientNotice() {
  // Both actions are called without the store in front, so they must not depend on their receiver.
  const { oMultiplePatientWarningId, oOpeningPatients, setMultiplePatientWarningId, stopOpening } =
    useQidoRoot().qidoStore
  // The id alone decides whether the dialog shows. Closing it only clears the id, while the button
  // calls stopOpening, so the two are not interchangeable.
  if (!oMultiplePatientWarningId) return null
  return (
    <Dialog
      title={t('content.descriptions.multiple_patient_show_warn')}
      hasCloseButton={false}
      icon={<QidoIcon name="warning" size={40} className={styles.icon} />}
      onClose={() => setMultiplePatientWarningId(null)}
      footer={
        <QidoButton fillMode="outline" onClick={stopOpening}>
          {t('buttons.cancel')}
        </QidoButton>
      }
    >
      <ul className={styles.patients}>
        {oOpeningPatients.map(name => (
          <li key={name}>{name}</li>
        ))}
      </ul>
      <i className={styles.time} />
    </Dialog>
  )
})
