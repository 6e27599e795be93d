import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'

export interface SpeakerRun {
  speaker: string
  words: number
}

export interface SpeakerStripData {
  runs: SpeakerRun[]
  /** In the order of their first words, each with their latest turn. */
  speakers: { speaker: string; turn: TranscriptTurn }[]
}

/** A turn never changes, and the strip is built again for every new one. */
const wordCounts = new WeakMap<TranscriptTurn, number>()

/** Null until somebody with a label has said a word. */
export function buildSpeakerStrip(turns: readonly TranscriptTurn[]): SpeakerStripData | null {
  const runs: SpeakerRun[] = []
  const latest = new Map<string, TranscriptTurn>()
  for (const turn of turns) {
    const { speaker } = turn
    const words = speaker ? countWords(turn) : 0
    if (!speaker || words === 0) continue
    latest.set(speaker, turn)
    const run = runs.at(-1)
    if (run?.speaker === speaker) run.words += words
    else runs.push({ speaker, words })
  }
  return runs.length > 0 ? { runs, speakers: [...latest].map(([speaker, turn]) => ({ speaker, turn })) } : null
}

/** Joins neighbours until the runs fit the strip. Each stretch goes to whoever said most in it. */
export function condenseRuns(runs: SpeakerRun[], maxRuns: number): SpeakerRun[] {
  const size = Math.ceil(runs.length / maxRuns)
  if (size <= 1) return runs
  return Array.from({ length: Math.ceil(runs.length / size) }, (_, index) => {
    const stretch = runs.slice(index * size, (index + 1) * size)
    const longest = stretch.reduce((most, run) => (run.words > most.words ? run : most))
    return { speaker: longest.speaker, words: stretch.reduce((sum, run) => sum + run.words, 0) }
  })
}

function countWords(turn: TranscriptTurn): number {
  const count = wordCounts.get(turn) ?? turn.text.match(/\S+/g)?.length ?? 0
  wordCounts.set(turn, count)
  return count
}
