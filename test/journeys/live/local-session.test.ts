/** A meeting on this computer, from its first frame to the library, through the bridge of the real application. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { readSetting } from '@main/database/settings'
import { selectAll } from '@main/database/statements'
import { MID_SESSION_DEGRADE_EVENT } from '@main/offline/transcribe/live/decoders/decode-mode'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { runBareFfmpeg } from '@test/fixtures/bare-engines'
import { type Speech, speak, testModels } from '@test/fixtures/engines'
import { speakerAgreement, wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { listTemporaryFiles } from '@test/fixtures/transcription-jobs'
import { expect, test } from 'vitest'
import { startLiveSession, waitForHandOver } from '../support/live-steps'
import { launchReady } from '../support/transcription-steps'

/**
 * Stands twice in a row in FIRST_VOICE. The first test wants exactly two matches of "three more
 * weeks", so a repeat that is dropped as a duplicate fails it, and so does one that is written a
 * third time.
 */
const SAID_TWICE = 'We need three more weeks.'
const FIRST_VOICE = [
  'Good morning everyone.',
  'Anna will send the report on Monday.',
  SAID_TWICE,
  SAID_TWICE,
  'Peter, can you review the plan?',
]
const SECOND_VOICE = [
  'The next topic is the website.',
  'David will check the invoice tomorrow.',
  'We agreed to finish the contract next month.',
  'The design is too expensive.',
]
/** Makes the meeting long enough for a summary. */
const PAUSE_SEC = 40

const MODELS = { speech: testModels.whisperNotes }
/**
 * Covers the server and the cold program with one pattern, so one count finds either of them.
 */
const ENGINES = /whisper-(server|cli)/

/**
 * Speaks both voices into files of their own and joins them with a pause between. The truth of the
 * second voice moves by the same offset, so its lines stay on the clock of the joined sound: if
 * the first voice lasts 15 s and the pause 40 s, a line at 2 s becomes one at 57 s.
 */
async function recordMeeting(pauseSec: number): Promise<Speech & { secondVoiceSec: number }> {
  const folder = temporaryFolder()
  const say = (voice: 'slt' | 'rms', texts: string[]) =>
    speak(
      texts.map((text) => ({ voice, text })),
      join(folder, `${voice}.wav`),
    )
  const [first, second] = [say('slt', FIRST_VOICE), say('rms', SECOND_VOICE)]
  const path = join(folder, 'meeting.wav')
  // The pause is faint pink noise rather than digital silence, and the fixed seed makes it the
  // same in every run. The order [0][room][1] has to agree with the offset below.
  const mix = `anoisesrc=r=16000:d=${pauseSec}:c=pink:a=0.002:seed=1[room];[0][room][1]concat=n=3:v=0:a=1`
  await runBareFfmpeg('-i', first.path, '-i', second.path, '-filter_complex', mix, '-c:a', 'pcm_s16le', path)
  const offset = first.truth.duration + pauseSec
  const later = second.truth.segments.map((line) => ({ ...line, start: line.start + offset, end: line.end + offset }))
  const truth = {
    duration: offset + second.truth.duration,
    language: 'en',
    segments: [...first.truth.segments, ...later],
  }
  return { path, truth, secondVoiceSec: offset }
}

/**
 * A share and not a count, so one limit suits any length: 0.15 allows 15 errors in 100 words while
 * live, and 0.05 allows 5 after the check.
 */
function shareWrong({ truth }: Speech, heard: { text: string }[]): number {
  const { errors, words } = wordErrors(truth.segments, heard)
  return errors / words
}

test('a meeting is written down as it is spoken, then checked, labelled, summarised and handed over', async () => {
  const meeting = await recordMeeting(PAUSE_SEC)
  const { app, db } = await launchReady({ models: MODELS })
  const page = await app.mainPage()
  const session = await startLiveSession(page, meeting)

  // Words have to be there after 8 seconds, long before the sound ends, which shows that they are
  // written during the meeting.
  await session.playUntil(8)
  expect(await session.committed()).not.toEqual([])
  await session.playUntil(16)
  expect(app.childPids(ENGINES)).toHaveLength(1)
  await session.playUntil(meeting.secondVoiceSec + 4, { isSteppedAside: true })
  await session.playUntil(Infinity)
  expect(await session.stop()).toMatchObject({ ok: true, language: 'en' })

  const live = await session.committed()
  const starts = live.map(({ start }) => start)
  const text = live.map(({ text }) => text).join(' ')
  expect(shareWrong(meeting, live), text).toBeLessThanOrEqual(0.15)
  expect(text.match(/three more weeks/g), text).toHaveLength(2)
  // toSorted returns a copy. With sort, the list would be put in order in place and then compared
  // with itself.
  expect(starts).toEqual(starts.toSorted((a, b) => a - b))

  // The cut lies in the middle of the pause, 20 s before the second voice, so the lines saved lack
  // everything that voice said. The file handed over is still measured against the whole truth,
  // which it can meet only if the words were found again in the sound.
  const withoutSecondVoice = live.filter(({ end }) => end < meeting.secondVoiceSec - PAUSE_SEC / 2)
  expect(await session.save(withoutSecondVoice)).toEqual({ ok: true, enqueued: true, hasAudio: true, deleted: true })
  const { row, file } = await waitForHandOver(db)

  expect(shareWrong(meeting, file.segments)).toBeLessThanOrEqual(0.05)
  expect(speakerAgreement(meeting.truth.segments, file.segments).share).toBeGreaterThan(0.9)
  expect(file).toMatchObject({ language: 'en', speakersPending: false, aiSummary: { content: expect.any(String) } })
  expect(getLocalEnrichment(db, row.client_staging_id)).not.toBeNull()
  expect(app.log).toMatch(/checked live-1[\s\S]*found the speakers of live-1/)
  // A missing path becomes an empty one, which cannot be read, so the test stops here. Without its
  // header the sound has to equal what was played, byte for byte.
  const kept = readFileSync(row.staging_audio_path ?? '').subarray(WAV_HEADER_BYTES)
  expect(kept.equals(session.pcm)).toBe(true)

  // People send the log to whoever helps them.
  const log = readFileSync(join(app.userDataDir, 'logs', 'main.log'), 'utf8')
  // Without a hit, match returns null. With one, the pattern takes in the whole line, so the
  // failure shows what was logged.
  expect(log.match(/^.*\b(Anna|Peter|David|Monday|weeks|website|invoice|contract|expensive)\b.*$/gim)).toBeNull()

  // The second save brings all live lines, unlike the first, so a file that was written again
  // would differ from the one read here.
  const before = readFileSync(row.staging_json_path, 'utf8')
  expect(await session.save(live)).toMatchObject({ ok: true, enqueued: false })
  expect(readFileSync(row.staging_json_path, 'utf8')).toBe(before)
  await expect.poll(() => [listTemporaryFiles(app.userDataDir), app.childPids(ENGINES)]).toEqual([[], []])
})

test('the engine dies, and then dies at every start: the words go on with the cold program', async () => {
  const meeting = await recordMeeting(1)
  // Nothing here looks at a summary, so no language model is set up and a pause of one second is
  // enough.
  const { app, db } = await launchReady({ models: { ...MODELS, llm: null } })
  const page = await app.mainPage()
  const session = await startLiveSession(page, meeting)
  // Looks the process up at each call, because a restarted server has another pid. It throws when
  // none runs, so the test cannot pass without having killed one.
  const killServer = () => {
    const [pid] = app.childPids(/whisper-server/)
    if (!pid) throw new Error('No server runs')
    process.kill(pid, 'SIGKILL')
  }

  await session.playUntil(4)
  killServer()
  await session.playUntil(10)
  // One death is survived by a new start, and the mode stays with the server.
  expect(readSetting(db, 'whisper_live_decode_mode')).toBe('warm-server-words')
  const server = join(app.userDataDir, 'bin', 'whisper-server')
  // Removed first, because the mode given to writeFileSync counts only for a file it creates, and
  // because a program that is running may refuse to be written to. This has to happen before the
  // second kill, or the next start could still find the working server.
  rmSync(server)
  writeFileSync(server, '#!/bin/sh\nexit 3\n', { mode: 0o755 })
  killServer()
  await session.playUntil(Infinity)
  expect(await session.stop()).toMatchObject({ ok: true })

  expect(readSetting(db, 'whisper_live_decode_mode')).toBe('cold-cli-words')
  // Exactly one event, however many starts have failed.
  expect(selectAll(db, 'SELECT id FROM system_events WHERE event_type = ?', MID_SESSION_DEGRADE_EVENT)).toHaveLength(1)
  // The set lets any number of chunks fail, but at least one has to, and no other kind of error
  // may appear.
  expect(new Set((await session.errors()).map(({ code }) => code))).toEqual(new Set(['CHUNK_FAILED']))
  const live = await session.committed()
  expect(shareWrong(meeting, live), JSON.stringify(live)).toBeLessThanOrEqual(0.15)

  expect(await session.save(live)).toMatchObject({ enqueued: true })
  const { row, file } = await waitForHandOver(db)
  expect(shareWrong(meeting, file.segments)).toBeLessThanOrEqual(0.05)
  // The length alone shows that no sound was lost while the engine was down.
  expect(readFileSync(row.staging_audio_path ?? '')).toHaveLength(WAV_HEADER_BYTES + session.pcm.length)
})
