/** What all imaging sources need, in one piece. */
export { CsDicomRendererStore } from './cs-dicom-renderer-store'
export { openDicom } from '../sources/open-dicom'
export { SeriesAhead } from './series-ahead'
export { ViewerCsBinds } from '../tools/viewer-cs-binds'
export { findPlanes } from 'src/imaging/files/remote-planes'
