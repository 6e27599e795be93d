import { listNames, useT } from '@renderer/lib/i18n'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { usePersonColours } from '../use-person-colours'
import { liveWords } from '../words'
import { buildSpeakerStrip, condenseRuns } from './speaker-strip'

/** As many as the narrowest window has room for. */
const MAX_RUNS = 80

export function SpeakerStrip() {
  const turns = useMeetingStore((meeting) => meeting.transcriptTurns)
  const speakerNames = useMeetingStore((meeting) => meeting.speakerNames)
  return <VoicesStrip turns={turns} speakerNames={speakerNames} />
}

interface VoicesStripProps {
  turns: readonly TranscriptTurn[]
  speakerNames: Record<string, string>
}

/** Who spoke how much, in order. */
export function VoicesStrip({ turns, speakerNames }: VoicesStripProps) {
  const { t } = useT(liveWords)
  const colourOf = usePersonColours(turns, speakerNames)
  const strip = buildSpeakerStrip(turns)
  if (!strip) return null

  const people = new Map(
    strip.speakers.map(({ speaker, turn }) => [
      speaker,
      { name: resolveTurnDisplayName(turn, speakerNames), colour: colourOf(turn) },
    ]),
  )
  const names = new Set([...people.values()].map(({ name }) => name))
  return (
    <div
      role="img"
      aria-label={t('liveSpeakerStrip', { names: listNames([...names]) })}
      className="flex h-2 min-w-60 flex-1 gap-0.5"
    >
      {condenseRuns(strip, MAX_RUNS).map(({ speaker, words }, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: runs are only added at the end
          key={index}
          title={people.get(speaker)?.name}
          className="min-w-0.5 basis-0 rounded-[3px] opacity-80"
          style={{ flexGrow: words, background: people.get(speaker)?.colour }}
        />
      ))}
    </div>
  )
}
