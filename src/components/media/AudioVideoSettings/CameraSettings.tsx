/*
 * Lets a person choose a camera, its resolution and its frame rate beside a live preview. The
 * choice is kept in the devices-choice store; the constraints made from it open a stream through
 * useMediaStream. The stream's track feeds the preview labels and a capability test, and what the
 * input devices store then holds for that camera decides which resolutions and frame rates can be
 * picked. Constraints, test and capabilities must therefore agree on one name for the camera,
 * which nameCamera supplies. An active call's camera is rested when the component mounts.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useContext, useEffect, useState } from 'react'
import { CAMERA_FRAMERATES, CAMERA_RESOLUTIONS, CameraFramerate, CameraResolution } from 'src/core/media/media-enums'
import { getCameraTrack } from 'src/storage/media/streams'
import { getCameraConstraints } from 'src/stores/media/devices-choice'
import { SessionContext, useDevicesChoice, useRoot } from '../../contexts'
import { Title } from '../../settings/pages/Title'
import { classNames } from '../../UI/class-names'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Loader } from '../../UI/Loader/Loader'
import { Select } from '../../UI/Select/Select'
import { useTranslation } from '../../UI/use-translation'
import { DeviceNotice } from '../DeviceNotice'
import { StreamPicture } from '../StreamPicture'
import { useMediaStream } from '../use-media-stream'
import styles from './AudioVideoSettings.module.css'
import { listDevices } from './list-devices'

const CAMERA_PREVIEW_DELAY_MS = 500

/** What slower computers and lines can't keep up with. */
const HIGH_LOAD: readonly string[] = [
  CameraResolution.High,
  CameraResolution.Ultrahigh,
  CameraResolution.Superior,
  CameraFramerate.F30,
]

/** The id or the side by which the constraints name a camera. */
function nameCamera(constraints: MediaTrackConstraints | null) {
  // The first rule that is set wins, so a device id goes before a facing mode: with deviceId {
  // exact: 'a' } and facingMode { exact: 'user' } the name is 'a'. Null constraints leave the list
  // empty and the name undefined.
  const [name] = [constraints?.deviceId, constraints?.facingMode].flatMap(rule => (rule ? [rule] : []))
  // Just the object form with `exact` yields a name. A bare string or an `ideal` gives undefined,
  // and then no test is run and no resolutions or frame rates are offered.
  return (name as ConstrainDOMStringParameters | undefined)?.exact as string | undefined
}

/** The picture of a call rests while its camera is tried out here. */
function useCallsCamera() {
  const { sessionsCallsStore } = useRoot()
  // What restCamera returns is handed to React as the effect's cleanup, so it has to stay the
  // function that ends the rest, or undefined. Without a call the effect does nothing.
  useEffect(() => sessionsCallsStore?.cActiveCall?.media.restCamera(), [sessionsCallsStore])
}

/** `button`: stands beside the title. */
export const CameraSettings = observer(function CameraSettings({ button }: { button: ReactNode }) {
  const t = useTranslation()
  const session = useContext(SessionContext)
  const { oCameras, oCamerasCapabilities, testCameraCapabilitiesByTrack } = useRoot().inputDevicesStore
  const choice = useDevicesChoice()
  const { oSelectedCamera, setSelectedCamera, cActiveCameraSettings, cActiveVideoConstraints, oVideoModificator } =
    choice
  const [warns, setWarns] = useState(false)
  useCallsCamera()
  const cameras = listDevices(oCameras)
  const camera = nameCamera(cActiveVideoConstraints)

  const first = cameras[0]?.value
  useEffect(() => {
    // Stores the first listed camera as the choice when there is none yet; an existing choice is
    // left alone. `first` is a string, so the effect doesn't rerun for the new array that
    // listDevices builds on each render, but it does once an empty list gets its first camera.
    if (!oSelectedCamera && first) setSelectedCamera(first)
  }, [oSelectedCamera, setSelectedCamera, first])

  const { stream, problem, isLoading, retry } = useMediaStream(
    { video: getCameraConstraints(choice) },
    oVideoModificator,
    CAMERA_PREVIEW_DELAY_MS,
  )
  const track = stream && getCameraTrack(stream)
  useEffect(() => {
    if (!track || !camera) return
    // Needs both a running track and a name, and runs again when either changes. A failure is just
    // logged: the preview goes on, and the lists below keep to what the store already holds.
    testCameraCapabilitiesByTrack(camera, track).catch(error => console.error('Cameras:', error))
  }, [track, camera, testCameraCapabilitiesByTrack])

  // These are the values the browser really delivers, which can differ from the chosen ones.
  // Without a track they are undefined and the labels stay away.
  const { width, height, frameRate } = track?.getSettings() ?? {}
  // A camera with no entry yet gives two empty lists, which hide both selects until the store has
  // its capabilities.
  const { resolutions = [], framerates = [] } = (camera && oCamerasCapabilities[camera]) || {}
  // Resolutions and frame rates share this one check. Outside a session nobody is warned.
  const warn = (value: string) => session && HIGH_LOAD.includes(value) && setWarns(true)

  return (
    <section>
      <Title first>
        {t('content.labels.video')}
        {button}
      </Title>
      {cameras.length > 0 && (
        <Select
          name="camera"
          label={t('forms.labels.default_video_device')}
          options={cameras}
          value={oSelectedCamera ?? ''}
          disabled={isLoading}
          onChange={setSelectedCamera}
        />
      )}
      <div className={styles.look}>
        {isLoading && <Loader transparent className={styles.loader} />}
        {problem && <DeviceNotice title="content.labels.camera_is_not_available" problem={problem} onRetry={retry} />}
        {stream && (
          <>
            <StreamPicture
              stream={stream}
              className={classNames(styles.picture, session?.userSettingsStore.oAllowCropCallVideo && styles.filling)}
            />
            {width && height && <span className={styles.size}>{`${width} x ${height}`}</span>}
            {frameRate && <span className={styles.rate}>{`${Math.round(frameRate)} fps`}</span>}
          </>
        )}
      </div>
      <div className={styles.pair}>
        {resolutions.length > 0 && (
          <Select
            name="resolution"
            label={t('forms.labels.video_resolution')}
            options={resolutions.map(value => ({ value, label: CAMERA_RESOLUTIONS[value].label }))}
            value={cActiveCameraSettings.resolution}
            disabled={isLoading}
            onChange={value => {
              // The choice is applied before the warning shows, and confirming the warning merely
              // closes it; nothing is taken back.
              choice.updateCameraResolution(value as CameraResolution)
              warn(value)
            }}
          />
        )}
        {framerates.length > 0 && (
          <Select
            name="framerate"
            label={t('forms.labels.frame_rate')}
            options={framerates.map(value => ({ value, label: CAMERA_FRAMERATES[value].label }))}
            value={cActiveCameraSettings.framerate}
            disabled={isLoading}
            onChange={value => {
              // Among the frame rates F30 alone is in HIGH_LOAD, so other rates are applied
              // without a warning.
              choice.updateCameraFramerate(value as CameraFramerate)
              warn(value)
            }}
          />
        )}
      </div>
      {warns && (
        <ConfirmModal
          warning
          description={t('content.descriptions.warning_high_resolution_fps')}
          onConfirm={() => setWarns(false)}
        />
      )}
    </section>
  )
})
