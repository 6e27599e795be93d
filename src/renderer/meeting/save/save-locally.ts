/** The first phase of the save of a meeting that stays on this computer. Nothing here makes a request to the cloud. */
import { readKnownCollections } from '@renderer/lib/collections/queries'
import { LOCAL_MEMBERS_KEY } from '@renderer/lib/collections/query-keys'
import { desktop } from '@renderer/lib/desktop'
import { getT, listNames } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import type { FinalizeResult } from '@shared/cloud/finalize'
import { AppError } from '@shared/errors'
import { asStagingId, type StagingId } from '@shared/ids'
import { localIdOf, localStagingIdOf } from '@shared/recordings/ids'
import { SECOND } from '@shared/time/durations'
import type { NothingSavedReason } from './events'
import { holdsSound } from './find-audio'
import { recoveryKeyOf, type SavePipelineInput } from './input'
import { keepOwnNotes } from './notes-storage'
import { updateRow } from './rows'
import type { SavedRecording } from './saved-recording'
import { liveSpeakerMapForSave } from './speakers'
import { saveWords } from './words'

/** May be repeated: the main process keeps a live session once. */
export async function saveLocally(
  input: SavePipelineInput,
): Promise<SavedRecording | (FinalizeResult & { nothingSaved: NothingSavedReason })> {
  const stagingId = asStagingId(recoveryKeyOf(input))
  const ids = { transcriptId: localStagingIdOf(stagingId), mediaId: localIdOf(stagingId) }
  const blob = holdsSound(input.audioBlob) ? input.audioBlob : null
  // The summary, which starts by itself, finds the notes and the template through this id.
  await updateRow(input.meetingSessionId, { transcript_id: ids.transcriptId })
  const { code, error, hasAudio } = await persist(input, stagingId, blob)
  if (code === 'WRITE_FAILED') throw new AppError(code, error ?? code)
  if (code) return { ...ids, nothingSaved: code }

  await keepOwnNotes(ids.transcriptId, input.notes)
  const collectionIds = [...(input.offlineCollectionIds ?? []), input.projectId ?? '']
  const notFiled = await fileLocalMeetingIntoCollections(desktop.localCollections, collectionIds, stagingId)
  void queryClient.invalidateQueries({ queryKey: LOCAL_MEMBERS_KEY })
  if (notFiled.length > 0) await tellNotFiled(notFiled)
  return { ...ids, hasAudio, isFromWav: !blob }
}

async function tellNotFiled(collectionIds: readonly string[]): Promise<void> {
  const { t } = getT(saveWords)
  const known = await readKnownCollections()
  const names = known.filter(({ id }) => collectionIds.includes(id)).map(({ name }) => name)
  const body =
    names.length === collectionIds.length
      ? t('meetingSaveCollectionsFailedNames', { names: listNames(names) })
      : t('meetingSaveCollectionsFailedBody')
  notify('warning', t('meetingSaveCollectionsFailedTitle'), { body })
}

async function persist(input: SavePipelineInput, sessionId: string, blob: Blob | null) {
  const { turns, speakerMap } = liveSpeakerMapForSave(input)
  const { notes, offlineHasTypedNotes = notes.trim() !== '', offlineHasVideo } = input
  const segments = turns.map(({ startMs, endMs, ...turn }) => ({
    start: startMs / SECOND,
    end: endMs / SECOND,
    ...turn,
  }))
  return desktop.offline.streaming.persist({
    sessionId,
    segments,
    ...(blob
      ? { audioBytes: new Uint8Array(await blob.arrayBuffer()), audioMimeType: blob.type }
      : { useWavBackup: true }),
    endedAt: input.endedAt,
    durationSeconds: input.offlineDurationSec || (segments.at(-1)?.end ?? 0),
    language: input.offlineLanguage,
    sttModelId: input.offlineSttModelId,
    surface: 'meeting-live',
    title: input.title,
    attendees: input.attendees,
    isKeptWithoutWords: offlineHasTypedNotes || offlineHasVideo,
    liveSpeakerNames: speakerMap,
  })
}

const FAILURE = '[file-local-meeting] could not file into a collection:'

/** Returns the collections that it could not be filed into. Never rejects. */
async function fileLocalMeetingIntoCollections(
  localCollections: Pick<typeof desktop.localCollections, 'add'>,
  collectionIds: readonly string[] | undefined,
  stagingId: StagingId,
): Promise<string[]> {
  const notFiled: string[] = []
  for (const id of new Set(collectionIds?.filter(Boolean))) {
    try {
      const reply = await localCollections.add(id, [stagingId])
      if (!reply.ok) throw new Error(`${reply.code} ${reply.error}`)
    } catch (error) {
      console.warn(FAILURE, error)
      notFiled.push(id)
    }
  }
  return notFiled
}
