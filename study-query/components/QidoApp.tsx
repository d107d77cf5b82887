/*
 * Puts the page together: header, search form and grid stand in this order, while the multiple
 * patient notice renders nothing without a warning and the notices go to the body through a
 * portal.
 */
import { observer } from 'mobx-react-lite'
import { MultiplePatientNotice } from './MultiplePatientNotice'
import { Notices } from './Notices'
import styles from './QidoApp.module.css'
import { QidoHeader } from './QidoHeader'
import { ErrorDialog } from './QidoSettingsDialog/ErrorDialog'
import { StudyGrid } from './StudyGrid/StudyGrid'
import { StudySearchForm } from './StudySearchForm'

/** The one screen of the page. */
export const QidoApp = observer(function QidoApp() {
  return (
    <main className={styles.page}>
      <QidoHeader />
      <StudySearchForm />
      <StudyGrid />
      <MultiplePatientNotice />
      <ErrorDialog />
      <Notices />
    </main>
  )
})
