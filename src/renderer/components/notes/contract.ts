/** What a host of the notes editors needs. Nothing here loads the editor's code. */
import type { NotesNode } from '@shared/notes/document'
import type { Milliseconds, Seconds } from '@shared/time/durations'

/** Fired on `window` once the person's notes are in the database. */
export const NOTES_SAVED_EVENT = 'meeting-notes-saved'

/** Markdown, or blocks such as those of a marked moment. */
export type NotesContent = string | NotesNode[]

/** Every change made through it is one step of Undo, and is reported and saved like typing. */
export interface NotesEditorHandle {
  readonly isDestroyed: boolean
  /** With the markers of the AI text that the person has not edited. */
  getMarkdown(): string
  setMarkdown(markdown: string): void
  /**
   * Below the line at the cursor, which is neither cut in two nor replaced. Takes the focus, unless the person has typed
   * on since `askedAt`, by `performance.now()`: the cursor then stays where it is.
   */
  insertAtCursor(content: NotesContent, askedAt?: Milliseconds): void
  /** Leaves the focus and the cursor where they are. */
  insertAtEnd(content: NotesContent): void
  /** At the cursor, with an empty paragraph after it. With its file, a picture of many megabytes shows much sooner. */
  insertImage(image: { src: string; title?: string }, options?: { file?: Blob; askedAt?: Milliseconds }): void
  getHeadings(): string[]
  /** Puts the cursor into that heading and scrolls to it. Returns false when there is none. */
  goToHeading(heading: string): boolean
  /** The cursor and the focus stay where they are. */
  scrollToEnd(): void
  focus(): void
  /** For a change of what is saved beside the text. */
  saveSoon(): void
  /** Saves now what waits for the autosave. Never rejects: a failure is shown and tried again. */
  flush(): Promise<void>
}

/** Return the promise of the request: when it settles without an answer, the editor stops waiting for one. */
export type EnhanceSelection = (originalText: string, replaceWith: (newText: string) => void) => Promise<void> | void

/** A button for each of these is shown only when it is given. */
export interface ScreenshotActions {
  onScreenshot?: () => void
  onCrop?: () => void
  /** Counted from 0. */
  screenshotDisplayIndex?: number
  onToggleScreenshotDisplay?: () => void
}

export interface NotesEditorProps extends ScreenshotActions {
  /** After every change, so at every key: write the text only when it is needed. It has no AI markers. */
  onChange?: (readMarkdown: () => string) => void
  /** The handle once the editor exists, and null when it is gone. A `useState` setter fits. */
  onReady?: (editor: NotesEditorHandle | null) => void
  onEnhanceSelection?: EnhanceSelection
  /** Without it, "[~12:30]" is plain text. */
  onTimestampClick?: (time: Seconds) => void
  /** The editor fills the height that it is given and scrolls inside it. Without a height it grows with the text. */
  className?: string
}

export interface MeetingNotesEditorProps extends NotesEditorProps {
  /** Read once. Give the editor the session's id as its `key`. */
  initialContent: string
  meetingSessionId: string
  /** The times come from the meeting store's clock. */
  lineTimesOn?: boolean
}

export interface EnhancedNotesEditorProps extends NotesEditorProps {
  /** With its markers. A text that the editor did not report itself replaces the document, as one step of Undo. */
  content: string
  readOnly?: boolean
  /** Its name for screen readers, when it shows other notes than the enhanced ones. */
  label?: string
  /** Reject when the notes were not saved: the editor says so and tries again. */
  onSave?: (markdownWithMarkers: string, claimedIds: string[]) => unknown
  /** What is typed while `onSave` waits for the cloud, to be stored on this computer. Never rejects. */
  onKeep?: (markdownWithMarkers: string) => unknown
}
