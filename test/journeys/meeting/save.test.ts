/** Many meetings are saved, each up to another step. Then the application is killed, and has to finish them all. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import { getMeetingNotes, lineTimesForTranscript } from '@main/database/meetings/meeting-notes'
import { writeSetting } from '@main/database/settings'
import { type Db, execute, selectAll } from '@main/database/statements'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { TranscriptNotes } from '@shared/cloud/meetings'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { asUserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { launchReady } from '../support/transcription-steps'

const NOTES = '## 予算\n- ask about the zebra'
/**
 * Has to come through the save unchanged: killAtEveryStep compares the stored text with this one
 * character by character.
 */
const LINE_TIMES = '{"v":1,"lines":[{"text":"ask about the zebra","t":400}]}'
const SOUND_BYTES = 32_000
/**
 * The typed notes must stay in front, untouched, with the generated part between its markers. The
 * s flag lets the dots run across line breaks.
 */
const ENHANCED = expect.stringMatching(/^## 予算\n- ask about the zebra\n+<!--ai-start-->.*budget.*<!--ai-end-->$/s)

type Engine = 'local' | 'cloud'

/** Runs in the page. The save stops at that step: a change never reaches the main process, or the service's reply never comes. */
async function saveUntilStep(meeting: {
  engine: Engine
  /**
   * The number of the step at which to stop. It also goes into the title, the local session id and
   * the bytes of the sound, so each meeting can be told apart after the restart.
   */
  lastStep: number
  notes: string
  lineTimes: string
  soundBytes: number
}): Promise<'stopped' | 'finished'> {
  const { engine, lastStep, notes } = meeting
  const title = `Zebra ${lastStep}`
  const { id } = await desktopAPI.meeting.start({ title, processingScope: engine })
  // A local session can be named freely, while a cloud meeting needs a session the service knows.
  const sessionId =
    engine === 'local' ? `live-${lastStep}` : (await pageModules.createStreamingSession({ language: 'en' })).sessionId
  await desktopAPI.audio.startWriter(sessionId, 16_000)
  // The sound consists of one repeated byte, the step's number, by which isSoundOf later
  // recognises it.
  await desktopAPI.audio.writeChunk(new Uint8Array(meeting.soundBytes).fill(lastStep))
  await desktopAPI.audio.finalizeWriter()
  // Notes and sound are stored before the save starts, as they would be at the end of a real
  // meeting.
  await desktopAPI.notes.save(id, notes, meeting.lineTimes)
  await desktopAPI.meeting.stop(id)
  const wav = await desktopAPI.audio.recoverForSession(sessionId)

  // Kept to pass on the messages that are let through, and to put back at the end.
  const [fetchAsUsual, sendAsUsual] = [fetch, WebSocket.prototype.send]
  const outcome = new Promise<'stopped' | 'finished'>((resolve) => {
    let steps = 0
    // Counts as it is asked, so it must be called only for a message that matches. Both callers
    // test the pattern first and rely on && to skip the call otherwise.
    const isLast = () => ++steps === lastStep
    // The promise it returns stays open, so a save awaiting it gets no further, while the outcome
    // is settled. With lastStep 3, two matching steps pass and the third hangs.
    const stop = () => new Promise<never>(() => resolve('stopped'))
    WebSocket.prototype.send = function (message) {
      const text = typeof message === 'string' ? message : new TextDecoder().decode(message as Uint8Array)
      const isChange = /save-queue:(update|mark)|notes:save|streaming:persist|llm:run|cleanup-completed/.test(text)
      // A change that is the last step is dropped here without being sent, so the main process
      // does not learn of it.
      if (isChange && isLast()) void stop()
      else sendAsUsual.call(this, message)
    }
    globalThis.fetch = async (address, options) => {
      // The reply is awaited before the step is counted. The service has therefore done its work,
      // and the page does not hear of it, which is the case where a repeated request could create
      // something twice.
      const reply = await fetchAsUsual(address, options)
      return /meetings|multipart|notes/.test(String(address)) && isLast() ? stop() : reply
    }
    // Reached when the save has fewer steps than lastStep. After a stop it would change nothing,
    // as a promise settles once.
    pageModules.saveEvents.on('save-event', ({ type }) => type === 'pipeline-complete' && resolve('finished'))
  })
  // Not awaited, because a stopped save would keep the page waiting for good. The outcome is
  // awaited in its place.
  void pageModules.meetingSaveService.startPipeline({
    meetingSessionId: id,
    title,
    attendees: ['Anna'],
    notes,
    transcriptTurns: [{ text: 'The zebra needs a budget.', speaker: 'A', startMs: 0, endMs: 1000, turnOrder: 0 }],
    transcriptText: '',
    speakerNames: { A: 'Anna' },
    templateId: null,
    modelId: null,
    projectId: null,
    skipEnhance: false,
    audioBlob: wav && new Blob([wav], { type: 'audio/wav' }),
    streamingSessionId: engine === 'cloud' ? sessionId : null,
    ...(engine === 'local' && {
      isOfflineMode: true,
      offlineSessionId: sessionId,
      offlineDurationSec: 1,
      offlineLlmModelId: 'local-qwen3-auto',
    }),
  })
  // Put back before the next round, whose preparations also use fetch and the socket and must not
  // be counted as steps.
  return outcome.finally(() => {
    globalThis.fetch = fetchAsUsual
    WebSocket.prototype.send = sendAsUsual
  })
}

/** Returns the number of meetings. The last one's save has ended by itself. */
async function stopASaveAtEachStep(page: Page, engine: Engine): Promise<number> {
  await loadPageModules(page)
  const meeting = { engine, notes: NOTES, lineTimes: LINE_TIMES, soundBytes: SOUND_BYTES }
  let lastStep = 1
  // Goes on until a save runs to its end. If a save had 14 steps, the meetings 1 to 14 would be
  // stopped and number 15 would finish, so 15 is returned.
  while ((await page.evaluate(saveUntilStep, { ...meeting, lastStep })) === 'stopped') lastStep++
  return lastStep
}

async function killAtEveryStep(engine: Engine) {
  const { app, page, db, computer, ...launched } = await launchReady({ controlled: true })
  grantAiConsent(db, launched.account.id)
  writeSetting(db, 'offline_default_sync_level', 'local')
  const count = await stopASaveAtEachStep(page, engine)
  // Guards the patterns that recognise a step. If they matched nothing, the first save would
  // finish at once and the test would prove nothing.
  expect(count).toBeGreaterThan(10)
  await app.kill()

  // Moves the end of the meetings back by a day, so that a recording dated by its end can be told
  // from one dated by the time of its save.
  const endedAt = Date.now() - DAY
  execute(db, 'UPDATE meeting_sessions SET ended_at = ?', endedAt)
  await launchApp(computer)
  // An error's text takes the place of the status, so a failed save shows its reason in the
  // comparison.
  const readStatuses = () => readRows(db).map(({ status, error_message }) => error_message ?? status)
  // The list must also have the right length: one row for each meeting, including the one that had
  // already finished.
  await expect.poll(readStatuses, { timeout: 120_000 }).toEqual(Array(count).fill('complete'))
  // Once the saves are complete, no sound may be left in the folder for recordings in progress.
  expect(readdirSync(join(app.userDataDir, 'recordings')).filter((name) => name.endsWith('.wav'))).toEqual([])
  for (const { transcript_id } of readRows(db)) {
    expect(lineTimesForTranscript(db, asUserId(launched.account.id), transcript_id ?? '')).toBe(LINE_TIMES)
  }
  return { ...launched, db, endedAt, steps: Array.from({ length: count }, (_, index) => index + 1) }
}

function readRows(db: Db): SaveQueueRow[] {
  return selectAll(db, 'SELECT * FROM meeting_save_queue')
}

function isSoundOf(step: number, wav: Uint8Array): boolean {
  // The header is skipped and the rest compared in full, so sound that is cut short, longer or
  // from another meeting fails.
  return Buffer.alloc(SOUND_BYTES, step).equals(wav.subarray(WAV_HEADER_BYTES))
}

test('a meeting kept here survives a kill at every step of its save, and nothing of it reaches the service', async () => {
  const { db, cloud, account, steps, endedAt } = await killAtEveryStep('local')
  const recordings = listAllForUser(db, asUserId(account.id))
  // As many recordings as meetings: a save that was resumed must not have stored its meeting a
  // second time.
  expect(recordings).toHaveLength(steps.length)
  expect(recordings[0], 'dated by its end').toMatchObject({ client_staging_id: 'live-1', created_at: endedAt })
  for (const step of steps) {
    const row = recordings.find(({ client_staging_id }) => client_staging_id === `live-${step}`)
    expect(JSON.parse(readFileSync(row?.staging_json_path ?? '', 'utf8'))).toMatchObject({
      title: `Zebra ${step}`,
      attendees: ['Anna'],
      liveShownNames: ['Anna'],
    })
    expect(isSoundOf(step, readFileSync(row?.staging_audio_path ?? ''))).toBe(true)
    expect(getMeetingNotes(db, `local:live-${step}`)).toMatchObject({ raw_content: NOTES, enhanced_content: ENHANCED })
  }
  // Covers addresses as well as contents, so even a request about a meeting without any of its
  // words would be found.
  expect(JSON.stringify(cloud.requests)).not.toMatch(/zebra|live-\d|\/meetings\/|\/streaming\//i)
})

test('a cloud meeting survives a kill at every step of its save', async () => {
  const { cloud, account, steps, endedAt } = await killAtEveryStep('cloud')
  const get = async <Reply>(path: string) => (await cloud.call<Reply>(account, 'GET', path)).body
  const { transcripts } = await get<TranscriptsPage>('/transcripts')
  // A request whose reply was lost may be made again after the restart; the count shows that no
  // second transcript came of it.
  expect(transcripts).toHaveLength(steps.length)
  const first = transcripts.find(({ fileName }) => fileName === 'Zebra 1')
  expect(first?.createdAt, 'dated by its end').toBe(new Date(endedAt).toISOString())
  for (const step of steps) {
    const { id, mediaId } = transcripts.find(({ fileName }) => fileName === `Zebra ${step}`) ?? {}
    expect((await get<TranscriptReply>(`/transcripts/${id}`)).transcript).toMatchObject({
      fullText: 'The zebra needs a budget.',
      attendeeNames: ['Anna'],
      speakers: [{ label: '0:A', displayName: 'Anna' }],
      summaryMarkdown: expect.stringContaining('budget'),
    })
    const { notes } = await get<{ notes: TranscriptNotes }>(`/transcripts/${id}/notes`)
    expect(notes).toMatchObject({ contentMarkdown: NOTES, enhancedContent: ENHANCED })
    const { downloadUrl } = await get<Media>(`/media/${mediaId}`)
    // The sound is downloaded from the service and compared byte by byte, so an upload that was
    // interrupted and resumed has to be whole.
    expect(isSoundOf(step, await (await fetch(downloadUrl ?? '')).bytes())).toBe(true)
  }
})
