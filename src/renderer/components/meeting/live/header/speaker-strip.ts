import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'

interface SpeakerRun {
  speaker: string
  words: number
}

interface SpeakerStripData {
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

/** Makes the runs fit the strip: within each stretch of the meeting, a speaker's runs become one. */
export function condenseRuns({ runs, speakers }: SpeakerStripData, maxRuns: number): SpeakerRun[] {
  if (runs.length <= maxRuns) return runs
  const stretchSize = Math.ceil((runs.length * speakers.length) / maxRuns)
  const joined = new Map<string, SpeakerRun>()
  for (const [index, { speaker, words }] of runs.entries()) {
    const key = `${Math.floor(index / stretchSize)} ${speaker}`
    joined.set(key, { speaker, words: words + (joined.get(key)?.words ?? 0) })
  }
  return [...joined.values()]
}

function countWords(turn: TranscriptTurn): number {
  const count = wordCounts.get(turn) ?? turn.text.match(/\S+/g)?.length ?? 0
  wordCounts.set(turn, count)
  return count
}
