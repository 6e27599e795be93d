/** Writes a live recording into the library. The words go first, so that no failure with the sound can cost them. */
import { createReadStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import type { PersistRequest } from '@bridge/namespaces/offline/streaming'
import { OWNER_ONLY_FILE, writeWholeFile } from '@main/files/whole-file'
import type { LocalRecordingLedger } from '@main/offline/recordings/ledger'
import { getStagingPath, writeStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { speakerNameKey } from '@shared/speakers/labels'
import { readSpeakerNames, type SpeakerNames } from '@shared/speakers/names'
import { type SavedRecording, withSpeakerLabel } from './saved-recording'

const log = createLogger('persistLiveLocalRecording')

const EXTENSIONS: [RegExp, string][] = [
  [/wav/, '.wav'],
  [/ogg/, '.ogg'],
  [/mp4|m4a|aac/, '.m4a'],
  [/mpeg|mp3/, '.mp3'],
]

/** What the main process remembers of the live session. */
export interface SessionFacts {
  sttModelId?: string
  detectedLanguage?: string
  liveSpeakerNames?: Record<string, string>
  /** The same with the user's own name. */
  namesByVoice?: Record<string, string>
}

/** The recording's row is `enriching` afterwards. */
export async function storeLiveRecording(
  ledger: LocalRecordingLedger,
  request: PersistRequest,
  context: SessionFacts & { userId: UserId; wavPath: string | null; hasGaps: boolean },
): Promise<{ recording: Omit<SavedRecording, 'wavPath' | 'signal'>; hasAudio: boolean }> {
  // A meeting's page knows them all, and which ones the person has taken back.
  const speakerNames = readSpeakerNames(request.liveSpeakerNames ?? context.liveSpeakerNames)
  const title = request.title?.trim()
  const liveLines = request.segments.map(withSpeakerLabel)
  const hasCorrections = liveLines.some(({ recognizedText }) => recognizedText !== undefined)
  const willBeChecked = context.wavPath !== null
  const facts = {
    clientStagingId: asStagingId(request.sessionId),
    userId: context.userId,
    segments: liveLines.map(({ recognizedText: _, ...line }) => line),
    durationSeconds: request.durationSeconds,
    language: namesLanguage(request.language) ? request.language : (context.detectedLanguage ?? 'auto'),
    sttModelId: request.sttModelId || context.sttModelId || 'unknown',
    surface: request.surface ?? 'live-record',
    attendees: request.attendees?.flatMap((name) => name.trim() || []) ?? [],
  }
  const stagingJsonPath = await writeStagingFile({
    ...facts,
    title: title || undefined,
    speakersPending: willBeChecked,
    speakerNames,
    liveShownNames: [...new Set(Object.values(speakerNames))],
    voiceAutoNamed: request.liveSpeakerNames && listNamesTakenBack(request, speakerNames, context.namesByVoice),
    isUnchecked: willBeChecked || undefined,
    liveLines: willBeChecked && hasCorrections ? liveLines : undefined,
  })
  const stagingAudioPath = await storeAudio(facts.clientStagingId, request, context).catch(async (error: unknown) => {
    await rm(stagingJsonPath, { force: true })
    throw error
  })
  const { endedAt } = request
  ledger.recordLocalTranscription({ ...facts, endedAt, stagingJsonPath, stagingAudioPath, initialState: 'enriching' })
  return {
    recording: { ...facts, liveLines, stagingJsonPath, title: title || null },
    hasAudio: stagingAudioPath !== null,
  }
}

/** Else the comparison of the voices after the save would give them again. */
function listNamesTakenBack(
  { segments }: PersistRequest,
  names: SpeakerNames,
  byVoice: SessionFacts['namesByVoice'] = {},
): StagingTranscript['voiceAutoNamed'] {
  const spoken = new Set(segments.map(({ speaker }) => speakerNameKey(speaker)))
  const takenBack = Object.entries(byVoice).filter(([label]) => spoken.has(label) && !names[label])
  return takenBack.length > 0 ? takenBack.map(([label, name]) => ({ label, name, kind: 'live' })) : undefined
}

function namesLanguage(language: string | null | undefined): language is string {
  return Boolean(language) && language !== 'auto' && language !== 'multi'
}

/**
 * Returns null when there is no sound or it can't be written. The page then keeps its backup. Throws when that has gaps:
 * the page has the only whole copy, and must keep it for another try.
 */
async function storeAudio(
  id: StagingId,
  request: PersistRequest,
  { wavPath, hasGaps }: { wavPath: string | null; hasGaps: boolean },
): Promise<string | null> {
  const backup = request.useWavBackup ? wavPath : null
  if (!backup && !request.audioBytes?.length) return null
  const audioMimeType = backup ? 'audio/wav' : request.audioMimeType
  const path = getStagingPath(id, EXTENSIONS.find(([type]) => type.test(audioMimeType ?? ''))?.[1] ?? '.webm')
  // Named after the recording, so that a draft left by a crash is deleted with it.
  const draft = `${path}.draft`
  try {
    await rm(draft, { force: true })
    await writeWholeFile(path, backup ? createReadStream(backup) : (request.audioBytes ?? ''), {
      mode: OWNER_ONLY_FILE,
      draft,
    })
    return path
  } catch (error) {
    if (hasGaps) throw error
    log.warn(`could not keep the sound of ${id}: ${errorMessage(error)}`)
    return null
  }
}
