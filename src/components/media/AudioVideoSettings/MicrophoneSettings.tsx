/*
 * Lets a person choose a microphone and see at once whether it hears anything. The chosen device's
 * constraints open a stream through useMediaStream, and that stream drives the meter; a problem
 * with opening it is shown as a notice with a retry.
 */
import { observer } from 'mobx-react-lite'
import { Environment } from 'src/core/environment/environment'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { useDevicesChoice, useRoot } from '../../contexts'
import { Title } from '../../settings/pages/Title'
import { Select } from '../../UI/Select/Select'
import { useTranslation } from '../../UI/use-translation'
import { DeviceNotice } from '../DeviceNotice'
import { useMediaStream } from '../use-media-stream'
import { listDevices } from './list-devices'
import { MicrophoneMeter } from './MicrophoneMeter'

const MICROPHONE_PROBE_DELAY_MS = 100
/**
 * Twice the default of MicrophoneMeter, which is 12 marks.
 */
const MICROPHONE_SETTINGS_METER_LEVELS = 24

export const MicrophoneSettings = observer(function MicrophoneSettings() {
  const t = useTranslation()
  const { oMicrophones } = useRoot().inputDevicesStore
  const { oSelectedMicrophone, setSelectedMicrophone, cActiveAudioConstraints } = useDevicesChoice()
  // The null stands where the camera's settings pass a video modificator; sound has none.
  const { stream, problem, isLoading, retry } = useMediaStream(
    { audio: cActiveAudioConstraints },
    null,
    MICROPHONE_PROBE_DELAY_MS,
  )
  // On a mobile system the select is left out, while the meter and the notice remain. With no
  // stored choice the select shows the system's default device.
  return (
    <section>
      <Title first>{t('content.labels.microphone')}</Title>
      {!Environment.isMobileOs && (
        <Select
          name="microphone"
          label={t('forms.labels.audio_device')}
          options={listDevices(oMicrophones, true)}
          value={oSelectedMicrophone ?? DEFAULT_MEDIA_DEVICE_ID}
          disabled={isLoading}
          onChange={setSelectedMicrophone}
        />
      )}
      <MicrophoneMeter levelsAmount={MICROPHONE_SETTINGS_METER_LEVELS} mediaStream={stream} />
      {problem && <DeviceNotice title="content.labels.microphone_is_not_available" problem={problem} onRetry={retry} />}
    </section>
  )
})
