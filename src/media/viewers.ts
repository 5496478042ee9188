// What fills the screen with a picture or a video. It comes after the first screen.
export { openGallery, openMediaList } from './viewing/gallery'
export { openOneTime } from './viewing/one-time-viewer'
export { openPhotoViewer } from './viewing/photo-viewer'
