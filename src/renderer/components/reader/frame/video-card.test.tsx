import { localRecordings } from '@bridge/namespaces/offline/queue'
import { recorder } from '@bridge/namespaces/recorder'
import { asStagingId } from '@shared/ids'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { VideoCard } from './VideoCard'

test.each([
  { where: 'on this computer', id: 'local:a', transcript_id: 'local-staging:a' },
  { where: 'in the account', id: 't1', transcript_id: 't1' },
])('a month after a meeting $where, its video can still be edited', async ({ id, transcript_id }) => {
  localStorage.clear()
  fakeDesktop.handle(localRecordings.getAudioPath, () => ({ ok: true as const, fileUrl: '/a', isVideo: true }))
  const film = { session_id: 's1', recording_type: 'screen', status: 'stopped', transcript_id } as RecordingSessionRow
  fakeDesktop.handle(recorder.getSessions, () => [{ ...film, session_id: 's2', transcript_id: null }, film])
  const recording = openRecording({ id, clientStagingId: asStagingId('a'), sourceType: 'meeting' })
  render(inReader(<VideoCard recording={recording} />))
  const link = page.getByRole('link', { name: 'Trim or save the video' })
  await expect.element(link).toHaveAttribute('href', '/screen-editor/s1')
})
