/*
 * Shows the device settings in a confirm dialog over the devices store of the context. Four values
 * of that store are copied when the dialog appears; cancelling writes them back and then closes,
 * while confirming leaves the store as it stands.
 */
import { observer } from 'mobx-react-lite'
import { useContext, useState } from 'react'
import { LocalInputDevicesContext } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { AudioVideoSettings } from '../AudioVideoSettings/AudioVideoSettings'
import styles from './MediaModal.module.css'

type Props = { title: string; onClose: () => void; onSubmit: () => void }

/** Chooses the devices of one recording; cancelled, everything is as before. */
export const MediaSettingsModal = observer(function MediaSettingsModal({ title, onClose, onSubmit }: Props) {
  const devices = useContext(LocalInputDevicesContext)!
  // useState keeps the result from the first render, so values changed while the dialog is open
  // don't replace the copy.
  const [before] = useState(() => {
    const { oSelectedMicrophone, oSelectedCamera, oCamerasSettings, oVideoModificator } = devices
    return { oSelectedMicrophone, oSelectedCamera, oCamerasSettings, oVideoModificator }
  })
  const cancel = () => {
    devices.setSelectedMicrophone(before.oSelectedMicrophone)
    devices.setSelectedCamera(before.oSelectedCamera)
    devices.setCamerasSettings(before.oCamerasSettings)
    devices.setVideoModificator(before.oVideoModificator)
    onClose()
  }
  return (
    <ConfirmModal title={title} boxClassName={styles.devices} onCancel={cancel} onConfirm={onSubmit}>
      <AudioVideoSettings />
    </ConfirmModal>
  )
})
