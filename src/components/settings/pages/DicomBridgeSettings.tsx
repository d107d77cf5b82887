/*
 * Edits how the bridge imports, forwards and exports files and whom it notifies. Values come from
 * the user settings store, and most controls pass its setters on directly. The forwarding slots
 * take a longer way: a valid id goes through `setForwardId`, where `settleForwardIds` decides
 * which ids are kept in the settings and which wait because another slot has them. Those that wait
 * live only in this component. The bridge store opens the folder choice and tells whether
 * forwarding has a receiver.
 */
import { labelled } from 'src/core/language/i18n'
import { action, observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { settleForwardIds } from 'src/stores/dicom-bridge/forward-ids'
import { useSession } from '../../contexts'
import { Input } from '../../UI/Input/Input'
import { Label, Separator } from '../../UI/Label/Label'
import { Select } from '../../UI/Select/Select'
import { Toggle } from '../../UI/Switcher/Toggle'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import styles from './DicomBridgeSettings.module.css'
import { Title } from './Title'
import { UserIdInput } from './UserIdInput'

/**
 * Both names are only displayed, untranslated, in disabled selects; the page writes neither to a
 * store.
 */
const IMPORTED_FILES_FOLDER = 'Archive Teleradiology'
const SELF_IMPORT_FOLDER = 'PACS Archive'

export const DicomBridgeSettings = observer(function DicomBridgeSettings() {
  const t = useTranslation()
  const { userSettingsStore: user, dicomBridgeStore: bridge } = useSession()
  // Ids by slot that were entered but not kept, because they stand in another slot. The
  // initializer makes one map for as long as the page is mounted, and being observable it makes
  // the errors appear and vanish. Leaving the page drops what still waits.
  const [typed] = useState(() => observable.map<number, string>())
  // A session may have no bridge store; the page is then empty. The check stands below the hooks,
  // which have to run in the same order on each render.
  if (!bridge) return null
  // Asks the bridge's list and not the one in the settings, which holds an empty string for each
  // free slot and so has a length even when no id is set.
  const isForwardingPossible = bridge.cInboxManualForwardUserIds.length > 0

  // Runs on a click into the folder field and on Enter. The key handler around the field checks
  // that the target is an input, so that Enter on the trashcan button doesn't open the choice too.
  const chooseFolder = () => void bridge.requestStorageLocation()
  // Settles all slots together, since a change in one can free an id for another. With ANNA in
  // slot 0, the same id in slot 1 waits; once slot 0 is emptied, slot 1 gets it. As an action, the
  // changes to the map and the settings reach the page as one, with no render in between.
  const setForwardId = action((slot: number, id: string) => {
    // Has to come before settling, which reads the new id from this map.
    typed.set(slot, id)
    const { kept, waiting } = settleForwardIds(user.oDicomBridgeInboxManualForwardUserIds, typed)
    // Slots whose id is now kept drop out of the map. That also clears their error, because a slot
    // shows it exactly while the map has an entry for it.
    typed.replace([...waiting])
    // Stores the whole list, one entry per slot. The page draws one input for each entry, with its
    // position as key, so the length and order must hold.
    user.setDicomBridgeInboxManualForwardUserIds(kept)
  })

  return (
    <>
      <Title first>{t('content.labels.dicom_bridge')}</Title>
      <div onKeyDown={event => event.key === 'Enter' && event.target instanceof HTMLInputElement && chooseFolder()}>
        <Input
          name="inOutboxFolder"
          label={t('forms.labels.in_outbox_folder')}
          value={user.oDicomBridgeStoragePath ?? ''}
          rightIcons={[{ icon: 'trashcan', onClick: () => user.setDicomBridgeStoragePath(null) }]}
          onClick={event => {
            event.currentTarget.blur() // the path is never typed
            chooseFolder()
          }}
        />
      </div>

      <Title>{t('content.labels.inbox')}</Title>
      <p className={text.note}>{t('content.descriptions.dicom_bridge_inboxes')}</p>
      <Title secondary>{t('content.labels.dicom_files_with_quorl_ids')}</Title>
      <Toggle
        name="importAndForward"
        label={t('content.labels.import_and_forward')}
        labelFirst
        value={user.oDicomBridgeInboxAutoImport}
        onChange={user.setDicomBridgeInboxAutoImport}
      />
      <FixedFolder
        name="importedFilesFolder"
        label={t('content.labels.assign_imported_files_to_folder')}
        folder={IMPORTED_FILES_FOLDER}
      />
      <Title secondary>{t('content.labels.dicom_files_without_quorl_ids')}</Title>
      <Toggle
        name="import_without_quorl"
        label={t('content.labels.import')}
        labelFirst
        value={user.oDicomBridgeInboxManualSelfImport}
        onChange={user.setDicomBridgeInboxManualSelfImport}
      />
      <FixedFolder
        name="importFilesFolder"
        label={t('content.labels.assign_files_to_this_folder')}
        folder={SELF_IMPORT_FOLDER}
      />
      <Separator className={styles.line} />
      <Toggle
        name="forward_to_quorl_ids"
        label={t('content.labels.forward_to_this_quorl_ids')}
        labelFirst
        value={user.oDicomBridgeInboxManualForwardEnabled}
        disabled={!isForwardingPossible}
        tooltip={isForwardingPossible ? undefined : t('tooltips.dicom_bridge_add_forward_quorl_id')}
        onChange={user.setDicomBridgeInboxManualForwardEnabled}
      />
      {user.oDicomBridgeInboxManualForwardUserIds.map((id, slot) => (
        <UserIdInput
          key={slot}
          name={`quorlId${slot}`}
          className={styles.slot}
          label={t('forms.labels.quorl_id')}
          defaultValue={id}
          error={typed.has(slot) ? 'forms.errors.forward_to_user_id_already_exists' : undefined}
          onEdit={action(() => typed.delete(slot))}
          onValidUserId={newId => setForwardId(slot, newId)}
        />
      ))}

      <Title>{t('content.labels.outbox')}</Title>
      <Toggle
        name="auto_export"
        label={t('content.labels.auto_export')}
        labelFirst
        value={user.oDicomBridgeAutoExport}
        onChange={user.setDicomBridgeAutoExport}
      />

      <Title>{t('content.labels.send_quorl_notifications')}</Title>
      <Label className={styles.receiver}>{labelled(t('content.labels.dicom_bridge_receive_dicom_message'))}</Label>
      <UserIdInput
        name="arrivalNotificationsReceiverUserId"
        label={t('forms.labels.quorl_id')}
        defaultValue={user.oDicomBridgeMessageNotificationsUserId ?? ''}
        onValidUserId={user.setDicomBridgeMessageNotificationsUserId}
      />
      <Label className={styles.receiver}>{labelled(t('content.labels.notify_on_error'))}</Label>
      <UserIdInput
        name="errorNotificationsReceiverId"
        label={t('forms.labels.quorl_id')}
        defaultValue={user.oNotificationsReceiverUserId ?? ''}
        onValidUserId={user.setNotificationsReceiverUserId}
      />
      <Toggle
        name="mark_read_on_export"
        className={styles.last}
        label={t('content.labels.mark_qmail_as_read')}
        labelFirst
        value={user.oDicomBridgeMarkReadOnExport}
        onChange={user.setDicomBridgeMarkReadOnExport}
      />
    </>
  )
})

/** Shows where files go; nobody can change it. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function FixedFolder({ name, label, folder }: { name: string; label: string; folder: string }) {
  // The folder is both the single option and the value, so the select finds a label to show.
  return (
    <Select name={name} label={labelled(label)} options={[{ label: folder, value: folder }]} value={folder} disabled />
  )
}
