/** A voice that is kept only on this computer, from the yes until its owner wants it forgotten. */
import { readFileSync } from 'node:fs'
import { upsertModelState } from '@main/database/models/model-states'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { startKeyring } from '@test/fixtures/desktop/services'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { speech, testModels } from '@test/fixtures/engines'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { launchReady } from '../support/transcription-steps'

/**
 * Bytes of sound in one second. The function that runs inside the page cannot see this constant,
 * so it repeats the number.
 */
const SECOND_BYTES = 32_000
/**
 * With the header cut off, second n begins at byte n × 32 000: seconds 3 to 10.5 are bytes 96 000
 * to 336 000.
 */
const PCM = readFileSync(speech.people.path).subarray(WAV_HEADER_BYTES)
/** The first 10.5 seconds are one person's. */
const soundOf = (from: number, to: number) => new Uint8Array(PCM.subarray(from * SECOND_BYTES, to * SECOND_BYTES))

/** A conversation in which this person speaks. Resolves with the first name that the captions show. */
function talk(page: Page): Promise<string> {
  return page.evaluate(
    async (sound) => {
      const { speakers } = desktopAPI.offline
      // The listener is in place before the conversation starts, so an early update is not missed.
      // Updates without a name are passed over, and names after the first change nothing.
      const named = new Promise<string>((resolve) => {
        speakers.onUpdate((update) => {
          const name = update.speakers.find((speaker) => speaker.name)?.name
          if (name) resolve(name)
        })
      })
      await speakers.cloudStart('talk', 'en')
      // Sends the 26 seconds as 26 pieces of one second each, in order.
      for (let at = 0; at < sound.length; at += 32_000) speakers.cloudPcm('talk', sound.slice(at, at + 32_000))
      return named
    },
    soundOf(0, 26),
  )
}

test('a voice kept only here is sealed, names its owner after a restart, and is gone once they ask', async () => {
  // Only a run with a screen looks for a keyring.
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const session = await startDesktopSession()
  // The keyring has to run before the app is launched with this session's environment, because the
  // voice is expected to be sealed.
  await startKeyring(session)
  const { app, page, db, cloud, computer } = await launchReady({ display, env: session.env, models: { llm: null } })
  // Marks the voiceprint model as ready with a file already on disk, so that saving a voice needs
  // no download.
  upsertModelState(db, { model_id: VOICEPRINT_MODEL_ID, state: 'ready', file_path: testModels.embeddingPeople })
  // The consent and the sample are different stretches, 0.5 to 3 and 3 to 10.5 seconds, but both
  // lie within the part spoken by one person.
  const saved = await page.evaluate(
    ([consentClip, sample]) =>
      desktopAPI.offline.voice.inPerson.save({
        name: 'Robin',
        consentTranscript: 'Yes, I’m Robin.',
        cardVersion: 'in-person-card-2026-11-10',
        personKey: null,
        sessionId: null,
        consentClip: consentClip,
        sample: sample,
        language: 'en',
        recognizer: 'whisper',
        allDevices: false,
      }),
    [soundOf(0.5, 3), soundOf(3, 10.5)] as const,
  )
  expect(saved).toMatchObject({ ok: true, deviceOnly: true })
  // Without a GROUP BY the query gives one row even for an empty table, with sealed as null; the
  // last count therefore compares the number of voices alone.
  const count = () => db.prepare('SELECT sealed, count(*) AS voices FROM local_in_person_voices').get()
  expect(count()).toEqual({ sealed: 1, voices: 1 })
  // After a restart the name can come only from what was stored, not from memory.
  await app.quit()

  const { page: again } = await launchApp(computer)
  await again.locator('[data-user-menu]').waitFor()
  expect(await talk(again)).toBe('Robin')
  await again.evaluate(() => {
    // The turn lies between 7.3 and 10.4 seconds, inside the stretch spoken by the owner of the
    // voice, so the request to forget comes from that person.
    const turn = { turnOrder: 1, startMs: 7300, endMs: 10_400, speaker: '1', text: 'Please forget my voice.' }
    return desktopAPI.offline.speakers.cloudTurns('talk', [turn])
  })
  await again.getByText('The voice of Robin is forgotten').waitFor()
  expect(count()).toMatchObject({ voices: 0 })
  // Reading the profiles is allowed; any other kind of request would mean that the voice had not
  // stayed on this computer.
  const sent = cloud.requestsTo(VOICE_PROFILES_PATH).filter(({ method }) => method !== 'GET')
  expect(sent).toEqual([])
})
