export { installApplicationMenu } from './application-menu'
export { registerRecordingShortcut } from './recording-shortcut'
