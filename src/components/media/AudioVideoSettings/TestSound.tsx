/*
 * Joins the sounds store to a PlayButton: a click starts or stops the sound and reports the new
 * state to the parent.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { SoundConfig } from 'src/core/media/sound-config'
import type { SoundName } from 'src/stores/media/sounds'
import { useRoot } from '../../contexts'
import { useTranslation } from '../../UI/use-translation'
import { PlayButton } from './PlayButton'

type Props = { sound: SoundName; config: SoundConfig; onToggle?: (isPlaying: boolean) => void }

/** Plays a sound over and over, until somebody stops it or goes away. */
export const TestSound = observer(function TestSound({ sound, config, onToggle }: Props) {
  const t = useTranslation()
  const { playSound, stopSound } = useRoot().soundsStore
  const [isPlaying, setIsPlaying] = useState(false)
  // Runs when the component goes away or is given another sound; without it the repeating sound
  // would play on with no button to stop it.
  useEffect(() => () => stopSound(sound), [stopSound, sound])

  const toggle = (next: boolean) => {
    if (next) playSound(sound, config, true)
    else stopSound(sound)
    // Nothing reports back from the store here, so this state follows clicks alone.
    setIsPlaying(next)
    onToggle?.(next)
  }
  return (
    <PlayButton
      playing={isPlaying}
      labelPlay={t('content.labels.play_test_tone')}
      labelStop={t('content.labels.stop_test_tone')}
      onPlay={() => toggle(true)}
      onStop={() => toggle(false)}
    />
  )
})
