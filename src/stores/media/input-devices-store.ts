/*
 * Keeps the connected cameras and microphones and what each camera can do, and hands the speakers
 * on to the sounds store. At the start it subscribes to the browser's events before it lists the
 * devices, and each event lists them anew. On a phone the cameras come from a fixed table instead,
 * with no events. Capabilities take a path of their own: they are learnt from a running track,
 * kept by device id and written to the public settings, from which the next start reads them.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { CAMERA_FACINGS } from 'src/core/media/media-enums'
import { isFit, mapOf, text } from 'src/core/validation/readers'
import { getMediaDevices, type MediaDevice } from 'src/storage/media/streams'
import type { RootStore } from '../root-store'
import { PublicSettingKey, readPublicSetting } from '../settings/public-settings'
import { like } from '../settings/setting-checks'
import type { CameraCapabilities } from './camera-capabilities'

export type MediaDevices = Readonly<Record<string, MediaDevice>>
type CamerasCapabilities = Readonly<Record<string, CameraCapabilities>>

const byId = (devices: MediaDevice[]): MediaDevices =>
  Object.fromEntries(devices.map(device => [device.deviceId, device]))

const readsCapabilities = mapOf(text, like({ resolutions: [], framerates: [] }))

/** The cameras and microphones that this device has right now, and what each camera can do. */
export class InputDevicesStore extends BaseStore {
  @observable accessor oBusy = false
  @observableRef accessor oCameras: MediaDevices = {}
  @observableRef accessor oMicrophones: MediaDevices = {}
  /** Known once a camera has shown its picture. */
  @observableRef accessor oCamerasCapabilities: CamerasCapabilities = {}
  /**
   * Set by a request and cleared before each reading. If it is set again by the time the answer is
   * there, that answer is out of date.
   */
  private updateRequested = false

  constructor(readonly _root: RootStore) {
    super('InputDevices')
  }

  @bind @log() async initialize() {
    // Not awaited: the list of devices does not depend on it, and a failure only goes to the
    // console.
    this.getCachedCamerasCapabilities().catch(error => console.error('Cameras:', error))
    this.subscribeDevicesEvents()
    await this.getDevices()
  }

  /** Asked again while it runs, it starts over: what it has read by then is no longer so. */
  @bind @log() async getDevices() {
    if (Environment.isMobileOs) return this.setCameras(this.listPhoneCameras())
    // Has to come before the check of oBusy: a call that finds the store busy leaves its wish here
    // and returns at once, before the new list is there.
    this.updateRequested = true
    if (this.oBusy) return
    this.setBusy(true)
    try {
      const { videoInput, audioInput, audioOutput } = await this.readDevices()
      this._root.soundsStore.updateDevices(byId(audioOutput))
      this.setMicrophones(byId(audioInput))
      this.setCameras(byId(videoInput))
    } finally {
      // Needed after a failure too, or each later call would stop at the check above.
      this.setBusy(false)
    }
  }

  private async readDevices() {
    for (;;) {
      this.updateRequested = false
      // A failure is held back until it is clear that nobody has asked again. If somebody has, it
      // is dropped like any outdated answer; only the failure of the last reading is thrown.
      const [answer] = await Promise.allSettled([getMediaDevices()])
      if (this.updateRequested) continue
      if (answer.status === 'rejected') throw answer.reason
      return answer.value
    }
  }

  /** Their names are keys of texts: a choice is stored by its name, and has to outlive a change of the language. */
  private listPhoneCameras(): MediaDevices {
    return byId(
      Object.entries(CAMERA_FACINGS).map(([deviceId, { label }]) => ({ deviceId, label, type: 'videoinput' })),
    )
  }

  /** Devices have no names before somebody has allowed their use. */
  @bind @log() subscribeDevicesEvents() {
    if (Environment.isMobileOs) return
    // Nobody waits for a listing that an event has started, so its errors have to be caught here.
    const update = () => void this.getDevices().catch(error => console.error('Input devices:', error))
    navigator.mediaDevices?.addEventListener('devicechange', update)
    for (const name of ['microphone', 'camera'] as PermissionName[]) {
      // Not every browser tells.
      navigator.permissions?.query({ name }).then(
        status => status.addEventListener('change', () => setTimeout(update)),
        () => undefined,
      )
    }
  }

  @bind @log() async getCachedCamerasCapabilities() {
    const known = await readPublicSetting(this._root.publicDb, PublicSettingKey.PublicCamerasCapabilities)
    // Stored data of another shape is passed over, and the capabilities stay as they are.
    if (isFit(readsCapabilities, known)) this.setCamerasCapabilities(known as CamerasCapabilities)
  }

  /** Looks up what the camera behind a running picture can do. */
  @bind @log('deviceId') async testCameraCapabilitiesByTrack(deviceId: string, track: MediaStreamTrack) {
    // Not every browser has this method; without it the camera stays unknown, and its settings are
    // not narrowed.
    const capabilities = track.getCapabilities?.()
    if (!capabilities) return
    const { isSameCapabilities, listCapabilities } = await import('./camera-capabilities')
    const found = listCapabilities(capabilities)
    // Read after the import has been awaited: from here to the new record nothing else can run, so
    // entries that other tracks have added meanwhile are kept.
    const known = this.oCamerasCapabilities[deviceId]
    // Spares a write each time that a known camera is started.
    if (known && isSameCapabilities(known, found)) return
    this.setCamerasCapabilities({ ...this.oCamerasCapabilities, [deviceId]: found })
    const { PublicCamerasCapabilities } = PublicSettingKey
    // Writes the record of all cameras, as the line before has just set it, and not only the new
    // entry.
    await this._root.publicDb.Setting.createUpdate(PublicCamerasCapabilities, this.oCamerasCapabilities)
  }

  @actionBound @log('value') setBusy(value: boolean) {
    this.oBusy = value
  }
  @actionBound @log('value') setCameras(value: MediaDevices) {
    this.oCameras = value
  }
  @actionBound @log('value') setMicrophones(value: MediaDevices) {
    this.oMicrophones = value
  }
  @actionBound @log('value') setCamerasCapabilities(value: CamerasCapabilities) {
    this.oCamerasCapabilities = value
  }
}
