/** The notes of a meeting on the person's other computer. */
import { execute, selectValue } from '@main/database/statements'
import type { TranscriptNotes } from '@shared/cloud/meetings'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, inject, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { readNotes } from '../support/meeting-steps'
import { copyReadyProfile } from '../support/ready-profile'
import { launchReady } from '../support/transcription-steps'

/**
 * Passed as the options of `expect.poll`, so each of those checks may take up to 90 seconds, far
 * longer than a poll without options.
 */
const SLOWLY = { timeout: 90_000 }

/** Runs in the page. Its model gets the notes only once `writeUp` is called. */
async function saveMeeting(notes: string): Promise<void> {
  // The session is started, given its notes and stopped first, because the pipeline below is
  // handed the `id` of a session that has ended.
  const { id } = await desktopAPI.meeting.start({ title: 'Zebra', processingScope: 'local' })
  await desktopAPI.notes.save(id, notes)
  await desktopAPI.meeting.stop(id)
  // The patch sits on the prototype, so it also catches sockets of this page that were opened
  // before it. The real `send` is kept to pass everything else on.
  const send = WebSocket.prototype.send
  WebSocket.prototype.send = function (message) {
    // Messages may be text or bytes, and bytes are decoded so that one search for `llm:run` covers
    // both.
    const text = typeof message === 'string' ? message : new TextDecoder().decode(message as Uint8Array)
    if (!text.includes('llm:run')) return send.call(this, message)
    // The model's request is held back instead of sent. The closure keeps the socket and the
    // message, and `globalThis` is where a later `page.evaluate` can find it.
    Object.assign(globalThis, { writeUp: () => send.call(this, message) })
  }
  // Not awaited, so that `page.evaluate` returns while the model's request is still held.
  void pageModules.meetingSaveService.startPipeline({
    meetingSessionId: id,
    title: 'Zebra',
    attendees: [],
    notes,
    transcriptTurns: [{ text: 'The zebra needs a budget.', speaker: 'A', startMs: 0, endMs: 1000, turnOrder: 0 }],
    transcriptText: '',
    speakerNames: {},
    templateId: null,
    modelId: null,
    projectId: null,
    skipEnhance: false,
    audioBlob: null,
    streamingSessionId: null,
    isOfflineMode: true,
    offlineSessionId: 'live-1',
    offlineDurationSec: 1,
    offlineLlmModelId: 'local-qwen3-auto',
  })
}

test('notes that were written up after their meeting had gone to the cloud reach the other computer', async () => {
  const { page, cloud, account, db } = await launchReady({ controlled: true })
  await loadPageModules(page)
  await page.evaluate(saveMeeting, '- ask about the zebra')
  const list = async () => (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts
  // Only read until then: a write from here can get in the way of one of the application.
  const isWaiting = () => selectValue(db, "SELECT 1 FROM meeting_save_queue WHERE status = 'enhancing'")
  // The row has to be there before its `updated_at` is changed, since an UPDATE that matches no
  // row does nothing and reports no error.
  await expect.poll(isWaiting, SLOWLY).toBe(1)
  // The sync waits an hour for the notes.
  execute(db, 'UPDATE meeting_save_queue SET updated_at = 1')
  // `writeUp` has not been called yet, so the meeting arrives here without its write-up. The array
  // must also match in length, so a second copy would fail.
  await expect.poll(list, SLOWLY).toMatchObject([{ fileName: 'Zebra' }])
  const [{ id = '' } = {}] = await list()
  const read = async () =>
    (await cloud.call<{ notes: TranscriptNotes | null }>(account, 'GET', `/transcripts/${id}/notes`)).body.notes
  // Pins the state before the write-up. Without this step the test would also pass if typed and
  // written-up notes had arrived together.
  await expect.poll(read, SLOWLY).toMatchObject({ contentMarkdown: '- ask about the zebra', enhancedContent: null })

  // Lets the held request go. The word "budget" stands in the transcript turn and not in the typed
  // notes, so finding it in `enhancedContent` shows that the model's text was sent after the
  // meeting.
  await page.evaluate(() => (globalThis as unknown as { writeUp(): void }).writeUp())
  await expect.poll(read, SLOWLY).toMatchObject({ enhancedContent: expect.stringContaining('budget') })
  // The second computer starts from the prepared profile and not from the first one's folder, and
  // shares just the cloud with it.
  const { home } = copyReadyProfile(inject('readyProfile'), temporaryFolder())
  const { page: other } = await launchApp({ home, apiUrl: cloud.url })
  await other.locator('[data-nav=all]').click()
  await other.locator('[data-recording-list] a').getByText('Zebra').click()
  await readNotes(other, 'Zebra', 'budget')
})
