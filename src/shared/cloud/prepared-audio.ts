/** `POST /transcripts/:id/prepare-audio`, repeated while the answer is `preparing`. */

export interface PrepareAudioRequest {
  reason: 'load_failed'
  /** Of the media element that could not play the sound. */
  errorCode?: number
}

/** Ready sound is another file than the one that failed. */
export type PreparedAudio =
  | { status: 'ready'; audioUrl?: string; audioPresignedUrl?: string; storagePath?: string }
  | { status: 'preparing'; etaSec: number | null }
  | { status: 'failed'; error: string }
