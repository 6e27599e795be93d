/*
 * Gives the short texts for the choice between the cloud and this computer, with the notes on how
 * far the local engine is; {percent} is a slot for the download's progress.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const engineWords = defineWords('desktop', {
  v2StartCloud: 'Cloud',
  v2MeetingEngineLocal: 'This computer',
  startEngineLegend: 'Where it is transcribed',
  startEngineCloudNote: 'The sound is sent to the cloud as you speak.',
  startEngineLocalNote: 'Transcribed here, also without a connection.',
  startEngineReady: 'Ready',
  startEngineNoConnection: 'No connection',
  startEngineSetUp: 'Set up with one download',
  startEngineDownloading: 'Downloading',
  startEngineDownloadingPercent: 'Downloading, {percent}%',
  startEngineRedownload: 'Needs a new download',
})
