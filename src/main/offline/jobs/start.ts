/** Files are queued, transcribed and stored as recordings here. */

import { getDatabase } from '@main/database/connection'
import { combineStops, type Service } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { Enrichment } from '@main/offline/enrich/start'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { JobPatience } from '@main/offline/llm/queue/job'
import type { LlmJobs } from '@main/offline/llm/queue/start'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import { removeLeftDrafts } from '@main/offline/recordings/staging-file'
import type { LocalRecordings } from '@main/offline/recordings/start'
import type { VoiceMatching } from '@main/offline/speakers/matching/start'
import { recordDiarizePace } from '@main/offline/speakers/pace'
import type { AutoEngine } from '@main/offline/transcribe/auto/start'
import { WhisperCliTranscriber } from '@main/offline/transcribe/whisper/whisper-cli-transcriber'
import type { YtdlpService } from '@main/ytdlp/start'
import { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { recoverInterruptedRecordings } from './hub/interrupted'
import { claimLeftWriting } from './hub/left-writing'
import type { WorkerNeeds } from './hub/needs'
import { HubRequests } from './hub/requests'
import { serveHubRequests, serveSpools } from './hub/serve'
import { CloudImportSpools } from './hub/spool'
import { makeQueueWorker } from './hub/worker'
import type { LocalWork } from './local-work/start'
import { queueLeftTranslations } from './queue/left-translations'
import { OfflineTranscribeQueue } from './queue/queue'
import { serveQueue } from './queue/serve'
import { serveSample } from './sample'
import { FileTranscriber } from './service/file-transcriber'
import { makeRoomForSpeechModel } from './service/make-room'
import { serveDirectTranscription } from './service/serve'
import { OfflineTranscriptionService } from './service/transcription-service'

interface TranscriptionJobs extends Service {
  queue: OfflineTranscribeQueue
  stop(): Promise<void>
}

interface Needs extends Pick<WorkerNeeds, 'completeRecording' | 'translateLater'> {
  activity: LocalTranscriptionActivity
  hardware: Hardware
  autoEngine: AutoEngine
  recordings: LocalRecordings
  ytdlp: YtdlpService
  llm: LlmRuntime
  llmJobs: LlmJobs
  enrichment: Enrichment
  localWork: LocalWork
  voiceMatching?: VoiceMatching
}

export function startTranscriptionJobs(needs: Needs): TranscriptionJobs {
  const { activity, hardware, recordings, ytdlp, llm, llmJobs, enrichment, localWork, completeRecording } = needs
  const db = getDatabase()
  const diarizer = new SherpaOnnxDiarizer({ onFinished: recordDiarizePace })
  const speech = needs.autoEngine.createAutoEngineTranscriber(new WhisperCliTranscriber(hardware))
  const service = new OfflineTranscriptionService(speech, diarizer)
  const makeRoomFor = async (sttModelId: string, patience: JobPatience) => {
    const autoEngineVramMb = await needs.autoEngine.getVramMb()
    return makeRoomForSpeechModel(llm, llmJobs.handover, hardware, sttModelId, { autoEngineVramMb, patience })
  }
  const transcriber = new FileTranscriber({ db, service, activity, makeRoomFor })
  const { summaries, unfinished } = enrichment
  const matchVoices = needs.voiceMatching?.matchVoices
  const worker = makeQueueWorker({
    db,
    transcriber,
    recordings,
    summaries,
    llmQueue: llmJobs.queue,
    completeRecording,
    translateLater: needs.translateLater,
    matchVoices,
  })
  const finishLeftWriting = claimLeftWriting({ db, summaries, matchVoices }, unfinished)
  const finishInterrupted = recoverInterruptedRecordings({ db, recordings, completeRecording })
  queueLeftTranslations(db)
  const queue = new OfflineTranscribeQueue(db, worker)
  const spools = new CloudImportSpools()

  const stopServing = combineStops(
    queue.on('job-update', (event) => localWork.tracker.noteTranscribeQueueEvent(event)),
    recordings.events.on('deleting', (row) => queue.cancelJobOfRecording(row.client_staging_id)),
    serveQueue(queue),
    serveHubRequests(new HubRequests(db, queue, spools, ytdlp.downloader)),
    serveSpools(spools),
    serveSample(),
    serveDirectTranscription(db, transcriber),
  )
  return {
    queue,
    async afterStartUp() {
      queue.claimSoon()
      await Promise.all([removeLeftDrafts(), finishInterrupted().finally(finishLeftWriting)])
    },
    stop() {
      stopServing()
      return queue.dispose()
    },
  }
}
