/*
 * Lays out the settings of the devices and lets the user search for devices again. It works with
 * or without a session: the loudspeaker and the background depend on the session's user settings
 * and are left out without them. The counter `search` serves as a key, so raising it builds the
 * device parts anew.
 */
import { observer } from 'mobx-react-lite'
import { Fragment, useContext, useEffect, useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { SessionContext, useRoot } from '../../contexts'
import { IconButton } from '../../UI/IconButton/IconButton'
import { useTranslation } from '../../UI/use-translation'
import styles from './AudioVideoSettings.module.css'
import { BackgroundSettings } from './BackgroundSettings'
import { CameraSettings } from './CameraSettings'
import { MicrophoneSettings } from './MicrophoneSettings'
import { SpeakerSettings } from './SpeakerSettings'

/** Phones are too slow for it, and some browsers can't draw beside the page. */
const canChangeBackground = !Environment.isMobileOs && !Environment.isFirefox && 'OffscreenCanvas' in globalThis

/** Camera, microphone and loudspeaker: what they see and hear right now, and the choice between them. */
export const AudioVideoSettings = observer(function AudioVideoSettings() {
  const t = useTranslation()
  const { getDevices } = useRoot().inputDevicesStore
  const settings = useContext(SessionContext)?.userSettingsStore
  const [search, setSearch] = useState(0)
  // The function is returned, not called: it runs as the cleanup, when the settings close or the
  // session's settings change.
  useEffect(() => settings?.selectDefaultDevices, [settings])

  // The new key remounts camera, microphone and loudspeaker at once, without waiting for the list
  // of devices. The background stands outside the keyed parts and keeps its state.
  const searchAgain = () => {
    setSearch(search + 1)
    getDevices().catch(error => console.error('Input devices:', error))
  }
  return (
    <div className={styles.settings}>
      <div className={styles.columns}>
        <CameraSettings
          key={search}
          button={<IconButton icon="refresh" box={28} tooltipText={t('buttons.find_devices')} onClick={searchAgain} />}
        />
        <div className={styles.column}>
          <Fragment key={search}>
            <MicrophoneSettings />
            {settings && <SpeakerSettings />}
          </Fragment>
          {settings && canChangeBackground && <BackgroundSettings />}
        </div>
      </div>
    </div>
  )
})
