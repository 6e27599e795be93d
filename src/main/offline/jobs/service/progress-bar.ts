import type { TranscriptionProgressEvent } from '@bridge/namespaces/offline/transcribe'

/** The service's events, and before them those of the conversion. */
export type FileProgress = TranscriptionProgressEvent | { stage: 'converting'; percent: number }

/** Converting is quick beside recognition, but an hour of video still takes a while. */
const CONVERSION_POINTS = 5

/** Gives the start of one bar to the conversion of a file, if it needs one, and the rest to its transcription. */
export function shareProgressBar(send: (progress: FileProgress) => void) {
  let converted = 0
  return {
    onConversion(share: number): void {
      converted = Math.max(converted, Math.round(Math.min(1, share) * CONVERSION_POINTS))
      send({ stage: 'converting', percent: converted })
    },
    onTranscription(event: TranscriptionProgressEvent): void {
      send({ ...event, percent: converted + Math.floor((event.percent * (100 - converted)) / 100) })
    },
  }
}
