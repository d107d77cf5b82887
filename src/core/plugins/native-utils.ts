/*
 * Declares the app's own native functions for downloads, clipboard files, leaving the app and the
 * iOS back gesture, and registers them as one plugin, with a fallback class that is loaded on the
 * web.
 */
import { type PluginListenerHandle, registerPlugin } from '@capacitor/core'

type DownloadFile = { /** File URI. */ filePath: string; fileName: string; mimeType: string }

type ClipboardImport = {
  /**
   * The other fields are optional, so look at this one first.
   */
  success: boolean
  filePath?: string
  fileName?: string
  mimeType?: string
  size?: number
  reason?: string
}

export type NativeUtilsPlugin = {
  /** Copies files into the phone's download folder; one result per file, in order. */
  downloadFiles(options: {
    files: DownloadFile[]
  }): Promise<{ results: { success: boolean; reason?: string }[]; folderName: string }>
  importCurrentClipboardFile(): Promise<ClipboardImport>
  deleteClipboardImport(options: { filePath: string }): Promise<{ success: boolean; reason?: string }>
  exitApp(): Promise<void>
  /**
   * The handle it resolves to removes the listener again.
   */
  addListener(event: 'iosBackGesture', listener: () => void): Promise<PluginListenerHandle>
}

export const NativeUtils = registerPlugin<NativeUtilsPlugin>('NativeUtils', {
  web: () => import('./web-fallbacks').then(({ NativeUtilsWeb }) => new NativeUtilsWeb()),
})
