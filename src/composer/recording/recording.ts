// The recorders, apart from the rest: they come when the first chat is open.
export { startVideoNoteRecording } from './video-recorder'
export { startVoiceRecording } from './voice-recorder'
