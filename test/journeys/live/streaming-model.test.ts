/** From the switch in Settings to live turns, with the real worker in the built application. */
import { readFileSync } from 'node:fs'
import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { speech } from '@test/fixtures/engines'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'

test('staff download a streaming model, choose it, and get live turns without the speech engine', async () => {
  // The update has no condition, so whichever account signs in is an admin.
  const { page } = await launchSignedIn({
    prepare: ({ cloud }) => cloud.service.store.run("UPDATE users SET role = 'admin'"),
  })
  failOnPageErrors(page)
  await page.getByRole('link', { name: 'Set up Local Mode' }).click()
  await page.getByRole('switch', { name: 'Streaming models' }).click()
  await page.getByRole('button', { name: 'Download Quorvel Live Captions, English' }).click()
  // This button is the sign that the download is done, hence the longer wait.
  await page.getByRole('button', { name: 'Use for live captions' }).click({ timeout: 90_000 })
  await page.getByText('Used for live captions').waitFor()

  // Arguments of evaluate are serialised, so the bytes travel as plain numbers and become a
  // Uint8Array again in the page. Behind the 44 bytes of header, 64,000 bytes at 32,000 a second
  // make the 2 seconds that stop has to report.
  const sound = [...readFileSync(speech.meeting.path).subarray(44, 44 + 64_000)]
  const { replies, committed } = await page.evaluate(async (bytes) => {
    const { streaming } = desktopAPI.offline
    const sttModelId = (await desktopAPI.settings.getAll()).offline_meeting_stt_model ?? ''
    const turns: WhisperStreamingTurnEvent[] = []
    // Listens before the engine is warmed up, so no early turn is missed.
    streaming.onTurn((turn) => turns.push(turn))
    // The awaits in the list run one after another, so the order of the calls is the order of the
    // replies expected below.
    const replies = [
      await streaming.prewarm({ sttModelId }),
      await streaming.start({ sessionId: 'live-1', sttModelId }),
      await streaming.sendPcm({ sessionId: 'live-1', pcm: new Uint8Array(bytes) }),
      await streaming.stop({ sessionId: 'live-1' }),
    ]
    // Turns still being spoken are left out, and the list is read only after stop has answered.
    return { replies, committed: turns.filter((turn) => turn.end_of_turn) }
  }, sound)
  expect(replies).toMatchObject([
    { ok: true, engine: 'kroko' },
    { ok: true },
    { ok: true },
    { ok: true, audio_duration_seconds: 2, language: 'en' },
  ])
  expect(committed).toMatchObject([{ turn_order: 0, transcript: expect.stringMatching(/^one/) }])
})
