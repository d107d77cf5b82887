import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import { translate } from 'src/core/i18n'
import {
  CAMERA_FACINGS,
  CAMERA_FRAMERATES,
  CAMERA_RESOLUTIONS,
  type CameraFacing,
  type CameraFramerate,
  type CameraResolution,
} from 'src/core/media/media-enums'
import { getMediaDevices, type MediaDevice } from 'src/storage/media/streams'
import type { RootStore } from '../root-store'

export type MediaDevices = Readonly<Record<string, MediaDevice>>
type CameraCapabilities = { resolutions: CameraResolution[]; framerates: CameraFramerate[] }

const byId = (devices: MediaDevice[]): MediaDevices =>
  Object.fromEntries(devices.map(device => [device.deviceId, device]))

/** The cameras, microphones and audio outputs that this device has right now. */
export class InputDevicesStore extends BaseStore {
  @observableRef accessor oCameras: MediaDevices = {}
  @observableRef accessor oMicrophones: MediaDevices = {}
  @observableRef accessor oCamerasCapabilities: Readonly<Record<string, CameraCapabilities>> = {}

  constructor(readonly _root: RootStore) {
    super('InputDevices')
  }

  async initialize() {
    navigator.mediaDevices?.addEventListener('devicechange', () => void this.updateDevices().catch(console.error))
    await this.updateDevices()
  }

  @bind async updateDevices() {
    const { videoInput, audioInput, audioOutput } = await getMediaDevices()
    this.setDevices(Environment.isMobileOs ? this.phoneCameras() : byId(videoInput), byId(audioInput))
    this._root.soundsStore.setSpeakers(Environment.isMobileOs ? {} : byId(audioOutput))
  }

  private phoneCameras(): MediaDevices {
    const entries = Object.entries(CAMERA_FACINGS).map(([deviceId, { label }]) => {
      return [deviceId, { deviceId, label: translate(label), type: 'videoinput' as const }]
    })
    return Object.fromEntries(entries)
  }

  @actionBound setDevices(cameras: MediaDevices, microphones: MediaDevices) {
    this.oCameras = cameras
    this.oMicrophones = microphones
  }

  static getAudioConstraints(deviceId?: string): MediaTrackConstraints | true {
    return deviceId ? { deviceId: { exact: deviceId } } : true
  }

  static getVideoConstraints(
    deviceId: string | undefined,
    facingMode: CameraFacing | undefined,
    resolution: CameraResolution,
    framerate: CameraFramerate,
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
}
