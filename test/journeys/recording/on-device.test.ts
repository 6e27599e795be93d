/*
 * Records speech with the local engine and checks the transcript, the saved sound and what leaves
 * the computer, then what survives early stops and frozen processes. Both tests launch with an
 * engine held back by a gate file, so sound can be captured before transcription is possible.
 * Control goes through the page's recording manager, while results are read from its state, the
 * database and the files on disk.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { writeSetting } from '@main/database/settings'
import { selectRow } from '@main/database/statements'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { engine } from '@test/fixtures/engines'
import { READY_MODELS } from '@test/fixtures/ready-models'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import { decodeToPcm, lengthOfPcm } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, test } from 'vitest'
import { loadPageModules } from '../support/load-page-modules'
import { launchReady } from '../support/transcription-steps'

/**
 * The length comes in milliseconds, and the durations it is compared with are in seconds.
 */
const secondsOfSound = (file: string) => lengthOfPcm(decodeToPcm(file)) / 1000

/** The real engine, which does not get through its loading before `finishLoading`. */
async function launchWithSlowEngine() {
  const sound = await startSoundServer()
  const { app, page, db, cloud } = await launchReady({
    controlled: true,
    env: sound.env,
    models: { llm: null, embedding: null },
  })
  writeSetting(db, 'local_live_preview', 'on')
  writeSetting(db, 'offline_default_sync_level', 'local')
  const gate = join(temporaryFolder(), 'loading')
  writeFileSync(gate, '')
  // The script waits as long as the gate file exists. Its exec then turns the same process into
  // the real engine, so the process id stays the same and a signal sent to it reaches the engine
  // itself.
  const script = `#!/bin/sh\nwhile [ -e '${gate}' ]; do sleep 0.05; done\nexec '${engine.whisperServer}' "$@"\n`
  writeFileSync(join(app.userDataDir, 'bin/whisper-server'), script)
  await loadPageModules(page)

  const state = () => page.evaluate(() => pageModules.offlineRecordingManager.getState())
  const until = (what: string, holds: (now: Awaited<ReturnType<typeof state>>) => boolean) =>
    waitUntil(what, async () => holds(await state()), 90_000)
  /** Resolves with the code of a failure. */
  const start = (sttModelId = READY_MODELS.sttModelId) =>
    page.evaluate(
      (sttModelId) =>
        pageModules.offlineRecordingManager.start({ sttModelId, language: 'en' }).catch(({ code }) => code),
      sttModelId,
    )
  // The gate is removed for good, so later starts load without waiting; a second call would throw,
  // because the file is gone.
  return { app, page, db, cloud, sound, state, until, start, finishLoading: () => rmSync(gate) }
}

test('speech is written down while it is spoken, without the pause, and stays on this computer', async () => {
  const { app, page, db, cloud, sound, until, start, finishLoading } = await launchWithSlowEngine()
  // Not awaited yet, because this start needs the engine, which waits until the gate is removed
  // further down.
  const started = start()
  await until('the capture', ({ startPhase, duration }) => startPhase === 'model' && duration > 0)
  await sound.microphone.play(sentence('leader'))
  finishLoading()
  expect(await started).toBeUndefined()
  await until('the words from before the engine ran', ({ transcript }) => /conference will begin/i.test(transcript))

  await page.evaluate(() => pageModules.offlineRecordingManager.pause())
  expect(await page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ kind: 'live', paused: true })
  // Spoken during the pause, so the word clubs must be missing from the saved text.
  await sound.microphone.play(sentence('queen of clubs'))
  await page.evaluate(() => pageModules.offlineRecordingManager.resume())
  await sound.microphone.play(sentence('folder'))
  await until('the words after the pause', ({ transcript }) => /which folder/i.test(transcript))

  const id = await page.evaluate(() => pageModules.stopLocalLive('Spoken memo'))
  await expect.poll(sound.countCaptures).toBe(0)
  const row = await waitUntil(
    'the steps after the save',
    () => selectRow<OfflineSyncRow>(db, "SELECT * FROM offline_pending_sync WHERE state = 'synced'"),
    90_000,
  )
  const file: StagingTranscript = JSON.parse(readFileSync(row.staging_json_path, 'utf8'))
  // The engine begins a sentence after the pause, or goes on with the one before it.
  const text = file.segments.map((line) => line.text.toLowerCase()).join(' ')
  expect(id).toBe(`local:${row.client_staging_id}`)
  // A global match lists the hits in order, so this shows at once that speech from before the
  // engine ran is kept, that the paused sentence is absent and that neither phrase is written down
  // twice.
  expect(text.match(/will begin|clubs|which folder/g)).toEqual(['will begin', 'which folder'])
  // The pause lasted three seconds.
  expect(Math.abs(secondsOfSound(row.staging_audio_path ?? '') - (file.durationSeconds ?? 0))).toBeLessThan(1)
  await expect.poll(() => readdirSync(join(app.userDataDir, 'recordings'))).toEqual([])

  await page.evaluate(() => location.assign('#/transcripts'))
  await page.getByText('Spoken memo').first().click()
  await page
    .getByText(/which folder/i)
    .first()
    .waitFor()

  // The id, the title and some of the spoken words are looked for in the whole list of requests,
  // whatever their path.
  expect(JSON.stringify(cloud.requests)).not.toMatch(new RegExp(`${row.client_staging_id}|Spoken memo|folder should`))
  expect(cloud.requests.filter(({ path }) => /upload|stream|storage/.test(path))).toEqual([])
})

test('a refused start, a Stop during the load, an engine that hangs and sound that hangs lose nothing for good', async () => {
  const { app, page, sound, state, until, start, finishLoading } = await launchWithSlowEngine()
  const stop = () =>
    page.evaluate(async () => {
      // A stop that yields nothing gives an undefined id and a length of 0, instead of failing on
      // the destructuring.
      const { sessionId, durationSec = 0 } = (await pageModules.offlineRecordingManager.stop()) ?? {}
      return { sessionId, durationSec }
    })

  expect(await start('whisper-medium')).toBe('MODEL_NOT_READY')
  await expect.poll(sound.countCaptures).toBe(0)

  // The gate is still there, so this start is stuck in its loading when the stop comes.
  const loading = start()
  await until('a second of sound', ({ duration }) => duration > 0)
  const stoppedEarly = await stop()
  expect(await loading).toBe('START_STOPPED')
  await expect.poll(sound.countCaptures).toBe(0)

  finishLoading()
  expect(await start()).toBeUndefined()
  const servers = app.childPids(/whisper-server/)
  expect(servers).not.toEqual([])
  // SIGSTOP freezes a process without ending it, so its connections stay open and requests get no
  // answer, unlike after a crash.
  for (const pid of servers) process.kill(pid, 'SIGSTOP')
  await sound.microphone.play(sentence('queen of clubs'))
  const stopping = stop()
  await expect.poll(sound.countCaptures).toBe(0)
  const hung = await stopping
  expect((await state()).segments).not.toEqual([])

  const offered = await page.evaluate(() => desktopAPI.audio.scanOrphans())
  const lengths = Object.fromEntries(offered.map((wav) => [wav.sessionId, secondsOfSound(wav.filePath)]))
  // Exactly the two stopped recordings may be listed, each as long as its stop reported; an extra
  // file from the refused start would break the equality.
  expect(lengths).toEqual(Object.fromEntries([stoppedEarly, hung].map((run) => [run.sessionId, run.durationSec])))
  expect(await start()).toBeUndefined()
  const soundProcesses = app.childPids(/--user-data-dir/).flatMap((browser) => app.childPids(/AudioService/, browser))
  for (const pid of soundProcesses) process.kill(pid, 'SIGSTOP')
  await until('the warning', ({ audioCaptureStopped }) => audioCaptureStopped)
  // The frozen processes get no signal to go on, so a duration beyond this value means that sound
  // arrives without them.
  const { duration: lostAt } = await state()
  await until('sound again', ({ audioCaptureStopped, duration }) => !audioCaptureStopped && duration > lostAt)
  await stop()
})
