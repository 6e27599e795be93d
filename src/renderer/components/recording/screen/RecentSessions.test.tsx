import { meetingSessions } from '@bridge/namespaces/meeting-sessions'
import { recorder } from '@bridge/namespaces/recorder'
import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { useUploadStore } from '@renderer/lib/upload/store'
import { type MeetingVideoLink, putMeetingVideoLink } from '@renderer/meeting/screen/links'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { RecentSessions } from './RecentSessions'

const session = (session_id: string, changes: Partial<RecordingSessionRow> = {}) =>
  ({
    ...{ session_id, friendly_name: session_id, status: 'stopped', recording_type: 'screen', transcript_id: null },
    ...{ created_at: 1, duration_sec: 5, ...changes },
  }) as RecordingSessionRow

const rows = () =>
  [...document.querySelectorAll('li')].map((row) => [
    row.querySelector('bdi')?.textContent,
    row.querySelector('.flex-1 > .text-small')?.textContent,
    row.querySelector('a')?.getAttribute('href') ?? null,
  ])

test('each screen recording says where it is, and leads there', async () => {
  localStorage.clear()
  const link = { engine: 'local', state: 'kept-local', localAttach: 'attached', streamingSessionId: null } as const
  for (const id of ['kept', 'deleted']) {
    const meeting = { meetingSessionId: id, screenSessionId: `of ${id}`, title: `Meeting ${id}` }
    const recording = { mediaId: `local-${id}`, transcriptId: `local-staging:${id}`, createdAt: 1, updatedAt: 1 }
    putMeetingVideoLink({ ...link, ...meeting, ...recording } satisfies MeetingVideoLink)
  }
  queryClient.setQueryData(TRANSCRIPTS_KEY, [{ id: 't1', mediaId: 'film' }])
  queryClient.setQueryData(queryKeys.trashedSessions, { sessions: [{ transcript_id: 't2' }, { transcript_id: null }] })
  fakeDesktop.handle(meetingSessions.list, () => [{ id: 'kept' } as never])
  const upload = { id: 'u', sessionId: 'sending', kind: 'screen', status: 'pending' } as UploadQueueItem
  useUploadStore.setState({ queue: [upload] })
  onTestFinished(() => useUploadStore.setState({ queue: [] }))
  const stored = [
    session('new'),
    session('sending'),
    session('sent', { status: 'uploaded', audio_media_id: 'sound', video_media_id: 'film' }),
    session('deleted', { status: 'uploaded', transcript_id: 't2' }),
    session('here', { transcript_id: 'local-staging:a' }),
    session('of kept'),
    session('of deleted'),
    ...Array.from({ length: 5 }, (_, index) => session(`old ${index}`)),
  ]
  fakeDesktop.handle(recorder.getSessions, (limit) => stored.slice(0, limit))
  render(<RecentSessions />)

  await expect.poll(rows).toHaveLength(10)
  await expect
    .poll(() => rows().slice(0, 7))
    .toEqual([
      ['new', 'Ready to edit', '/screen-editor/new'],
      ['sending', 'Uploading', '/screen-editor/sending'],
      ['sent', 'In the cloud', '/transcripts/t1'],
      ['deleted', 'In the trash', '/transcripts/t2'],
      ['here', 'Transcribed here', '/transcript/local/a'],
      ['Meeting kept', 'Video of a meeting', '/transcript/local/kept'],
      ['of deleted', 'Ready to edit', '/screen-editor/of%20deleted'],
    ])
  await page.getByRole('button', { name: 'Show all' }).click()
  await expect.poll(rows).toHaveLength(12)
  await expect.element(page.getByRole('link', { name: 'old 3' })).toHaveFocus()
  await expect.element(page.getByRole('button', { name: 'Show all' })).not.toBeInTheDocument()
})
