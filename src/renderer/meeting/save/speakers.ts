/** The names given during a meeting, as a saved transcript has them: a label on each line, and a name for each label. */
import { epochSpeakerKey } from '@renderer/lib/live/cloud/turns/speaker-keys'
import type { FinalizedMeeting } from '@shared/cloud/meetings'
import { speakerLabelText } from '@shared/speakers/labels'
import type { LiveSpeakerNames, SavedTurn, SavePipelineInput } from './input'

type Meeting = LiveSpeakerNames & Pick<SavePipelineInput, 'transcriptTurns' | 'isOfflineMode'>

interface NamedTurns extends Pick<FinalizedMeeting, 'speakerMap' | 'sources'> {
  turns: SavedTurn[]
}

/**
 * In the cloud a label also names its stream, since "A" before and after a reconnect may be two people. A turn with a
 * name of its own moves to the label that has this name, or else takes the name as its label.
 */
export function liveSpeakerMapForSave(meeting: Meeting): NamedTurns {
  const { speakerNames = {}, autoNamedSpeakerLabels = {}, speakerOverrides = {} } = meeting
  const spoken = meeting.transcriptTurns.filter(({ text }) => text.trim())
  const labelOf = ({ turnOrder, speaker }: SavedTurn) =>
    meeting.isOfflineMode ? speaker : epochSpeakerKey(turnOrder, speaker)
  const names = new Map<string, { name: string; source: 'typed' | 'unknown' }>()

  for (const turn of spoken) {
    const [label, { speaker = '' }] = [labelOf(turn), turn]
    const name = speakerNames[speaker]?.trim()
    if (label && name) names.set(label, { name, source: autoNamedSpeakerLabels[speaker] ? 'unknown' : 'typed' })
  }
  const turns = spoken.map((turn) => {
    const name = turn.turnOrder === undefined ? undefined : speakerOverrides[turn.turnOrder]?.trim()
    if (!name) return { ...turn, speaker: labelOf(turn) }
    const [label = name] = [...names].find(([, known]) => known.name === name) ?? []
    if (!names.has(label)) names.set(label, { name, source: 'typed' })
    return { ...turn, speaker: label }
  })
  return {
    turns,
    speakerMap: Object.fromEntries([...names].map(([label, { name }]) => [label, name])),
    sources: Object.fromEntries([...names].map(([label, { source }]) => [label, { source }])),
  }
}

/** For the language model, which can only give a task its owner when it is told the names. */
export function namedTranscriptOf(meeting: Meeting): string {
  const { turns, speakerMap } = liveSpeakerMapForSave(meeting)
  const lines = turns.map(({ speaker = '', text }) => [speakerMap[speaker] ?? speakerLabelText(speaker), text])
  return lines.map((parts) => parts.filter(Boolean).join(': ')).join('\n')
}
