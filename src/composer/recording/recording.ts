// The recorders, apart from the rest: they come when the first chat is open.
export { showVideoNote, startVideoNoteRecording } from './video-recorder'
export { showVoiceNote, startVoiceRecording } from './voice-recorder'
export { mediaPermSheet } from './recording-trouble'
