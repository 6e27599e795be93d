/** Somebody in the invitation of a recorded meeting. */
export interface RecordingPerson {
  name: string | null
  email: string
}

export interface RecordingPeople {
  transcriptId: string
  people: RecordingPerson[]
}
