import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { setMeetingNotes } from '@renderer/meeting/state/notes'
import { ENHANCE, fakeMeetingSave, MEETING, streamOf } from '@test/pages/fake-meeting-save'
import { render } from '@test/pages/render'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ReEnhanceBar } from './ReEnhanceBar'

const [AI_START, AI_END] = ['<!--ai-start-->', '<!--ai-end-->']

test('notes that are written anew keep what the person added after Stop, and meanwhile', async () => {
  const { cloud, rows } = await fakeMeetingSave()
  const { meetingSessionId: id } = MEETING
  const row = { id, notes_markdown: '- mine', transcript_json: JSON.stringify(MEETING.transcriptTurns) }
  rows.set(id, { ...row, transcript_id: 't1', media_id: 'm1', status: 'complete' } as never)
  useMeetingStore.getState().startMeeting({ meetingSessionId: id, title: 'Budget', detectionMethod: 'manual' })
  setMeetingNotes('- mine')
  let enhanced = `- mine\n${AI_START}\n- old\n${AI_END}\n- after Stop`
  cloud.answer(ENHANCE, (request) => {
    enhanced += '\n- meanwhile'
    return streamOf('- mine\n- new\n- after Stop')(request)
  })
  const onEnhanced = vi.fn()
  render(<ReEnhanceBar meetingSessionId={id} getEnhancedNotes={() => enhanced} onEnhanced={onEnhanced} />)
  await page.getByRole('button', { name: 'Enhance again' }).click()
  await expect
    .poll(() => onEnhanced.mock.calls)
    .toEqual([[`- mine\n${AI_START}\n- new\n${AI_END}\n- after Stop\n- meanwhile`]])
  expect(await cloud.requestsOf(ENHANCE)[0]?.json()).toMatchObject({ notes: '- mine\n- after Stop' })
})
