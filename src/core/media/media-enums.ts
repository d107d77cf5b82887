/*
 * Offers the choices for camera and screen-sharing streams, each as an enum whose members key a
 * table of labels and stream values. A member stands for the choice and the table turns it into
 * numbers, so code can hold the short string and look up the rest. Because the tables are typed as
 * full records, a new member without an entry doesn't compile. The labels are text keys, not text
 * to show.
 */
import type { TextKey } from '../language/i18n'
/** The values are the standard facing modes of cameras. */
export enum CameraFacing {
  Front = 'user',
  Back = 'environment',
}

/**
 * Each entry repeats its key as `facingMode`, so code that has only the entry still knows which
 * camera it stands for.
 */
export const CAMERA_FACINGS: Readonly<Record<CameraFacing, { label: TextKey; facingMode: CameraFacing }>> = {
  [CameraFacing.Front]: { label: 'content.labels.front_camera', facingMode: CameraFacing.Front },
  [CameraFacing.Back]: { label: 'content.labels.back_camera', facingMode: CameraFacing.Back },
}

/** From the smallest to the largest. */
export enum CameraResolution {
  Low = 'Low',
  Medium = 'Medium',
  High = 'High',
  Ultrahigh = 'Ultrahigh',
  Superior = 'Superior',
}

/**
 * Every size is 16:9 and wider than high, for example 640 × 360 and 3840 × 2160.
 */
export const CAMERA_RESOLUTIONS: Readonly<Record<CameraResolution, { label: TextKey; width: number; height: number }>> =
  {
    [CameraResolution.Low]: { label: 'content.labels.resolution_basic', width: 640, height: 360 },
    [CameraResolution.Medium]: { label: 'content.labels.resolution_medium', width: 1280, height: 720 },
    [CameraResolution.High]: { label: 'content.labels.resolution_high', width: 1920, height: 1080 },
    [CameraResolution.Ultrahigh]: { label: 'content.labels.resolution_ultrahigh', width: 2560, height: 1440 },
    [CameraResolution.Superior]: { label: 'content.labels.resolution_superior', width: 3840, height: 2160 },
  }

export enum CameraFramerate {
  F6 = 'F6',
  F15 = 'F15',
  F30 = 'F30',
}

/**
 * The number stands in the member's name and again in `framerate`; nothing ties the two, so change
 * them together.
 */
export const CAMERA_FRAMERATES: Readonly<Record<CameraFramerate, { label: TextKey; framerate: number }>> = {
  [CameraFramerate.F6]: { label: 'content.labels.framerate_basic', framerate: 6 },
  [CameraFramerate.F15]: { label: 'content.labels.framerate_medium', framerate: 15 },
  [CameraFramerate.F30]: { label: 'content.labels.framerate_high', framerate: 30 },
}

export enum SharingQuality {
  Low = 'Low',
  Medium = 'Medium',
  High = 'High',
}

/** Limits of a screen-sharing stream; none for the highest quality. */
export const SHARING_QUALITIES: Readonly<
  Record<SharingQuality, { label: TextKey; maxWidth?: number; maxHeight?: number }>
> = {
  [SharingQuality.Low]: { label: 'content.labels.sharing_quality_basic', maxWidth: 1280, maxHeight: 720 },
  [SharingQuality.Medium]: { label: 'content.labels.sharing_quality_medium', maxWidth: 1920, maxHeight: 1080 },
  [SharingQuality.High]: { label: 'content.labels.sharing_quality_high' },
}

export enum SharingFramerate {
  F3 = 'F3',
  F6 = 'F6',
  F15 = 'F15',
}

/**
 * The same three label keys as for cameras, on lower rates: `framerate_basic` is 3 pictures a
 * second here and 6 there.
 */
export const SHARING_FRAMERATES: Readonly<Record<SharingFramerate, { label: TextKey; framerate: number }>> = {
  [SharingFramerate.F3]: { label: 'content.labels.framerate_basic', framerate: 3 },
  [SharingFramerate.F6]: { label: 'content.labels.framerate_medium', framerate: 6 },
  [SharingFramerate.F15]: { label: 'content.labels.framerate_high', framerate: 15 },
}
