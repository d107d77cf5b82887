/*
 * Warns that the display is not fit for a diagnosis and lets the user turn the warning off for
 * good, in the settings of the session.
 */
import { useState } from 'react'
import { useSession } from 'src/components/contexts'
import { Checkbox } from 'src/components/UI/Checkbox/Checkbox'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'

/** Screens of phones and offices show too little for a diagnosis. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function NotDiagnosticNotice({ onConfirm }: { onConfirm: () => void }) {
  const t = useTranslation()
  const { setViewerShowNotDiagnosticMsg } = useSession().userSettingsStore
  const [isLast, setIsLast] = useState(false)
  return (
    <ConfirmModal warning title={t('content.labels.not_diagnostic_dicom')} onConfirm={onConfirm}>
      <Checkbox
        name="notDiagnosticDicom"
        label={t('content.labels.dont_show_again')}
        value={isLast}
        onChange={value => {
          setIsLast(value)
          // Written at each change of the box and not on confirming. The setting says whether to
          // show the notice, hence the negation: a tick stores false, taking it away stores true.
          setViewerShowNotDiagnosticMsg(!value)
        }}
      />
    </ConfirmModal>
  )
}
