/** What all imaging sources need, in one piece. */
export { CsDicomRendererStore } from './cs-dicom-renderer-store'
export { openDicom } from './open-dicom'
export { SeriesAhead } from './series-ahead'
export { ViewerCsBinds } from './viewer-cs-binds'
export { findPlanes } from 'src/imaging/remote-planes'
