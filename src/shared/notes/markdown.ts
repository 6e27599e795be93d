/** The one reader and the one writer of the notes' Markdown. Time stamps, AI markers and pictures survive both. */
export { readNotesMarkdown } from './markdown/read'
export { writeNotesMarkdown } from './markdown/write'
