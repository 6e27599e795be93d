/** The calls into sherpa-onnx. Only the worker may import this: they block, and a bad model ends the process. */
import { existsSync } from 'node:fs'
import { clusteringThresholdForEmbeddingModel } from '@shared/speakers/speaker-models'
import { weightedCentroid } from '@shared/speakers/vectors'
import { byStart, clipSpans, lengthOf, middleOf, type TimeSpan, totalLength } from '@shared/time/spans'
import type { DiarizationConfig } from 'sherpa-onnx-node'
import type { DiarizationModelPaths } from '../diarization-provider'
import { createEmbedder, type Embedder, joinSamples, loadSherpa } from '../embedder'
import { readPcm16MonoWindow, SHERPA_SAMPLE_RATE } from './pcm-window'
import type { ClusteredSegment, EmbeddedSpeaker, RunResult, SherpaWorkerJob, WindowCluster } from './protocol'

/** Less speech than this says too little about a voice. */
const EMBED_MIN_SECONDS = 1

type Job<Type> = Extract<SherpaWorkerJob, { type: Type }>

const THREADS = 2

const CENTROID_PIECE_MAX_SEC = 15
const CENTROID_MAX_PIECES = 20
const CENTROID_MAX_SEC = 45

const MIN_FIRST_PIECE_SEC = 0.3
const MIN_FURTHER_PIECE_SEC = 1

/** Diarizes a window or the whole file, and measures the voice of each cluster. */
export async function runWindow({ audioPath, modelPaths, window, numSpeakers }: Job<'diarize'>): Promise<RunResult> {
  const { samples, startSec } = await readPcm16MonoWindow(audioPath, window?.startSec ?? 0, window?.endSec ?? Infinity)
  if (samples.length === 0) return { segments: [], clusters: [] }

  const sherpa = await loadSherpa()
  const segments = new sherpa.OfflineSpeakerDiarization(diarizationConfig(modelPaths, numSpeakers)).process(samples)
  const embedder = await createEmbedder(modelPaths.embedding, THREADS)
  const speakers = [...new Set(segments.map(({ speaker }) => speaker))].sort((a, b) => a - b)
  return {
    segments: segments.map(({ start, end, speaker }) => ({ start: start + startSec, end: end + startSec, speaker })),
    clusters: speakers.map((speaker) => describeCluster(speaker, segments, samples, embedder)),
  }
}

export async function runEmbed({ audioPath, embeddingPath, speakers }: Job<'embed'>): Promise<EmbeddedSpeaker[]> {
  if (!existsSync(embeddingPath)) throw new Error(`Embedding model not found: ${embeddingPath}`)
  if (!existsSync(audioPath)) throw new Error(`Audio file not found: ${audioPath}`)
  const { embed } = await createEmbedder(embeddingPath, THREADS)
  const embedded: EmbeddedSpeaker[] = []
  for (const { id, ranges } of speakers) {
    const pieces = await Promise.all(ranges.map(([start, end]) => readPcm16MonoWindow(audioPath, start, end)))
    const samples = joinSamples(pieces.map((piece) => piece.samples))
    const seconds = Number((samples.length / SHERPA_SAMPLE_RATE).toFixed(3))
    embedded.push({ id, seconds, vector: seconds >= EMBED_MIN_SECONDS ? embed(samples) : null })
  }
  return embedded
}

function describeCluster(
  speaker: number,
  all: ClusteredSegment[],
  samples: Float32Array,
  { embed }: Embedder,
): WindowCluster {
  const samplesOf = ({ start, end }: TimeSpan) =>
    samples.slice(Math.floor(start * SHERPA_SAMPLE_RATE), Math.floor(end * SHERPA_SAMPLE_RATE))
  const vectors = embeddingPieces(all, speaker).map((piece) => ({
    v: embed(samplesOf(piece)) ?? [],
    weight: lengthOf(piece),
  }))
  const speechSec = totalLength(all.filter((segment) => segment.speaker === speaker))
  return { speaker, speechSec, embedding: weightedCentroid(vectors) }
}

/** With a count, the engine makes exactly that many clusters, whatever the threshold. */
export function diarizationConfig(models: DiarizationModelPaths, numSpeakers?: number | null): DiarizationConfig {
  const threshold = clusteringThresholdForEmbeddingModel(models.embedding)
  return {
    segmentation: { pyannote: { model: models.segmentation }, numThreads: THREADS },
    embedding: { model: models.embedding, numThreads: THREADS },
    clustering: numSpeakers ? { threshold, numClusters: numSpeakers } : { threshold },
    minDurationOn: 0.3,
    minDurationOff: 0.5,
  }
}

/** The longest stretches in which one cluster speaks alone. Its voice is measured on these. */
export function embeddingPieces(segments: readonly ClusteredSegment[], speaker: number): TimeSpan[] {
  const others = segments.filter((segment) => segment.speaker !== speaker).sort(byStart)
  const parts = segments
    .filter((segment) => segment.speaker === speaker)
    .map((segment) => longestPartAlone(segment, others))
    .filter((part) => lengthOf(part) > MIN_FIRST_PIECE_SEC)
    .sort((a, b) => lengthOf(b) - lengthOf(a) || byStart(a, b))

  const pieces: TimeSpan[] = []
  for (const part of parts.slice(0, CENTROID_MAX_PIECES)) {
    if (totalLength(pieces) >= CENTROID_MAX_SEC) break
    if (pieces.length > 0 && lengthOf(part) < MIN_FURTHER_PIECE_SEC) break
    pieces.push(cutToMiddle(part))
  }
  return pieces
}

/** `others` are sorted by start. */
function longestPartAlone(segment: TimeSpan, others: TimeSpan[]): TimeSpan {
  let longest = { start: segment.start, end: segment.start }
  let start = segment.start
  for (const other of [...clipSpans(others, segment), { start: segment.end, end: segment.end }]) {
    if (other.start - start > lengthOf(longest)) longest = { start, end: other.start }
    start = Math.max(start, other.end)
  }
  return longest
}

function cutToMiddle(part: TimeSpan): TimeSpan {
  if (lengthOf(part) <= CENTROID_PIECE_MAX_SEC) return part
  const start = middleOf(part) - CENTROID_PIECE_MAX_SEC / 2
  return { start, end: start + CENTROID_PIECE_MAX_SEC }
}
