import { listNames, useT } from '@renderer/lib/i18n'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { resolveSpeakerName } from '@renderer/meeting/state/turn-names'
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

  const names = new Map(strip.speakers.map(({ speaker }) => [speaker, resolveSpeakerName(speaker, speakerNames)]))
  return (
    <div
      role="img"
      aria-label={t('liveSpeakerStrip', { names: listNames([...new Set(names.values())]) })}
      className="flex h-2 min-w-60 flex-1 gap-0.5"
    >
      {condenseRuns(strip, MAX_RUNS).map(({ speaker, words }, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: runs are only added at the end
          key={index}
          title={names.get(speaker)}
          className="min-w-0.5 basis-0 rounded-[3px] opacity-80"
          style={{ flexGrow: words, background: colourOf({ speaker }) }}
        />
      ))}
    </div>
  )
}
