/*
 * Works out, from somebody's choices and the known cameras, with which settings and constraints a
 * camera or microphone is opened. Settings are looked up by the id of the chosen camera, held
 * against what that camera can do, and then turned into constraints. A change of settings comes
 * back as a new record, which the caller has to store. The functions keep no state, so different
 * holders of choices can share them.
 */
import { Environment } from 'src/core/environment/environment'
import {
  CAMERA_FRAMERATES,
  CAMERA_RESOLUTIONS,
  CameraFacing,
  type CameraFramerate,
  type CameraResolution,
} from 'src/core/media/media-enums'
import type { VideoModificator } from 'src/core/media/video-modificator'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { type CameraSettings, USER_SETTINGS_DEFAULTS } from '../settings/user-settings'
import type { InputDevicesStore } from './input-devices-store'

export type CamerasSettings = Readonly<Record<string, Partial<CameraSettings>>>

type Choices = {
  /** "default": the one that the system has chosen. */
  readonly oSelectedMicrophone: string | null
  /**
   * A device id, or on a phone the side that the camera looks to, such as 'environment'. Null and
   * "default" both name no camera.
   */
  readonly oSelectedCamera: string | null
  /**
   * Goes by the id of the camera. An entry can be missing, or hold only one of the two values; the
   * defaults fill the gaps.
   */
  readonly oCamerasSettings: CamerasSettings
  readonly oVideoModificator: VideoModificator | null
}

/** Camera and microphone as somebody has chosen them, for a whole session or for one recording. */
export type MediaDevicesChoice = Choices & {
  setSelectedMicrophone(value: string | null): void
  setSelectedCamera(value: string | null): void
  setCamerasSettings(value: CamerasSettings): void
  setVideoModificator(value: VideoModificator | null): void
  readonly cActiveCameraSettings: CameraSettings
  readonly cActiveAudioConstraints: MediaTrackConstraints | true
  /** Null: there is no camera. */
  readonly cActiveVideoConstraints: MediaTrackConstraints | null
  updateCameraResolution(resolution: CameraResolution): void
  updateCameraFramerate(framerate: CameraFramerate): void
}

type Devices = Pick<InputDevicesStore, 'oCameras' | 'oCamerasCapabilities'>

const nameDevice = (id: string | null) => (id === DEFAULT_MEDIA_DEVICE_ID ? null : id)

/**
 * An empty or missing list means that nothing is known, and the value stays. Otherwise an
 * unsupported value gives way to the first of the list: 'High' becomes 'Low' where ['Low',
 * 'Medium'] is supported.
 */
const pickSupported = <T>(value: T, supported: readonly T[] = []): T =>
  !supported.length || supported.includes(value) ? value : supported[0]

export function getCameraSettings(choices: Choices, { oCamerasCapabilities }: Devices): CameraSettings {
  const { cameraResolution, cameraFramerate } = USER_SETTINGS_DEFAULTS
  const id = nameDevice(choices.oSelectedCamera)
  // With no camera named there is no key to look under, so neither stored settings nor
  // capabilities play a part.
  if (!id) return { resolution: cameraResolution, framerate: cameraFramerate }
  const { resolution = cameraResolution, framerate = cameraFramerate } = choices.oCamerasSettings[id] ?? {}
  const known = oCamerasCapabilities[id]
  return {
    resolution: pickSupported(resolution, known?.resolutions),
    framerate: pickSupported(framerate, known?.framerates),
  }
}

export const getFirstCamera = ({ oCameras }: Devices): string | undefined => Object.values(oCameras)[0]?.deviceId

/**
 * True leaves the microphone to the browser. A named one is asked for as exact: if it is gone, the
 * request fails instead of taking another.
 */
export function getAudioConstraints(deviceId?: string | null): MediaTrackConstraints | true {
  return nameDevice(deviceId ?? null) ? { deviceId: { exact: deviceId! } } : true
}

/**
 * Device and side are exact, so no other camera is taken in their place. Size and rate are ideal:
 * the browser comes as near as it can and does not fail over them.
 */
function getVideoConstraints(
  deviceId: string | undefined,
  facingMode: CameraFacing | undefined,
  { resolution, framerate }: CameraSettings,
): MediaTrackConstraints {
  const { width, height } = CAMERA_RESOLUTIONS[resolution]
  return {
    ...(deviceId && { deviceId: { exact: deviceId } }),
    ...(facingMode && { facingMode: { exact: facingMode } }),
    width: { ideal: width },
    height: { ideal: height },
    frameRate: { ideal: CAMERA_FRAMERATES[framerate].framerate },
  }
}

/** Phones tell their cameras apart by the side that they look to. */
export function getChosenVideoConstraints(choices: Choices, devices: Devices): MediaTrackConstraints | null {
  const settings = getCameraSettings(choices, devices)
  const id = nameDevice(choices.oSelectedCamera)
  // The choice is a side here, so it goes into facingMode and not into deviceId. With nothing
  // chosen it is the front, and the answer is not null even if no camera is listed.
  if (Environment.isMobileOs)
    return getVideoConstraints(undefined, (id as CameraFacing) || CameraFacing.Front, settings)
  const camera = id || getFirstCamera(devices)
  return camera ? getVideoConstraints(camera, undefined, settings) : null
}

type ChosenCamera = Pick<MediaDevicesChoice, 'cActiveVideoConstraints' | 'cActiveCameraSettings'>

/** Before somebody has allowed it, no camera has a name: then any will do. */
export const getCameraConstraints = ({ cActiveVideoConstraints, cActiveCameraSettings }: ChosenCamera) =>
  cActiveVideoConstraints ?? getVideoConstraints(undefined, undefined, cActiveCameraSettings)

/** The settings of all cameras once the chosen one has changed; null when nothing changes. */
export function changeCameraSettings(choices: Choices, change: Partial<CameraSettings>): CamerasSettings | null {
  const id = nameDevice(choices.oSelectedCamera)
  if (!id) return null
  const changed = { ...choices.oCamerasSettings[id], ...change }
  const { resolution, framerate } = choices.oCamerasSettings[id] ?? {}
  // Compared with what is stored, not with the defaults: choosing a default value for the first
  // time still makes an entry.
  if (changed.resolution === resolution && changed.framerate === framerate) return null
  // The old record is left as it is, because a recording starts with the very object of its
  // session: a change in place would reach both.
  return { ...choices.oCamerasSettings, [id]: changed }
}
