/** `PATCH /transcripts/:id/speakers` takes a list of these as `speakers`. */
export interface SpeakerRename {
  /** The id of the speaker's row, or the label of the voice. */
  id: string
  displayName: string
}
