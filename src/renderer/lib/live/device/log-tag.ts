export const LOG_TAG = '[OfflineRecording]'
