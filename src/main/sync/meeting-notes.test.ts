import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { asStagingId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import { readLocalMeetingNotes } from './meeting-notes'

const TALK = { clientStagingId: asStagingId('talk'), serverTranscriptId: 't1' }
const KEY = 'local-staging:talk'
const WRITE_UP = '## Budget\n<!--ai-start-->\nAgreed.\n<!--ai-end-->'
const COPY = '## Budget\nAgreed.\n'

test.each([
  {
    what: 'typed notes and their write-up',
    rows: { [KEY]: { rawContent: '- Budget', enhancedContent: WRITE_UP, templateId: 'stand-up' } },
    notes: { contentMarkdown: '- Budget', enhancedContent: WRITE_UP, templateId: 'stand-up' },
  },
  {
    what: 'a copy of the write-up in both places',
    rows: { [KEY]: { rawContent: COPY, enhancedContent: WRITE_UP } },
    saved: COPY,
    notes: null,
  },
  {
    what: 'notes saved at Stop beside a write-up',
    rows: { [KEY]: { rawContent: ' ', enhancedContent: WRITE_UP } },
    saved: '- Typed',
    notes: { contentMarkdown: '- Typed', enhancedContent: WRITE_UP },
  },
  {
    what: 'the summary of an upload before the notes of the meeting',
    rows: {
      [KEY]: { rawContent: 'Upload', notesKind: 'upload-summary' as const },
      meeting: { rawContent: 'Mine ![](data:image/png;base64,AAAA) ![b](https://a.test/b.png)' },
    },
    saved: '',
    notes: { contentMarkdown: 'Mine [screenshot] ![b](https://a.test/b.png)', enhancedContent: null },
  },
])('$what', ({ rows, saved, notes }) => {
  const db = memoryDatabase()
  for (const [id, row] of Object.entries(rows)) saveMeetingNotes(db, id, row)
  if (saved !== undefined) insertSaveQueueItem(db, ADA, { id: 'meeting', transcript_id: KEY, notes_markdown: saved })
  expect(readLocalMeetingNotes(db, ADA, TALK)).toEqual(notes)
})

test("another user's notes are never read", () => {
  const db = memoryDatabase()
  insertSaveQueueItem(db, BEN, { id: 'meeting', transcript_id: 't1', notes_markdown: 'His' })
  saveMeetingNotes(db, 'meeting', { rawContent: 'His' })
  expect(readLocalMeetingNotes(db, ADA, TALK)).toBeNull()
})
