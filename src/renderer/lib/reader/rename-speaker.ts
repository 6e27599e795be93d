import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { notify } from '@renderer/lib/notify'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { refreshPeopleAndShares } from '@renderer/lib/people/queries'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getSpeakerDisplayName, namesTypedForLines } from '@renderer/lib/transcript/speaker-labels'
import type { SpeakerRename } from '@shared/cloud/speakers'
import type { TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { errorCode } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { personNameKey } from '@shared/speakers/colours'
import { isPlaceholderName } from '@shared/speakers/labels'
import { typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { collapseSpaces } from '@shared/summary/answer-text'
import { changeLineSpeaker } from './change-line-speaker'
import { saveChange } from './moved'
import type { OpenRecording } from './open-recording'
import { speakerNameWords } from './words'

type RecordingIds = Pick<OpenRecording, 'id' | 'onlyHere'>

/**
 * Names a person in the whole recording, under every label with which they speak, and offers to undo it. An empty name
 * clears the old one. Lines that were given to the person by name follow a new one. Resolves with whether it was saved; if
 * not, the person has been told.
 */
export async function renameSpeaker(
  recording: RecordingIds,
  speaker: TranscriptSpeaker,
  typedName: string,
): Promise<boolean> {
  const { t } = getT(speakerNameWords)
  const speakers = readSpeakers(recording.id)
  const typedNames = [...namesTypedForLines(readDetail(recording.id)?.segments ?? [])]
  const typedAs = (name: string | null) => typedNames.find((each) => personNameKey(each) === personNameKey(name))
  const person = labelsOfPerson(speakers, speaker)
  const before = person.filter(({ label }) => !typedNames.includes(label))
  // Somebody who speaks here already keeps one spelling.
  const typed = collapseSpaces(typedName)
  const isSameName = ({ displayName }: TranscriptSpeaker) => personNameKey(displayName) === personNameKey(typed)
  const name = (typed && speakers.find((row) => !person.includes(row) && isSameName(row))?.displayName) || typed
  const isSaved = await saveNames(
    recording,
    before.map((row) => ({ ...row, displayName: name || null })),
  )
  if (isSaved) {
    const nameOnLines = typedAs(speaker.displayName)
    // Undo could not tell them from lines that have the new name already.
    const follows = name && nameOnLines && (typedAs(name) ?? nameOnLines) === nameOnLines
    if (follows) await renameTypedLines(recording, nameOnLines, name)
    const undo = async () => {
      if ((await saveNames(recording, before)) && follows) await renameTypedLines(recording, name, nameOnLines)
    }
    const shown = getSpeakerDisplayName(speaker.label, before)
    notify('success', t(name ? 'readerSpeakerNamed' : 'readerSpeakerUnnamed', { speaker: shown, name }), {
      id: 'speaker-named',
      action: { label: t('readerSpeakerUndo'), onClick: () => void undo() },
    })
  }
  return isSaved
}

/** Two labels with one name are one person: the recognizer heard them as two. */
function labelsOfPerson(speakers: readonly TranscriptSpeaker[], speaker: TranscriptSpeaker): TranscriptSpeaker[] {
  const name = personNameKey(speaker.displayName)
  const isNamed = name !== '' && !isPlaceholderName(name, speaker.label)
  const isSame = ({ label, displayName }: TranscriptSpeaker) =>
    label === speaker.label || (isNamed && personNameKey(displayName) === name)
  const found = speakers.filter(isSame)
  return found.length > 0 ? found : [speaker]
}

async function renameTypedLines(recording: RecordingIds, from: string, to: string): Promise<void> {
  const detail = readDetail(recording.id)
  const line = detail?.segments.findIndex((segment) => typedSegmentSpeakerName(segment) === from) ?? -1
  if (!detail || line < 0) return
  const change = { kind: 'name', name: to } as const
  await changeLineSpeaker({ ...recording, detail }, { from: line, through: line, change, laterSameSpeaker: true })
}

async function saveNames(recording: RecordingIds, renamed: TranscriptSpeaker[]): Promise<boolean> {
  const { id } = recording
  const queryKey = queryKeys.transcript(id)
  const { t } = getT(speakerNameWords)
  // A read that is still on its way would bring the older names back.
  void queryClient.cancelQueries({ queryKey })
  try {
    await writeOptimistically({
      read: () => readSpeakers(id),
      show: (speakers) =>
        queryClient.setQueryData(queryKey, (detail?: TranscriptDetail) => detail && { ...detail, speakers }),
      value: withRows(readSpeakers(id), renamed),
      save: () => saveChange<unknown>(recording, saveHere, saveInCloud),
    })
    return true
  } catch (error) {
    console.error('[Speakers] rename failed:', error)
    const isPending = errorCode(error) === 'SPEAKERS_PENDING'
    notify('error', t(isPending ? 'v2ReaderSpeakersStillAdding' : 'txDetailSpeakerSaveFailed'), { id: 'speaker-named' })
    return false
  } finally {
    refreshEverywhere([queryKey, queryKeys.transcripts])
  }

  async function saveHere(stagingId: StagingId) {
    for (const { label, displayName } of renamed) {
      const reply = await desktop.offline.queue.setSpeakerName(stagingId, label, displayName ?? '')
      if (!reply.ok) return reply
    }
    return { ok: true } as const
  }

  async function saveInCloud(id: string) {
    const speakers = renamed.map(
      ({ id, label, displayName }): SpeakerRename => ({ id: id || label, displayName: displayName ?? '' }),
    )
    confirmed(await sendJson('PATCH', apiPath`/transcripts/${id}/speakers`, { speakers }), { success: true })
    refreshPeopleAndShares()
  }
}

function withRows(speakers: TranscriptSpeaker[], changed: TranscriptSpeaker[]): TranscriptSpeaker[] {
  const isListed = ({ label }: TranscriptSpeaker) => speakers.some((row) => row.label === label)
  const rows = speakers.map((row) => changed.find(({ label }) => label === row.label) ?? row)
  return [...rows, ...changed.filter((row) => !isListed(row))]
}

function readSpeakers(id: string): TranscriptSpeaker[] {
  return readDetail(id)?.speakers ?? []
}

function readDetail(id: string): RecordingDetail | undefined {
  return queryClient.getQueryData<RecordingDetail>(queryKeys.transcript(id))
}
