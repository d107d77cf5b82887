/*
 * Holds the choice of camera, microphone, camera settings and video modificator for a single
 * recording. The values are taken from the session's settings once, in the constructor, and go
 * their own way from then on. The computed getters pass this store itself to the shared functions,
 * along with the store of input devices, so they follow a new choice as well as a change of the
 * devices.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'
import type { CameraFramerate, CameraResolution } from 'src/core/media/media-enums'
import type { VideoModificator } from 'src/core/media/video-modificator'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { CameraSettings } from '../settings/user-settings'
import {
  type CamerasSettings,
  changeCameraSettings,
  getAudioConstraints,
  getCameraSettings,
  getChosenVideoConstraints,
  type MediaDevicesChoice,
} from './devices-choice'

/** The choice of devices for one recording: it begins as the session's, which it leaves alone. */
export class LocalInputDevicesStore extends BaseStore implements MediaDevicesChoice {
  @observable accessor oSelectedMicrophone: string | null = null
  @observable accessor oSelectedCamera: string | null = null
  @observableRef accessor oCamerasSettings: CamerasSettings = {}
  @observableRef accessor oVideoModificator: VideoModificator | null = null

  constructor(
    readonly _root: RootStore,
    session?: SessionStore,
  ) {
    super('LocalInputDevices')
    // Everything then stays null or empty, which stands for the first camera, or the front one on
    // a phone, with default settings and any microphone.
    if (!session) return
    const { oSelectedMicrophone, oSelectedCamera, oCamerasSettings, oVideoModificator } = session.userSettingsStore
    this.setSelectedMicrophone(oSelectedMicrophone)
    this.setSelectedCamera(oSelectedCamera)
    this.setCamerasSettings(oCamerasSettings)
    this.setVideoModificator(oVideoModificator)
  }

  /**
   * Can change without a new choice: once the capabilities of the chosen camera are known, a
   * resolution that it lacks gives way to one that it has.
   */
  @computed get cActiveCameraSettings(): CameraSettings {
    return getCameraSettings(this, this._root.inputDevicesStore)
  }
  @computed get cActiveAudioConstraints() {
    return getAudioConstraints(this.oSelectedMicrophone)
  }
  /**
   * With no camera chosen this depends on the list: on a computer it is null until the first
   * camera appears.
   */
  @computed get cActiveVideoConstraints() {
    return getChosenVideoConstraints(this, this._root.inputDevicesStore)
  }

  @actionBound @log('value') setSelectedMicrophone(value: string | null) {
    this.oSelectedMicrophone = value
  }
  @actionBound @log('value') setSelectedCamera(value: string | null) {
    this.oSelectedCamera = value
  }
  @actionBound @log('value') setCamerasSettings(value: CamerasSettings) {
    this.oCamerasSettings = value
  }
  @actionBound @log('value') setVideoModificator(value: VideoModificator | null) {
    this.oVideoModificator = value
  }
  @actionBound @log('resolution') updateCameraResolution(resolution: CameraResolution) {
    // For camera 'two' without an entry, 'Low' turns {} into { two: { resolution: 'Low' } }. When
    // nothing changes or no camera is named, the same object is set again, which mobx does not
    // count as a change.
    this.setCamerasSettings(changeCameraSettings(this, { resolution }) ?? this.oCamerasSettings)
  }
  @actionBound @log('framerate') updateCameraFramerate(framerate: CameraFramerate) {
    this.setCamerasSettings(changeCameraSettings(this, { framerate }) ?? this.oCamerasSettings)
  }
}
