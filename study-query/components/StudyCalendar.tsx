import { observer } from 'mobx-react-lite'
import { lazy, Suspense } from 'react'
import { t } from '../texts'
import { QidoButton } from './kit/QidoButton'
import styles from './StudyCalendar.module.css'

const Calendar = lazy(() => import('./Calendar'))

type Props = { date: Date | null; onChoose: (date: Date | null) => void; onClose: () => void }

export const StudyCalendar = observer(function StudyCalendar({ date, onChoose, onClose }: Props) {
  return (
    <div className={styles.calendar}>
      <Suspense fallback={<div className={styles.place} />}>
        <Calendar date={date} onChoose={onChoose} />
      </Suspense>
      <QidoButton fillMode="flat" onClick={onClose}>
        {t('buttons.close')}
      </QidoButton>
    </div>
  )
})
