import { registerPlugin } from '@capacitor/core'

type Asset = { assetId: string }

/** Plays sounds where the page itself may not: in the iOS app before somebody has touched it. */
export type NativeAudioPlugin = {
  configure(options: {
    focus: boolean
    background: boolean
    ignoreSilent: boolean
    showNotification: boolean
  }): Promise<void>
  preload(options: Asset & { assetPath: string; volume: number; isUrl: boolean }): Promise<void>
  play(options: Asset & { time: number }): Promise<void>
  loop(options: Asset): Promise<void>
  stop(options: Asset): Promise<void>
  setVolume(options: Asset & { volume: number }): Promise<void>
}

export const NativeAudio = registerPlugin<NativeAudioPlugin>('NativeAudio')
