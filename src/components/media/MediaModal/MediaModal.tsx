/*
 * Takes a photo or records a film or voice message in one dialog, depending on `mediaType`.
 * useCaptureStream supplies the stream, useRecording turns it into a recording, and the result
 * leaves through onSubmit. The record button has three ways in: a short press or a key starts a
 * countdown, a long press records while it is held, and a click during a recording stops it. A
 * photo skips all this and is drawn from the video element on show. The dialog doesn't close
 * itself after a submit; its parent does that.
 */
import { observer } from 'mobx-react-lite'
import { type CSSProperties, type MouseEvent, useContext, useEffect, useEffectEvent, useState } from 'react'
import { BaseStore } from 'src/core/base/base-store'
import { Environment } from 'src/core/environment/environment'
import { formatDuration } from 'src/core/language/formatters'
import { AttachmentType, type CapturedType } from 'src/core/media/file-types'
import type { TextKey } from 'src/core/language/i18n'
import { MediaService } from 'src/storage/media-service'
import { SoundName } from 'src/stores/media/sounds'
import { LocalInputDevicesContext, useRoot } from '../../contexts'
import { AudioWave } from '../../UI/AudioWave/AudioWave'
import { Button } from '../../UI/Button/Button'
import { classNames } from '../../UI/class-names'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Counter } from '../../UI/Counter/Counter'
import { Loader } from '../../UI/Loader/Loader'
import { Modal } from '../../UI/Modal/Modal'
import { RecordButton } from '../../UI/RecordButton/RecordButton'
import { Timer } from '../../UI/Timer/Timer'
import { useKeyPress } from '../../UI/use-key-press'
import { useLongPress } from '../../UI/use-long-press'
import { useTranslation } from '../../UI/use-translation'
import { DeviceNotice } from '../DeviceNotice'
import { StreamPicture } from '../StreamPicture'
import { VolumeMeter } from '../VolumeMeter'
import { CAPTURE_LIMITS } from './capture-format'
import styles from './MediaModal.module.css'
import { MediaSettingsModal } from './MediaSettingsModal'
import { useCaptureStream } from './use-capture-stream'
import { useRecording } from './use-recording'

const RECORDING_COUNTDOWN_MS = 1500

const TEXTS: Readonly<Record<CapturedType, { title: TextKey; missing: TextKey }>> = {
  [AttachmentType.Image]: { title: 'buttons.take_photo', missing: 'content.labels.camera_is_not_available' },
  [AttachmentType.Video]: {
    title: 'buttons.record_media',
    missing: 'content.labels.camera_or_microphone_is_not_available',
  },
  [AttachmentType.Audio]: { title: 'buttons.record_audio', missing: 'content.labels.microphone_is_not_available' },
}

type Props = {
  mediaType: CapturedType
  /** For portraits. */
  squareImage?: boolean
  onSubmit: (blob: Blob, isAudio?: boolean) => void
  onClose: () => void
}

/** Takes one photo, or records one film or voice message. */
export const MediaModal = observer(function MediaModal({ mediaType, squareImage, onSubmit, onClose }: Props) {
  const t = useTranslation()
  const { soundsStore, sessionsStore, sessionsCallsStore } = useRoot()
  // Must be rendered inside a LocalInputDevicesContext; the device choice is read from there.
  const devices = useContext(LocalInputDevicesContext)!
  const [isAsking, setIsAsking] = useState(false)
  const [isCounting, setIsCounting] = useState(false)
  const [shown, setShown] = useState<HTMLVideoElement | null>(null)
  // Used until the first resize event tells the real size, and ignored for square pictures.
  const [ratio, setRatio] = useState(16 / 9)
  const isPhoto = mediaType === AttachmentType.Image
  const isVoice = mediaType === AttachmentType.Audio

  const capture = useCaptureStream(mediaType)
  const { stream, problem, isAudioOn, isChoosing } = capture
  // The element counts only while it plays the current stream. After a change of camera this is
  // null until they match again, which disables the photo button and keeps an old picture from
  // being taken.
  const picture = shown?.srcObject === stream ? shown : null

  const { recording, isPaused, start, togglePause } = useRecording({
    stream,
    type: isVoice ? AttachmentType.Audio : AttachmentType.Video,
    resolution: devices.cActiveCameraSettings.resolution,
    onSubmit,
  })
  const call = sessionsCallsStore?.cActiveCall
  // As an effect event it sees the latest `recording` and `isPaused` without making the effect
  // depend on them. Otherwise resuming by hand during a call would be paused again at once.
  const pauseForCall = useEffectEvent(() => {
    setIsCounting(false)
    // The check matters because togglePause goes both ways: on a paused recording it would resume
    // it.
    if (recording && !isPaused) togglePause()
  })
  // What somebody says in a call is not meant for the message.
  useEffect(() => {
    // Runs when a call appears or is replaced by another. The end of a call resumes nothing; that
    // is left to the pause button.
    if (call) pauseForCall()
  }, [call])
  // Reached from the end of the countdown and from a long press. Taking the counter away first
  // keeps a countdown that is still running from starting a second time.
  const record = () => {
    setIsCounting(false)
    start()
  }
  // Serves as the key of the Counter: a new number mounts a new one, so pressing again during the
  // countdown starts the full 1500 ms afresh.
  const [countdown, setCountdown] = useState(0)
  const startCountdown = () => {
    setIsCounting(true)
    setCountdown(countdown + 1)
  }
  const pressRecord = useLongPress({
    onPress: startCountdown,
    onLongPress: record,
    // There may be no recording to stop, for example when the start came to nothing.
    onLongPressEnd: () => recording?.stop(),
  })

  const takePhoto = async () => {
    // The click needs a session's sound settings; without a session the photo is taken silently.
    const settings = sessionsStore.cActiveSession?.userSettingsStore
    if (settings) soundsStore.playSound(SoundName.PhotoClick, settings.cSingleDeviceSoundConfig)
    // Without a fitting video element, or when the screenshot comes back empty, an error is shown
    // and the dialog stays open for another try.
    const photo = picture && (await MediaService.getScreenshotFromVideo(picture, squareImage))
    if (photo) onSubmit(photo, false)
    else BaseStore.emitError({ message: 'flash.errors.nothing_recorded' })
  }
  // `detail` is the click count, which is 0 for a click made by a key. Clicks by pointer have
  // already been handled through onPointerDown, so starting the countdown for them here would do
  // it twice.
  const handleClick = ({ detail }: MouseEvent) => {
    if (isPhoto) void takePhoto()
    else if (recording) recording.stop()
    else if (detail === 0) startCountdown() // by a key: nothing was pressed before
  }

  // The close button, the Modal and Escape all come through here, so a recording isn't lost
  // without a question.
  const close = () => (recording ? setIsAsking(true) : onClose())
  // Switched off while one of the inner dialogs is open, so that Escape there doesn't reach this
  // one as well.
  useKeyPress('Escape', close, !isAsking && !isChoosing)
  const discard = () => {
    // The recording may have ended while the question stood open, hence the optional call; the
    // dialog closes either way.
    recording?.discard()
    onClose()
  }

  return (
    <Modal
      label={t(TEXTS[mediaType].title)}
      boxClassName={classNames(styles.box, !isVoice && styles.large)}
      onClose={close}
    >
      <div
        className={classNames(styles.capture, isVoice && styles.voice, squareImage && styles.square)}
        style={{ '--ratio': squareImage ? 1 : ratio } as CSSProperties}
      >
        <div className={styles.head}>
          {!isPhoto && (
            <bdi dir="ltr" className={styles.clock}>
              {recording ? <Timer watch={recording.watch} /> : <time>{formatDuration(0)}</time>}
              <span>{` / ${formatDuration(CAPTURE_LIMITS[isVoice ? AttachmentType.Audio : AttachmentType.Video])}`}</span>
            </bdi>
          )}
          <span className={styles.gap} />
          <Button
            icon="audioVideo"
            tooltipText={t('buttons.audio_and_video')}
            disabled={Boolean(recording)}
            onClick={() => {
              // Stops the countdown, or a recording would begin behind the settings. The button is
              // disabled during a recording, so the devices can't be changed in the middle of it.
              setIsCounting(false)
              capture.choose()
            }}
          />
          <Button icon="close" label={t('buttons.close')} onClick={close} />
        </div>
        <div className={styles.view}>
          {capture.isLoading && <Loader transparent className={styles.loader} />}
          {problem && <DeviceNotice title={TEXTS[mediaType].missing} problem={problem} onRetry={capture.tryAgain} />}
          {stream && isVoice && <AudioWave stream={stream} active={Boolean(recording) && !isPaused} />}
          {stream && !isVoice && (
            <StreamPicture
              stream={stream}
              onResize={({ currentTarget }) => {
                setShown(currentTarget)
                // Follows the video's real shape, also when a phone is turned: 1280 x 720 gives
                // about 1.78, and 720 x 1280 about 0.56.
                setRatio(currentTarget.videoWidth / currentTarget.videoHeight)
              }}
            />
          )}
          {isCounting && <Counter key={countdown} maxTime={RECORDING_COUNTDOWN_MS} onEnd={record} />}
        </div>
        {stream && (
          <div className={styles.foot}>
            <span>
              {mediaType === AttachmentType.Video && (
                <VolumeMeter
                  tooltipText={t(isAudioOn ? 'buttons.mute_microphone' : 'buttons.unmute_microphone')}
                  audioEnabled={isAudioOn}
                  mediaStream={stream}
                  onClick={capture.toggleAudio}
                />
              )}
            </span>
            <RecordButton
              label={t(isPhoto ? 'buttons.take_photo' : recording ? 'buttons.stop_recording' : 'buttons.record')}
              active={Boolean(recording) && !isPaused}
              paused={Boolean(recording) && isPaused}
              disabled={isPhoto && !picture}
              onClick={handleClick}
              onPointerDown={isPhoto || recording ? undefined : pressRecord}
            />
            <span>
              {!recording && !isVoice && Environment.isMobileOs && (
                <Button icon="refresh" tooltipText={t('buttons.switch_camera')} onClick={capture.switchCamera} />
              )}
              {recording && (
                <RecordButton
                  pause
                  label={t(isPaused ? 'buttons.resume' : 'buttons.pause')}
                  paused={isPaused}
                  onClick={togglePause}
                />
              )}
            </span>
          </div>
        )}
      </div>
      {isChoosing && (
        <MediaSettingsModal
          title={t('buttons.audio_and_video')}
          onClose={capture.takeChoice}
          onSubmit={capture.takeChoice}
        />
      )}
      {isAsking && (
        <ConfirmModal
          warning
          title={t('content.descriptions.discard_recording')}
          onCancel={() => setIsAsking(false)}
          onConfirm={discard}
        />
      )}
    </Modal>
  )
})
