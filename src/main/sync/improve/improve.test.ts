import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type CloudImproveEvent, offlineCloudImprove } from '@bridge/namespaces/offline/cloud-improve'
import { setCloudLocation } from '@main/cloud/addresses'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { writeSetting } from '@main/database/settings'
import { getSyncRowByStagingId, type NewSyncRow } from '@main/database/sync/pending-sync'
import type { CloudImproveRunner as PlannedRuns } from '@main/offline/live-session/save/cloud-check'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { sliceWav } from '@node/speech/wav-file'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { asStagingId, asUserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import { wordErrors } from '@test/fixtures/speech-scores'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test, vi } from 'vitest'
import { OfflineSyncService } from '../recordings/service'
import { transferEvents } from '../transfer-events'
import { cloudSegmentsToLocal, mergeCloudSpeakerNames } from './cloud-transcript'
import { startCloudImprove } from './start'

vi.setConfig({ testTimeout: 180_000 })

const ID = asStagingId('talk')
const SPOKEN = speech.people.truth.segments.filter(({ end }) => end < 20)
const DURATION = (SPOKEN.at(-1)?.end ?? 0) + 0.2
const MISHEARD: Partial<StagingTranscript> = {
  title: 'Budget',
  durationSeconds: DURATION,
  segments: [{ start: 0, end: DURATION, text: 'Misheard.', speaker: 'Speaker A' }],
  speakerNames: { A: 'Anna' },
}

async function setUp(row: Partial<NewSyncRow> = {}) {
  const { db, desktop, page, recordings, userDataDir } = setUpStoredData()
  const cloud = await startTestCloud()
  const [ada, ben] = await cloud.createTwoAccounts()
  setCloudLocation(cloud.service.addresses)
  const signIn = (account: TestAccount) => {
    setCurrentUserId(account.id)
    setCurrentAccessToken(cloud.signIn(account).access_token)
  }
  signIn(ada)
  grantAiConsent(db, asUserId(ada.id))
  const sync = new OfflineSyncService({ recordings, backoffMs: [0] })
  onTestFinished(() => sync.stop())
  let planned: PlannedRuns | null = null
  const saver = {
    setCloudImproveRunner(runner: PlannedRuns | null) {
      planned = runner
    },
  }
  const start = () => startCloudImprove({ recordings, sync, liveSession: { saver } as never, pollMs: 20 })
  let area = start()
  onTestFinished(() => area.stop())
  const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, ada.id, { clientStagingId: ID, ...MISHEARD }, row)
  const events = () => page.pushed(offlineCloudImprove.onChanged.channel).map(([event]) => event as CloudImproveEvent)
  const transcriptId = () => findSyncedTranscriptIdForStagingId(db, asUserId(ada.id), ID)
  return {
    ...{ db, cloud, ada, ben, sync, signIn, transcriptId, events, jsonPath, audioPath },
    improve: desktop.offline.cloudImprove,
    planned: () => planned as unknown as PlannedRuns,
    read: (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8')),
    row: () => getSyncRowByStagingId(db, asUserId(ada.id), ID),
    async restart() {
      await area.stop()
      area = start()
      area.afterStartUp()
    },
    async copy() {
      const path = `/transcripts/${transcriptId()}`
      return (await cloud.call<{ transcript: TranscriptDetail }>(ada, 'GET', path)).body.transcript
    },
    ending: () =>
      waitUntil(
        'the end of the run',
        () => events().find(({ state }) => state === 'done' || state === 'failed'),
        150_000,
      ),
  }
}

test.each([
  { about: 'kept on this computer', level: 'local', isSent: false },
  { about: 'of which the cloud has only the words', level: 'text', isSent: true },
] as const)('a recording $about is heard again by the cloud, and the earlier words come back', async (each) => {
  const { cloud, sync, improve, read, jsonPath, audioPath, events, ending, copy, transcriptId, row } = await setUp({
    sync_scope: each.level,
  })
  writeModelsSource(cloud.modelsSource)
  await sliceWav(speech.people.path, 0, DURATION, audioPath)
  if (each.isSent) {
    await sync.flushOnce()
    expect(row()).toBeNull()
    expect(await improve.find(transcriptId() ?? '')).toBe(ID)
  }
  const before = readFileSync(jsonPath, 'utf8')

  expect(await improve.quote(ID)).toMatchObject({ ok: true, minutes: 1, needsUpload: true, inCloud: each.isSent })
  expect(await improve.request(ID)).toEqual({ ok: true })
  expect(await improve.request(ID)).toMatchObject({ code: 'BUSY' })
  expect(await ending()).toEqual({ clientStagingId: ID, state: 'done' })
  expect(events().map(({ state, phase }) => phase ?? state)).toEqual(['queued', 'transcribing', 'applying', 'done'])

  const improved = read()
  expect(wordErrors(SPOKEN, improved.segments).errors).toBeLessThanOrEqual(2)
  expect(improved).toMatchObject({ title: 'Budget', speakersPending: false })
  expect(Object.values(improved.speakerNames ?? {})).toEqual(['Anna'])
  expect(await copy()).toMatchObject({ syncScope: 'audio', versions: { showing: 'latest' } })
  expect([row(), await improve.status(ID)]).toMatchObject([null, { phase: null, lastFailure: null }])

  expect(await improve.undo(ID)).toEqual({ ok: true })
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
  expect((await copy()).fullText).toBe('Misheard.')
  expect(await improve.undo(ID)).toMatchObject({ code: 'NOTHING' })
})
