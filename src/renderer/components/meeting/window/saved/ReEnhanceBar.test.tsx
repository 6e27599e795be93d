import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { setMeetingNotes } from '@renderer/meeting/state/notes'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { ENHANCE, fakeMeetingSave, MEETING, streamOf } from '@test/pages/fake-meeting-save'
import { render } from '@test/pages/render'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ReEnhanceBar } from './ReEnhanceBar'

const STAND_UP = { id: 'stand-up', name: 'Stand-up' } as MeetingTemplate
const [AI_START, AI_END] = ['<!--ai-start-->', '<!--ai-end-->']

/** `enhanced` are the notes on screen. Returns how they are written anew. */
async function enhanceAgain(own: string, enhanced: string, answer: string, editMeanwhile = (notes: string) => notes) {
  const { cloud, rows } = await fakeMeetingSave()
  const { meetingSessionId: id } = MEETING
  const row = { id, notes_markdown: own, transcript_json: JSON.stringify(MEETING.transcriptTurns) }
  rows.set(id, { ...row, transcript_id: 't1', media_id: 'm1', status: 'complete' } as never)
  useMeetingStore.getState().startMeeting({ meetingSessionId: id, title: 'Budget', detectionMethod: 'manual' })
  useMeetingStore.getState().setSelectedTemplate(STAND_UP)
  setMeetingNotes(own)
  let onScreen = enhanced
  cloud.answer(ENHANCE, (request) => {
    onScreen = editMeanwhile(onScreen)
    return streamOf(answer)(request)
  })
  const onEnhanced = vi.fn()
  render(<ReEnhanceBar meetingSessionId={id} getEnhancedNotes={() => onScreen} onEnhanced={onEnhanced} />)
  await page.getByRole('button', { name: 'Write again' }).click()
  await expect.poll(() => onEnhanced.mock.calls).toHaveLength(1)
  return {
    sent: await cloud.requestsOf(ENHANCE)[0]?.json(),
    written: onEnhanced.mock.lastCall?.[0],
    templateId: onEnhanced.mock.lastCall?.[1],
  }
}

test('notes that are written anew keep what the person wrote and changed after Stop, and meanwhile', async () => {
  const enhanced = `- mine, corrected\n${AI_START}\n- old\n${AI_END}\n- after Stop`
  const { sent, written, templateId } = await enhanceAgain(
    '- mine',
    enhanced,
    '- mine, corrected\n- new\n- after Stop',
    (notes) => `${notes.replace('after Stop', 'changed')}\n- meanwhile`,
  )
  expect(sent).toMatchObject({ notes: '- mine, corrected\n- after Stop' })
  expect(templateId).toBe(STAND_UP.id)
  expect(written).toBe(`- mine, corrected\n- changed\n- meanwhile\n${AI_START}\n- new\n${AI_END}`)
})

test.each([
  ['after a rewrite by a model they begin with what the person typed', '- mine', `${AI_START}\nMine!\n${AI_END}`],
  ['the line that stands for no notes goes', '', 'No notes were taken.'],
])('notes that are written anew: %s', async (_what, own, enhanced) => {
  const { written } = await enhanceAgain(own, enhanced, '- new')
  expect(written.replace(`${AI_START}\n- new\n${AI_END}`, '').trim()).toBe(own)
})
