/*
 * Lets a person choose a loudspeaker and hear a test sound through the session's sound settings.
 * The select appears where the system isn't mobile and the browser can direct sound to a chosen
 * device; the test sound is offered everywhere.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { SoundName } from 'src/stores/media/sounds'
import { useRoot, useSession } from '../../contexts'
import { Title } from '../../settings/pages/Title'
import { Select } from '../../UI/Select/Select'
import { useTranslation } from '../../UI/use-translation'
import { listDevices } from './list-devices'
import { TestSound } from './TestSound'

export const SpeakerSettings = observer(function SpeakerSettings() {
  const t = useTranslation()
  const { oSpeakers } = useRoot().soundsStore
  const { oSelectedSpeaker, setSelectedSpeaker, cSingleDeviceSoundConfig } = useSession().userSettingsStore
  // A copy of the state inside TestSound, kept in step by onToggle. It locks the select, so the
  // device can't be changed while the tone is playing.
  const [isPlaying, setIsPlaying] = useState(false)
  return (
    <section>
      <Title first>{t('content.labels.loudspeaker')}</Title>
      {!Environment.isMobileOs && Environment.isAudioSinkSupported && (
        <Select
          name="speaker"
          label={t('forms.labels.active_loudspeaker')}
          options={listDevices(oSpeakers, true)}
          value={oSelectedSpeaker ?? DEFAULT_MEDIA_DEVICE_ID}
          disabled={isPlaying}
          onChange={setSelectedSpeaker}
        />
      )}
      <TestSound sound={SoundName.TestSound} config={cSingleDeviceSoundConfig} onToggle={setIsPlaying} />
    </section>
  )
})
