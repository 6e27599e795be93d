import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { createTemporaryFolder } from '@main/files/temporary'
import { deleteListedRecording } from '@main/offline/editing/trash/delete'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { ADA } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test, vi } from 'vitest'
import type { WorkerNeeds } from './needs'
import { statSource } from './store-media'
import { storeRecording, type TranscribedFile } from './store-recording'

// Two long files take seconds to compare.
const comparison = vi.hoisted(() => ({ during: async (): Promise<unknown> => undefined }))

vi.mock('@main/files/sha256', async (importOriginal) => {
  const real = await importOriginal<typeof import('@main/files/sha256')>()
  async function computeSha256(path: string) {
    const digest = await real.computeSha256(path)
    await comparison.during()
    return digest
  }
  return { ...real, computeSha256 }
})

test('a recording that is deleted while its file is compared with the new one does not cost the new words', async () => {
  const { db, recordings } = setUpStoredData()
  const audioPath = join(temporaryFolder(), 'talk.mp3')
  writeFileSync(audioPath, 'the sound')
  const needs: Partial<WorkerNeeds> = { db, recordings, completeRecording: async () => {} }
  const transcribed = async (text: string): Promise<TranscribedFile> => ({
    job: { jobId: text, userId: ADA, audioPath } as TranscribedFile['job'],
    options: { surface: 'pick-file', sttModelId: 'small', cloudSyncOptedOut: true },
    result: {
      language: 'en',
      duration_seconds: 2,
      segments: [{ start: 0, end: 2, text }],
    } as TranscribedFile['result'],
    source: await statSource(audioPath),
    folder: await createTemporaryFolder(),
    workingAudioPath: null,
  })
  const first = await storeRecording(needs as WorkerNeeds, await transcribed('Good morning.'))
  const { clientStagingId } = first.recording
  comparison.during = () => deleteListedRecording(recordings, db, ADA, clientStagingId)
  await storeRecording(needs as WorkerNeeds, await transcribed('Good evening.'))
  const [row = expect.unreachable(), ...others] = listAllForUser(db, ADA)
  expect(others).toEqual([])
  expect((await readStagingFile(row.staging_json_path, row.client_staging_id)).segments).toMatchObject([
    { text: 'Good evening.' },
  ])
})
