/** Turns the clusters of all windows into the speakers of the recording. */

import { type Vector, weightedCentroid } from '@shared/speakers/vectors'
import type { Seconds } from '@shared/time/durations'
import { byStart, clipSpans, type TimeSpan, totalLength } from '@shared/time/spans'
import { type LinkOptions, linkClusters, type VoicedCluster } from './link-clusters'
import type { ClusteredSegment, WindowResult } from './protocol'
import { ownedRange } from './windows'

export interface StitchOptions extends LinkOptions {
  /** Also joins clusters when there is only one window. */
  joinSingleWindow?: boolean
}

/** Speakers are numbered from 0, in the order in which they are first heard. */
export interface StitchedDiarization {
  segments: ClusteredSegment[]
  centroids: Map<number, Vector>
  speechSec: Map<number, Seconds>
}

interface Cluster extends Omit<VoicedCluster, 'embedding'> {
  embedding: Vector | null
  /** Only what lies in the range that its window owns. */
  segments: TimeSpan[]
}

export function stitchWindowDiarizations(
  results: readonly WindowResult[],
  options: StitchOptions = {},
): StitchedDiarization {
  const clusters = keptClusters(results)
  const voiced = clusters.filter((cluster): cluster is Cluster & VoicedCluster => cluster.embedding !== null)
  // In a very short recording no cluster may have a measured voice. Then the engine's clusters are the speakers.
  if (voiced.length === 0) return numberSpeakers(clusters.map((cluster) => [cluster]))

  const shouldLink = results.length > 1 || options.joinSingleWindow
  const groups: Cluster[][] = shouldLink ? linkClusters(voiced, options) : voiced.map((cluster) => [cluster])
  const heard = groups.flatMap((group) => segmentsOf(group).map((segment) => ({ ...segment, group })))
  for (const cluster of clusters) if (!cluster.embedding) nearestInTime(heard, cluster.segments)?.group.push(cluster)
  return numberSpeakers(groups)
}

/** A cluster that is heard only where a neighbouring window counts is left out. */
function keptClusters(results: readonly WindowResult[]): Cluster[] {
  const plan = results.map(({ window }) => window)
  return results.flatMap(({ segments, clusters }, windowIndex) => {
    const kept = clipSpans(segments, ownedRange(plan, windowIndex))
    return [...new Set(kept.map(({ speaker }) => speaker))].map((speaker) => {
      const own = kept.filter((segment) => segment.speaker === speaker).sort(byStart)
      const embedding = clusters.find((cluster) => cluster.speaker === speaker)?.embedding ?? null
      return { windowIndex, embedding, segments: own, speechSec: totalLength(own) }
    })
  })
}

function nearestInTime<Candidate extends TimeSpan>(candidates: Candidate[], spans: TimeSpan[]): Candidate | undefined {
  let nearest: Candidate | undefined
  let smallestGap = Infinity
  for (const candidate of candidates) {
    const gap = Math.min(...spans.map(({ start, end }) => Math.max(candidate.start - end, start - candidate.end)))
    if (gap < smallestGap) [nearest, smallestGap] = [candidate, gap]
  }
  return nearest
}

function numberSpeakers(groups: Cluster[][]): StitchedDiarization {
  const firstHeard = (group: Cluster[]) => Math.min(...group.map(({ segments }) => segments[0]?.start ?? Infinity))
  const stitched: StitchedDiarization = { segments: [], centroids: new Map(), speechSec: new Map() }
  for (const [speaker, group] of groups.toSorted((a, b) => firstHeard(a) - firstHeard(b)).entries()) {
    const segments = segmentsOf(group)
    const centroid = weightedCentroid(
      group.map(({ embedding, speechSec }) => ({ v: embedding ?? [], weight: speechSec })),
    )
    for (const { start, end } of segments) stitched.segments.push({ start, end, speaker })
    stitched.speechSec.set(speaker, totalLength(segments))
    if (centroid) stitched.centroids.set(speaker, centroid)
  }
  stitched.segments.sort(byStart)
  return stitched
}

function segmentsOf(group: Cluster[]): TimeSpan[] {
  return group.flatMap(({ segments }) => segments)
}
