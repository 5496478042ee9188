// What fills the screen with a picture or a video, and films that stand for pictures. It comes after the first screen.
import './viewing/film-pictures'
export { openGallery, openMediaList } from './viewing/gallery'
export { openOneTime } from './viewing/one-time-viewer'
export { openPhotoViewer } from './viewing/photo-viewer'
