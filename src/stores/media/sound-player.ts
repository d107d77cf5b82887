import { Environment } from 'src/core/environment'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { SOUNDS, type SoundName } from './sounds'

/** Sends what an element plays to one of the device's outputs. */
export async function setupPlayerAudioOutput(element: HTMLMediaElement, deviceId: string) {
  if (!Environment.isAudioSinkSupported || deviceId === DEFAULT_MEDIA_DEVICE_ID) return
  try {
    await element.setSinkId(deviceId)
    element.setAttribute('data-sinkId', deviceId)
  } catch (error) {
    console.error('failed to set sound output', error)
  }
}

/** One sound on one output. */
export class SoundPlayer {
  private readonly element: HTMLAudioElement
  private readonly isReady: Promise<void>
  private isWanted = false

  constructor(
    private readonly sound: SoundName,
    output: string,
  ) {
    this.element = new Audio(SOUNDS[sound].file)
    this.element.disableRemotePlayback = true
    this.isReady = setupPlayerAudioOutput(this.element, output)
  }

  set volume(value: number) {
    this.element.volume = value
  }

  /** From the start; a browser that nobody has touched yet refuses, and there is silence. */
  async play(loop = SOUNDS[this.sound].loop ?? false) {
    this.isWanted = true
    await this.isReady
    if (!this.isWanted) return
    this.element.loop = loop
    this.element.currentTime = 0
    await this.element.play().catch(() => undefined)
  }

  stop() {
    this.isWanted = false
    this.element.pause()
  }
}
