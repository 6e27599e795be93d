/**
 * An AI helper of the meeting window: what it asks a language model, and how it reads the answer. The page runs it on
 * this computer, and the cloud service runs the same one.
 */
export interface AiHelper<Request, Answer> {
  /** Also its path in the service: `POST /meetings/<name>` takes the request and replies with the answer. */
  name: string
  /** What the list of local work calls it. */
  task?: 'names' | 'decisions'
  prompt(request: Request): HelperPrompt
  /** Null when the model's text is of no use. */
  read(text: string, request: Request): Answer | null
  /** Validates an answer that arrived as JSON. */
  shape(value: unknown): Answer | null
  /** The model understood and found nothing. A larger one may find more. */
  isEmpty?(answer: Answer): boolean
}

/** The model reads the transcript first, then the question. */
export interface HelperPrompt {
  system: string
  transcript: string
  question: string
}

export interface MeetingFacts {
  meetingTitle?: string
  attendees?: readonly string[]
}

export interface TranscriptRequest extends MeetingFacts {
  transcriptText: string
}
