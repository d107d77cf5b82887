import { Environment } from 'src/core/environment/environment'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { SOUNDS, type SoundName } from './sounds'

/** Sends what an element plays to one of the device's outputs. */
export async function setupPlayerAudioOutput(element: HTMLMediaElement, deviceId: string) {
  const output = deviceId === DEFAULT_MEDIA_DEVICE_ID ? '' : deviceId // elements have no name for the default one
  if (!Environment.isAudioSinkSupported || element.sinkId === output) return
  try {
    await element.setSinkId(output)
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

  get isLooping(): boolean {
    return this.isWanted && this.element.loop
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
