/** Takes one recording to the cloud. Every step that the service confirmed is stored, so the next pass goes on there. */
import { APIError } from '@renderer/lib/cloud/api-error'
import { assertNotPrivate } from '@renderer/lib/cloud/may-leave'
import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import {
  forgetScreenStartCollections,
  meetingVideoStartOf,
  restoreScreenStartChoices,
  screenStartCollectionsFor,
} from '@renderer/lib/recording/screen-start-choices'
import { AppError, errorCode } from '@shared/errors'
import type { RecorderErrorCode } from '@shared/recordings/screen-session'
import { SECOND, type Seconds } from '@shared/time/durations'
import type { UploadApi } from '@shared/upload/durable-upload'
import { followTranscription } from '../follow-transcription'
import { ensureLegUploaded, type Leg, type LegStartData } from '../legs'
import { getMimeForFilename } from '../mime'
import { recordingNameOf, type UploadPhase, type UploadQueueItem } from '../queue-item'
import { type Caller, deleteMedia, getMedia, uploadApiFor } from '../requests'
import { useUploadStore } from '../store'
import type { LegFile } from '../transfer'
import { openRecordingFile } from './recording-files'
import { listOwnScreenshots, postScreenshots, withdrawOutdatedScreenshots } from './screenshots'
import { triggerTranscription } from './transcription'

export const FILES_GONE = 'FILES_GONE'
export const MEETING_GONE = 'MEETING_GONE'

const SESSION_NOT_FOUND: RecorderErrorCode = 'SESSION_NOT_FOUND'

export class UploadPass {
  readonly #caller: Caller & { signal: AbortSignal }
  #row: UploadQueueItem
  #recordedAt: string | undefined
  #cutStart: Seconds = 0
  /** All screenshots, as they were when the last one was posted. */
  #postedAs: string | undefined

  constructor(row: UploadQueueItem, caller: Caller & { signal: AbortSignal }) {
    this.#row = row
    this.#caller = caller
  }

  async run(): Promise<void> {
    await this.#persist({ status: 'uploading', error: null })
    await this.#readSession()
    const belongsToMeeting = this.#row.kind === 'meeting-video'
    if (belongsToMeeting) await this.#joinMeeting()
    else await this.#uploadAudio()
    const videoMediaId = await this.#uploadVideo()
    await this.#uploadScreenshots(videoMediaId)
    if (!belongsToMeeting) {
      await this.#enter('transcription')
      await triggerTranscription(this.#row, videoMediaId, this.#row.audioMediaId, this.#caller)
      void followTranscription(this.#row.audioMediaId ?? videoMediaId, recordingNameOf(this.#row))
    }
    // The person may have cropped or deleted one meanwhile.
    await this.#uploadScreenshots(videoMediaId)
    // Before the row is completed: a crash in between must not leave a recording that can be sent a second time.
    await this.#markSessionUploaded()
    await this.#persist({ status: 'completed', progress: 100 })
    forgetScreenStartCollections(this.#row.sessionId)
    if (belongsToMeeting) showVideoInMeeting(this.#row.audioMediaId ?? '')
  }

  /** The recording may have been trimmed since it was first sent. */
  async #readSession(): Promise<void> {
    const session = await desktop.recorder.getSession(this.#row.sessionId)
    if (session) restoreScreenStartChoices(session)
    const duration = session?.duration_sec
    if (duration && duration !== this.#row.duration) await this.#persist({ duration })
    this.#cutStart = session?.cut_start_sec ?? 0
    const startedAt = session?.created_at
    this.#recordedAt = startedAt ? new Date(startedAt + this.#row.duration * SECOND).toISOString() : undefined
  }

  /** On every pass: days may lie between two of them, and a video without its meeting would become a recording. */
  async #joinMeeting(): Promise<void> {
    const { audioMediaId, serverSessionId } = this.#row
    const meeting = await getMedia(audioMediaId ?? '', this.#caller).catch((error: unknown) => {
      if (error instanceof APIError && error.status === 404) return null
      throw error
    })
    if (!meeting || meeting.deleted_at) throw meetingGone()
    // What is left to send may name only the video.
    await assertNotPrivate([meeting.session_id])
    if (meeting.session_id !== serverSessionId) await this.#persist({ serverSessionId: meeting.session_id })
  }

  /** Does nothing for a recording without a sound file: its picture is then transcribed. */
  async #uploadAudio(): Promise<void> {
    if (this.#row.audioMediaId) return
    const file = await openRecordingFile(this.#row.sessionId, 'audio')
    if (!file) return
    const recordingName = recordingNameOf(this.#row)
    await this.#sendLeg('audio', file, {
      filename: `${recordingName} (Audio).webm`,
      contentType: 'audio/webm',
      sourceType: 'meeting',
      recordingName,
      durationSec: this.#row.duration,
    })
  }

  async #uploadVideo(): Promise<string> {
    const { videoMediaId, sessionId, friendlyName, isNativeRecording, kind, duration } = this.#row
    if (videoMediaId) return videoMediaId
    const file = await openRecordingFile(sessionId, 'video')
    if (!file) throw new AppError(FILES_GONE, 'The recording files are gone')
    return this.#sendLeg('video', file, {
      filename: friendlyName,
      contentType: isNativeRecording ? 'video/mp4' : getMimeForFilename(friendlyName),
      sourceType: 'desktop-screen-recording',
      recordingName: recordingNameOf(this.#row),
      // That of a meeting is the length of its sound.
      durationSec: kind === 'meeting-video' ? undefined : duration,
    })
  }

  async #sendLeg(leg: Leg, file: LegFile, startData: LegStartData): Promise<string> {
    await this.#enter(leg)
    const { sessionId, serverSessionId } = this.#row
    // The first leg makes the recording in the cloud, which the other joins.
    const place = serverSessionId
      ? { sessionId: serverSessionId }
      : { projectIds: screenStartCollectionsFor(sessionId) }
    const { mediaId } = await ensureLegUploaded(
      leg,
      file,
      { ...startData, ...place, recordedAt: this.#recordedAt },
      {
        current: () => this.#row,
        persist: (updates) => this.#persist(updates),
        api: leg === 'video' ? this.#apiOfVideo() : uploadApiFor(this.#caller),
        progress: (percent) => this.#showProgress(percent),
        signal: this.#caller.signal,
      },
    )
    console.info(`[UploadCoordinator] ${leg} uploaded: mediaId=${mediaId}, sessionId=${this.#row.serverSessionId}`)
    return mediaId
  }

  /** A meeting's video gets its place in the meeting as soon as it has arrived. */
  #apiOfVideo(): UploadApi {
    const api = uploadApiFor(this.#caller)
    if (this.#row.kind !== 'meeting-video') return api
    const pictureStartsAtSec = this.#startInMeeting()
    return {
      ...api,
      complete: (request) => api.complete({ ...request, pictureStartsAtSec }),
      start: async (request) => {
        const started = await api.start(request)
        if (started.sessionId === request.sessionId) return started
        // The meeting was deleted at that very moment.
        await deleteMedia(started.mediaId, this.#caller)
        throw meetingGone()
      },
    }
  }

  #startInMeeting(): Seconds | undefined {
    const startsAt = this.#row.kind === 'meeting-video' ? meetingVideoStartOf(this.#row.sessionId) : undefined
    return startsAt === undefined ? undefined : startsAt + this.#cutStart
  }

  /** Afterwards the cloud shows what this computer shows. */
  async #uploadScreenshots(mediaId: string): Promise<void> {
    const { sessionId } = this.#row
    const startsAtSec = this.#startInMeeting()
    const own = await listOwnScreenshots(sessionId, startsAtSec)
    const ownNow = JSON.stringify(own)
    if (!own || ownNow === this.#postedAs) return

    const posted = () => this.#row.screenshotsPosted ?? []
    const forget = (id: string) => this.#persist({ screenshotsPosted: posted().filter((each) => each !== id) })
    // In this phase, some may have arrived whose answer was lost.
    if (posted().length > 0 || this.#row.phase === 'screenshots') {
      await withdrawOutdatedScreenshots({ mediaId, own, posted: posted() }, forget, this.#caller)
    }

    const ids = own.map(({ id }) => id).filter((id) => !posted().includes(id))
    if (ids.length > 0) {
      if (this.#row.phase !== 'transcription') await this.#enter('screenshots')
      const onPosted = (id: string) => this.#persist({ screenshotsPosted: [...posted(), id] })
      await postScreenshots({ sessionId, mediaId, ids, startsAtSec, onPosted }, this.#caller)
    }
    this.#postedAs = ownNow
  }

  /** Also lets the recording's files go. */
  async #markSessionUploaded(): Promise<void> {
    this.#caller.signal.throwIfAborted()
    const { sessionId, audioMediaId, videoMediaId } = this.#row
    try {
      await desktop.recorder.markUploaded(sessionId, { audioMediaId, videoMediaId, transcriptId: null })
    } catch (error) {
      // Deleted here while it was sent: there is nothing left to mark.
      if (errorCode(error) !== SESSION_NOT_FOUND) throw error
    }
  }

  async #enter(phase: UploadPhase): Promise<void> {
    if (this.#row.phase !== phase || this.#row.progress > 0) await this.#persist({ phase, progress: 0 })
  }

  #showProgress(exact: number): void {
    const progress = Math.floor(exact)
    if (progress > this.#row.progress && progress < 100) this.#update({ progress })
  }

  /** Nothing is written for an upload that was cancelled, or whose person has left. */
  async #persist(updates: Partial<UploadQueueItem>): Promise<void> {
    this.#caller.signal.throwIfAborted()
    this.#update(updates)
    await useUploadStore.getState().syncUpdateToDb(this.#row.id, updates)
  }

  #update(updates: Partial<UploadQueueItem>): void {
    this.#row = { ...this.#row, ...updates }
    useUploadStore.getState().updateItem(this.#row.id, updates)
  }
}

function meetingGone(): AppError {
  return new AppError(MEETING_GONE, 'The meeting is no longer in the cloud')
}

/** The meeting's recording may be open. */
function showVideoInMeeting(mediaId: string): void {
  for (const queryKey of [queryKeys.cloudMedia(mediaId), queryKeys.transcriptDetails]) {
    void queryClient.invalidateQueries({ queryKey })
  }
}
