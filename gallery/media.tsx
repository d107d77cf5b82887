/*
 * Builds a gallery column of players, recording buttons, clocks and sound waves that works without
 * any media. Small components hold the state that a real player or recorder would supply, and the
 * rest gets fixed props. Buttons and handlers change only that state.
 */
import { useState } from 'react'
import { AudioWave } from 'src/components/UI/AudioWave/AudioWave'
import { Button } from 'src/components/UI/Button/Button'
import { Counter } from 'src/components/UI/Counter/Counter'
import { PlayerControls, PlayerControlsTheme } from 'src/components/UI/PlayerControls/PlayerControls'
import { RecordButton } from 'src/components/UI/RecordButton/RecordButton'
import { Timer } from 'src/components/UI/Timer/Timer'
import { StopWatch } from 'src/core/time/stop-watch'
import styles from './gallery.module.css'
import type { Section } from './main'

const nothing = () => undefined
/**
 * Has no audio tracks and only the one method, so the cast has to go through unknown. A component
 * that calls another method of a stream would fail with it.
 */
const SILENCE = { getAudioTracks: () => [] } as unknown as MediaStream

function ExampleTimer() {
  // Created in the initialiser so that one watch lasts as long as the component. Created directly
  // in the body, it would be a new one on each render.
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
  // The counter exists only while this is true. Its end removes it, so the next click mounts a
  // fresh one.
  const [isCounting, setIsCounting] = useState(false)
  return (
    <div style={{ position: 'relative', height: 140 }}>
      <Button onClick={() => setIsCounting(true)}>Count down</Button>
      {isCounting && <Counter maxTime={1500} onEnd={() => setIsCounting(false)} />}
    </div>
  )
}

/**
 * Each theme gets its own instance and state. Playing only switches the flag: the position moves
 * through onPositionChange alone. A position of 25 gives the text "00:25 / 00:60".
 */
function ExamplePlayer({ theme }: { theme: PlayerControlsTheme }) {
  const [playing, setPlaying] = useState(false)
  const [position, setPosition] = useState(25)
  const [volume, setVolume] = useState(0.7)
  return (
    <div style={{ position: 'relative', height: 60, background: 'var(--film)' }}>
      <PlayerControls
        exist
        theme={theme}
        playing={playing}
        duration={`00:${Math.round(position)} / 00:60`}
        position={position}
        max={60}
        volume={volume}
        name="film-2025-05-13.webm"
        size={14_890_000}
        onPlayClick={() => setPlaying(!playing)}
        onPositionChange={setPosition}
        onVolumeChange={setVolume}
      />
    </div>
  )
}

/**
 * The recording buttons take their state from fixed props, so all five forms stay visible side by
 * side and a click changes none.
 */
const sections: Section[] = [
  { title: 'Player', content: <ExamplePlayer theme={PlayerControlsTheme.Default} /> },
  { title: 'Player over a picture', content: <ExamplePlayer theme={PlayerControlsTheme.Transparent} /> },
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
