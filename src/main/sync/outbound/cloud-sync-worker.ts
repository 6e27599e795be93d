/** Sends the jobs of `cloud_sync_queue`, oldest first. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { CloudError, requestCloud } from '@main/cloud/client'
import { assertPassGoesOn, assertReachable, CloudPass, endsPass, type Sender } from '@main/cloud/cloud-pass'
import { namesPrivateRecording, patchCachedTranscriptSyncScope } from '@main/database/cache/cached-transcripts'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import { listFormerCollections } from '@main/database/local/collection-members'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { markWritingSent, summaryExtrasOf } from '@main/database/local/late-writing'
import { hasOpenWork } from '@main/database/local/open-work'
import type { Db } from '@main/database/statements'
import * as queue from '@main/database/sync/cloud-sync-queue'
import { getSyncRowByStagingId, isCloudBound, isTrashedSyncRow } from '@main/database/sync/pending-sync'
import type { Service } from '@main/lifecycle'
import type { BusyRecordings } from '@main/offline/recordings/busy'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { getStagingPath, readStagingFile } from '@main/offline/recordings/staging-file'
import { findStoredTranslation, languageCodeOf, readTranscriptSource } from '@main/offline/text/toggles/source'
import { stagingIdForTranscript } from '@main/offline/transcripts/resolve-id'
import { getCurrentAccessToken } from '@main/session'
import { createLogger } from '@node/log'
import { LOCAL_TRANSCRIPTS_PATH, type RecoveredRecording } from '@shared/cloud/local-recordings'
import type { LocalTranslationUpload } from '@shared/cloud/translations'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { errorMessage } from '@shared/errors'
import { asStagingId, type UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { parseJsonAs } from '@shared/schemas'
import { MINUTE } from '@shared/time/durations'
import * as z from 'zod'
import { pushLateWriteUp } from '../recordings/companions'
import { chaptersForCloud, translationTurns } from '../recordings/extras'
import { classifyFailure, failureText, statusOf } from '../recordings/failures'
import { pathTo } from '../recordings/leftovers'
import { isPrivateByNow } from '../recordings/level-in-cloud'
import { readWords } from '../recordings/read-words'
import { MayNotLeave, RecordingRequests } from '../recordings/requests'
import { readArrival } from '../recordings/send-recording'
import { findSyncStage } from '../recordings/stage'
import { isUncut } from '../recordings/transcript-upload'
import { sendLateWriting } from './cloud-copy'
import { toLocalTranscript } from './local-transcript'
import { planRetry } from './retry'

const log = createLogger('CloudSyncWorker')

/** What the account calls the model of a translation that a computer made. */
const LOCAL_MODEL = 'quorvel-local'

/** A whole day's words over a slow line. */
const TRANSCRIPT_TIMEOUT_MS = 5 * MINUTE

const resource = { resourceType: z.enum(['transcript', 'chat_session']), resourceId: z.string().min(1) }
const scope = z.string().optional()

const transcriptJob = z.object({
  clientStagingId: z.string().min(1).transform(asStagingId),
  transcriptId: z.string().optional(),
  sentBy: z.string().optional(),
})
const chatMessage = z.object({ messageId: z.string().min(1) })
const voice = z.object({ profileId: z.string().min(1) })
const summaryUpdate = z.looseObject({ serverTranscriptId: z.string().min(1), generatedAt: z.number().catch(0) })
const translationUpdate = z.object({ serverTranscriptId: z.string().min(1), language: z.string().min(1) })
const scopeFlip = z
  .object({ ...resource, newScope: scope, oldScope: scope, toScope: scope, fromScope: scope })
  .transform(({ toScope, fromScope, newScope = toScope, oldScope = fromScope, ...flip }) => ({
    ...flip,
    newScope,
    oldScope,
  }))

const FOLDER_OF = { transcript: 'transcripts', chat_session: 'chat-sessions' }

interface Needs {
  db: Db
  recordings: { busy: BusyRecordings }
  /** The words of a recording are in the cloud, though its own sync has failed. */
  onTranscriptCreated(row: OfflineSyncRow, sent: RecoveredRecording): void
}

export class CloudSyncWorker implements Service {
  readonly #needs: Needs
  readonly #pass = new CloudPass('[CloudSyncWorker] a pass', (sender) => this.#drain(sender))
  #retriedFor: string | null = null

  constructor(needs: Needs) {
    this.#needs = needs
    const recovered = queue.recoverOrphanedInFlight(needs.db)
    if (recovered > 0) log.info(`Boot recovery: flipped ${recovered} orphaned in_flight row(s) back to pending`)
  }

  afterStartUp(): void {
    this.#pass.startForQueue()
  }

  stop(): Promise<void> {
    return this.#pass.stop()
  }

  drainOnce(): Promise<void> {
    return this.#pass.runOnce()
  }

  async #drain(sender: Sender): Promise<void> {
    const { db, userId } = sender
    const token = getCurrentAccessToken()
    if (token !== this.#retriedFor) queue.retryRefusedJobs(db, userId)
    this.#retriedFor = token
    const due = queue.listDueJobs(db, userId)
    if (due.length > 0) await assertReachable()
    for (const job of due) {
      if (job.type === 'local_transcript_create') await this.#sendTranscript(sender, job)
      else await this.#attempt(sender, job, () => sendChange(sender, job))
    }
  }

  /**
   * A recording's own sync sends the words with everything else. This job is for when that has been given up: it keeps
   * trying for longer, and then has the rest follow.
   */
  async #sendTranscript(sender: Sender, job: queue.CloudSyncJob): Promise<void> {
    const { db, userId } = sender
    const stagingId = parseJsonAs(transcriptJob, job.payload_json)?.clientStagingId
    const row = stagingId && getSyncRowByStagingId(db, userId, stagingId)
    if (!row || row.server_transcript_id || !isCloudBound(row)) {
      queue.deleteJob(db, job.id)
      return
    }
    if (row.state !== 'failed' || isTrashedSyncRow(row) || hasOpenWork(db, userId, stagingId)) return
    const deleting = new AbortController()
    const giveWay = () => deleting.abort(new MayNotLeave('deleted'))
    const release = this.#needs.recordings.busy.claim(stagingId, 'sync', giveWay)
    if (!release) return
    let sent: RecoveredRecording | undefined
    try {
      const requests = new RecordingRequests(db, row, AbortSignal.any([sender.signal, deleting.signal]))
      await this.#attempt(sender, job, async () => {
        sent = await createTranscript(db, row, requests)
        return sent.transcriptId
      })
    } finally {
      release()
      if (sent) this.#tellOfTranscript(row, sent)
    }
  }

  #tellOfTranscript(row: OfflineSyncRow, sent: RecoveredRecording): void {
    try {
      this.#needs.onTranscriptCreated(row, sent)
    } catch (error) {
      log.warn(`onTranscriptCreated hook failed (server row already created): ${errorMessage(error)}`)
    }
  }

  /** `send` returns the id of what was written. Rejects when no other job can be sent either. */
  async #attempt({ db, signal }: Sender, { id, type }: queue.CloudSyncJob, send: () => Promise<string | null>) {
    const job = queue.markInFlight(db, id)
    if (!job) return
    try {
      queue.markComplete(db, id, await send())
      // The pages' lists show the level.
      if (type === 'scope_flip') emitLocalRecordingsChanged()
    } catch (error) {
      const kind = classifyFailure(error)
      if (kind === 'signed-out' || kind === 'final') {
        const text = `${statusOf(error) ?? ''} ${failureText(error)}`.trim()
        log.warn(`${type} ${id} was refused: ${text}`)
        queue.markFailed(db, id, text)
        if (kind === 'signed-out') throw error
      } else if (kind === 'withheld') {
        queue.releaseJob(db, id)
      } else if (endsPass(error, signal)) {
        queue.releaseJob(db, id)
        throw error
      } else {
        retryLater(db, job, error)
        await assertPassGoesOn(error, signal)
      }
    }
  }
}

function retryLater(db: Db, { id, type, attempt_count }: queue.CloudSyncJob, error: unknown): void {
  const { retryAt, text } = planRetry(error, attempt_count)
  if (retryAt !== null) {
    queue.markPendingRetry(db, id, text, retryAt)
    return
  }
  log.warn(`${type} ${id} is given up: ${text}`)
  queue.markPermanentFailure(db, id, text)
}

async function createTranscript(db: Db, row: OfflineSyncRow, requests: RecordingRequests): Promise<RecoveredRecording> {
  const words = toLocalTranscript(row, await readWords(db, row))
  const body = { ...words, formerCollectionIds: listFormerCollections(db, row.user_id, row.client_staging_id) }
  const request = { method: 'POST', body, timeoutMs: TRANSCRIPT_TIMEOUT_MS } as const
  return readArrival(await requests.send(LOCAL_TRANSCRIPTS_PATH, request))
}

/** Returns the id of the transcript that was written to, if any was. */
async function sendChange(
  { db, userId, signal }: Sender,
  { type, payload_json }: queue.CloudSyncJob,
): Promise<string | null> {
  const request = { method: 'PATCH', owner: userId, signal } as const
  if (type === 'scope_flip') {
    const body = readPayload(scopeFlip, payload_json)
    const path = `${FOLDER_OF[body.resourceType]}/${encodeURIComponent(body.resourceId)}/sync-scope`
    await requestCloud(`/api/v1/protected/${path}`, { ...request, body })
    // A list that was read before the change may have been stored since.
    if (body.resourceType === 'transcript') {
      patchCachedTranscriptSyncScope(db, userId, body.resourceId, normalizeSyncLevel(body.newScope))
      if (normalizeSyncLevel(body.newScope) !== 'local') sendLateWriting(db, userId, body.resourceId)
    }
    return null
  }
  if (type === 'local_transcript_trash') {
    const { clientStagingId, ...copy } = readPayload(transcriptJob, payload_json)
    // The same file may have been transcribed here once more, and is wanted now.
    if (findSyncStage(db, userId, clientStagingId) !== 'withdrawn') return null
    await requestCloud(pathTo(clientStagingId, copy), { ...request, method: 'DELETE' })
    return null
  }
  if (type === 'meeting_chat_delete') {
    const { messageId } = readPayload(chatMessage, payload_json)
    const path = `/api/v1/protected/meetings/chat/${encodeURIComponent(messageId)}` as const
    await requestCloud(path, { ...request, method: 'DELETE' })
    return null
  }
  if (type === 'voice_delete') {
    const { profileId } = readPayload(voice, payload_json)
    await requestCloud(`${VOICE_PROFILES_PATH}/${encodeURIComponent(profileId)}`, { ...request, method: 'DELETE' })
    return null
  }
  if (type === 'local_translation_update') {
    const { serverTranscriptId: id, language } = readPayload(translationUpdate, payload_json)
    if (!(await isPrivateByNow(db, userId, id, signal)))
      await saveLocalTranslation(db, { userId, transcriptId: id, language }, signal)
    return id
  }
  const sentAt = Date.now()
  const body = readPayload(summaryUpdate, payload_json)
  const { serverTranscriptId: id } = body
  const copy = `/api/v1/protected/transcripts/${encodeURIComponent(id)}` as const
  const clientStagingId = stagingIdForTranscript(db, userId, id)
  // Made private since: the summary was written here, and stays here.
  if (await isPrivateByNow(db, userId, id, signal)) return null
  if (type === 'local_chapters_update') {
    const chapters = clientStagingId ? chaptersForCloud(readLocalChaptersForReader(db, clientStagingId)) : []
    if (chapters.length > 0) await requestCloud(`${copy}/chapters`, { ...request, method: 'POST', body: { chapters } })
    if (clientStagingId) markWritingSent(db, 'chapters', clientStagingId, sentAt)
    return id
  }
  const written = clientStagingId && getLocalEnrichment(db, clientStagingId)
  // A later one has a job of its own, which may have overtaken this one.
  if (written && written.generatedAt > body.generatedAt) return null
  // Its action items may have been ticked here since the job was queued.
  if (written && written.generatedAt === body.generatedAt) body.extras = summaryExtrasOf(written)
  const words: Partial<StagingTranscript> = clientStagingId
    ? await readStagingFile(getStagingPath(clientStagingId, '.json'), clientStagingId).catch(() => ({}))
    : {}
  const facts = { hasUncutSummary: isUncut(words, words.aiSummary), trimmedAt: words.aiSummary?.trimmedAt }
  await requestCloud(`${LOCAL_TRANSCRIPTS_PATH}/${encodeURIComponent(id)}`, { ...request, body: { ...body, ...facts } })
  if (clientStagingId) {
    markWritingSent(db, 'summary', clientStagingId, body.generatedAt)
    await pushLateWriteUp(db, userId, { clientStagingId, serverTranscriptId: id }, words, (method, path, body) => {
      if (namesPrivateRecording(db, userId, [id])) throw new MayNotLeave('level')
      return requestCloud(`${copy}${path}`, { ...request, method, body })
    })
  }
  return id
}

interface TranslationInAccount {
  userId: UserId
  transcriptId: string
  language: string
}

/** Whoever a recording is shared with keeps their translation here. */
async function saveLocalTranslation(
  db: Db,
  { userId, transcriptId: id, language }: TranslationInAccount,
  signal: AbortSignal,
): Promise<void> {
  const source = await readTranscriptSource(db, userId, id)
  const code = languageCodeOf(language)
  const translation = code && findStoredTranslation(db, source, code)
  if (!translation || source.detail?.isOwner === false) return
  const turns = translationTurns(translation, source.segments ?? [])
  const body: LocalTranslationUpload = turns ? { turns } : { text: translation.translatedText, model: LOCAL_MODEL }
  const path = `/api/v1/protected/transcripts/${encodeURIComponent(id)}/turn-translations/${code}/local` as const
  await requestCloud(path, { method: 'PUT', owner: userId, signal, body })
}

function readPayload<Payload>(schema: z.ZodType<Payload>, json: string): Payload {
  const payload = parseJsonAs(schema, json)
  if (!payload) throw new CloudError(400, 'INVALID_PAYLOAD', 'The stored job cannot be read')
  return payload
}
