/*
 * Words the request to divide a timed transcript into chapters, with a suggested chapter length
 * that grows with the recording. The Start, Headline and Summary labels it asks for are those that
 * `parseLocalChapters` looks for, so the two must change together.
 */
import type { Seconds } from '../time/durations'
import type { ChaptersTranscript } from './chapters-transcript'

/**
 * Must stay in rising order, because the first fitting entry is taken.
 */
const CHAPTER_LENGTHS = [
  { upToMinutes: 6, length: '1 to 2' },
  { upToMinutes: 20, length: '2 to 4' },
  { upToMinutes: 75, length: '4 to 8' },
]

export function buildLocalChaptersPrompt({ text, durationSec }: ChaptersTranscript): string {
  return `You are creating chapter summaries of a recording. Each line of its transcript begins with its time.

TRANSCRIPT:
\`\`\`transcript
${text}
\`\`\`

Divide these lines into chapters, each ${chapterLengthHint(durationSec)}. The first chapter begins with the first line, and a new one begins where the subject changes. Use only what the transcript says, and write headlines and summaries in its language.

Answer with one numbered block for each chapter and nothing else. Keep the bold labels in English:

1. **Start:** <the time of the chapter's first line, copied from the transcript>
**Headline:** <three to eight words>
**Summary:** <one or two sentences>
`
}

function chapterLengthHint(durationSec: Seconds): string {
  // 1200 seconds still give `2 to 4`, and 1201 give `4 to 8`.
  const length = CHAPTER_LENGTHS.find(({ upToMinutes }) => durationSec <= upToMinutes * 60)?.length ?? '8 to 15'
  return `roughly ${length} minutes long`
}
