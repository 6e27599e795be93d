/** Plays the recording page's part in a live transcription on this computer, as fast as the engine takes the sound. */
import { readFileSync } from 'node:fs'
import type { PersistRequest } from '@bridge/namespaces/offline/streaming'
import type { Db } from '@main/database/statements'
import { getRecordingOwnerId, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { readWavLayout } from '@node/speech/wav-file'
import { asStagingId } from '@shared/ids'
import type { WhisperStreamingErrorEvent, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { Speech } from '@test/fixtures/engines'
import { READY_MODELS } from '@test/fixtures/ready-models'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/**
 * 16,000 samples a second, two bytes each.
 */
const BYTES_PER_SECOND = 32_000
const PATIENCE_MS = 100_000

/**
 * Opens the WAV writer and the streaming session, and returns the steps that a test plays on them.
 * They share `sentSec`, so a second `playUntil` goes on where the first one stopped, and `save`
 * gives it as the duration.
 */
export async function startLiveSession(page: Page, speech: Speech, sessionId = 'live-1') {
  const { sttModelId } = READY_MODELS
  const { dataOffset } = await readWavLayout(speech.path)
  const pcm = readFileSync(speech.path).subarray(dataOffset)
  // The handle keeps the two arrays in the page, where the listeners go on filling them. They
  // listen before the session starts, so that no early event is missed.
  const seen = await page.evaluateHandle(() => {
    const events = { turns: [] as WhisperStreamingTurnEvent[], errors: [] as WhisperStreamingErrorEvent[] }
    desktopAPI.offline.streaming.onTurn((turn) => events.turns.push(turn))
    desktopAPI.offline.streaming.onError((error) => events.errors.push(error))
    return events
  })
  const started = await page.evaluate(
    async (request) => {
      await desktopAPI.audio.startWriter(request.sessionId, 16_000)
      return desktopAPI.offline.streaming.start(request)
    },
    { sessionId, sttModelId, language: 'auto' },
  )
  expect(started).toMatchObject({ ok: true })

  // Errors count as answers too, so a failed decode ends the wait in `playUntil` instead of
  // letting it time out.
  const countAnswers = () => seen.evaluate(({ turns, errors }) => turns.length + errors.length)
  let sentSec = 0
  async function sendSecond(): Promise<void> {
    // `sentSec` goes up between the two bounds: at 2 it takes the bytes from 64,000 to 96,000 and
    // leaves 3.
    const second = pcm.subarray(sentSec * BYTES_PER_SECOND, ++sentSec * BYTES_PER_SECOND)
    await page.evaluate(sendFrames, { sessionId, base64: second.toString('base64') })
  }
  return {
    pcm,
    errors: () => seen.evaluate(({ errors }) => errors),
    // Turns that have not ended are previews and are left out.
    committed: async () =>
      (await seen.evaluate(({ turns }) => turns.filter((turn) => turn.end_of_turn))).map(
        ({ start, end, transcript }) => ({ start, end, text: transcript }),
      ),
    /** After each second of speech it waits for the decode, unless the preview has stepped aside. */
    async playUntil(endSec: number, { isSteppedAside = false } = {}): Promise<void> {
      await page.evaluate((preview) => desktopAPI.offline.streaming.setPreviewLive(preview), {
        sessionId,
        live: !isSteppedAside,
      })
      // A started second counts as a whole one: 3.5 seconds of sound are sent in four pieces, the
      // last one shorter.
      while (sentSec < Math.min(endSec, pcm.length / BYTES_PER_SECOND)) {
        // Counted before sending, so that an answer which comes while the frames are still being
        // written is not missed.
        const before = await countAnswers()
        await sendSecond()
        // The second just sent must lie wholly within one spoken segment. With speech from 1.2 to
        // 4, the one from 2 to 3 is waited for, but the one from 1 to 2 is not, since it may bring
        // no answer.
        const isSpoken = speech.truth.segments.some(({ start, end }) => start <= sentSec - 1 && sentSec <= end)
        if (isSpoken && !isSteppedAside)
          await waitUntil('a decode', async () => (await countAnswers()) > before, PATIENCE_MS)
      }
    },
    stop: () => page.evaluate((sessionId) => desktopAPI.offline.streaming.stop({ sessionId }), sessionId),
    /** Saves as the page does, which deletes the WAV backup as soon as the sound is kept. */
    save: (segments: PersistRequest['segments']) =>
      page.evaluate(
        async (request) => {
          // The order matters: the sound is read back from the backup, then kept, and only then is
          // the backup cleaned up. Where both replies have a field, the cleanup's value wins.
          const audioBytes = await desktopAPI.audio.recoverForSession(request.sessionId)
          const reply = await desktopAPI.offline.streaming.persist({ ...request, audioBytes, surface: 'meeting-live' })
          return { ...reply, ...(await desktopAPI.audio.cleanupCompletedWav(request.sessionId)) }
        },
        { sessionId, segments, sttModelId, durationSeconds: sentSec, language: 'auto', audioMimeType: 'audio/wav' },
      ),
  }
}

/** Resolves when all steps after the save have ended. */
export async function waitForHandOver(db: Db, sessionId = 'live-1') {
  const id = asStagingId(sessionId)
  // Gives null while there is no owner, no row or another state, which keeps `waitUntil` asking.
  const readRow = () => {
    const owner = getRecordingOwnerId(db, id)
    const row = owner && getSyncRowByStagingId(db, owner, id)
    return row?.state === 'pending' ? row : null
  }
  const row = await waitUntil('the hand-over', readRow, PATIENCE_MS)
  const file: StagingTranscript = JSON.parse(readFileSync(row.staging_json_path, 'utf8'))
  return { row, file }
}

/** Runs in the page. */
async function sendFrames({ sessionId, base64 }: { sessionId: string; base64: string }): Promise<void> {
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
  const replies = []
  // 3200 bytes are a tenth of a second, so a full second makes ten chunks, each sent to the writer
  // and to the engine.
  for (let offset = 0; offset < bytes.length; offset += 3200) {
    const pcm = bytes.slice(offset, offset + 3200)
    replies.push(desktopAPI.audio.writeChunk(pcm), desktopAPI.offline.streaming.sendPcm({ sessionId, pcm }))
  }
  // The chunks are sent in order without waiting in between. One failed reply fails the whole
  // second.
  await Promise.all(replies)
}
