import { useState } from 'react'
import { AudioWave } from 'src/components/UI/AudioWave/AudioWave'
import { Button } from 'src/components/UI/Button/Button'
import { Counter } from 'src/components/UI/Counter/Counter'
import { RecordButton } from 'src/components/UI/RecordButton/RecordButton'
import { Timer } from 'src/components/UI/Timer/Timer'
import { StopWatch } from 'src/core/time/stop-watch'
import styles from './gallery.module.css'
import type { Section } from './main'

const nothing = () => undefined
const SILENCE = { getAudioTracks: () => [] } as unknown as MediaStream

function ExampleTimer() {
  const [watch] = useState(() => new StopWatch({ maxTime: 10_000 }))
  return (
    <div className={styles.row}>
      <Timer watch={watch} />
      <Button onClick={watch.togglePause}>Start, pause</Button>
      <Button onClick={watch.stop}>Reset</Button>
    </div>
  )
}

function ExampleCounter() {
  const [isCounting, setIsCounting] = useState(false)
  return (
    <div style={{ position: 'relative', height: 140 }}>
      <Button onClick={() => setIsCounting(true)}>Count down</Button>
      {isCounting && <Counter maxTime={1500} onEnd={() => setIsCounting(false)} />}
    </div>
  )
}

const sections: Section[] = [
  {
    title: 'Record button: ready, recording, paused; its pause',
    content: (
      <div className={styles.row}>
        <RecordButton label="Record" onClick={nothing} />
        <RecordButton label="End" active onClick={nothing} />
        <RecordButton label="End the paused one" paused onClick={nothing} />
        <RecordButton label="Pause" pause active onClick={nothing} />
        <RecordButton label="Go on" pause paused onClick={nothing} />
      </div>
    ),
  },
  { title: 'Clock, up to ten seconds', content: <ExampleTimer /> },
  { title: 'Countdown', content: <ExampleCounter /> },
  {
    title: 'Loudness, silent: ready, recording',
    content: (
      <div className={styles.row}>
        <AudioWave stream={SILENCE} />
        <AudioWave stream={SILENCE} active />
      </div>
    ),
  },
]
export default sections
