/** The engine numbers its clusters anew in each window. This groups the clusters that are one voice. */

import { cosineSimilarity, type Vector } from '@shared/speakers/vectors'
import type { Seconds } from '@shared/time/durations'

// Cosines that are usual for speaker embeddings. They have not been measured with the published models.
/** Clusters of different windows that are less alike than this are different people. */
const LINK_MIN_SIMILARITY = 0.5
/** What the engine kept apart within one window is joined only above this. */
const SAME_WINDOW_MIN_SIMILARITY = 0.7
/** Only above this do we end with fewer speakers than the person counted. */
const SAME_VOICE_MIN_SIMILARITY = 0.85

export interface VoicedCluster {
  windowIndex: number
  embedding: Vector
  speechSec: Seconds
}

interface LinkReport {
  similarity: number
  /** How many are left after this step. */
  groups: number
  sameWindow: boolean
  stopped: boolean
}

export interface LinkOptions {
  targetSpeakers?: number | null
  /** Above 1, each window's own clustering stands. */
  sameWindowMinSimilarity?: number
  onLink?: (report: LinkReport) => void
}

interface Group<Cluster> {
  /** Its place in the rows of `linkage`. */
  id: number
  members: Cluster[]
  windows: Set<number>
  speechSec: Seconds
  /** To each other group: the mean similarity of their members, weighted by speech. */
  linkage: Float64Array
}

interface Pair<Cluster> {
  first: Group<Cluster>
  second: Group<Cluster>
  similarity: number
  sameWindow: boolean
}

/** Joins the most alike pair of groups again and again. Returns the members of each group that is left. */
export function linkClusters<Cluster extends VoicedCluster>(
  clusters: readonly Cluster[],
  { targetSpeakers, sameWindowMinSimilarity = SAME_WINDOW_MIN_SIMILARITY, onLink }: LinkOptions,
): Cluster[][] {
  const groups = clusters.map((cluster, id) => ({
    id,
    members: [cluster],
    windows: new Set([cluster.windowIndex]),
    speechSec: cluster.speechSec,
    linkage: Float64Array.from(clusters, (other) => cosineSimilarity(cluster.embedding, other.embedding)),
  }))
  for (;;) {
    const best = findBestPair(groups, sameWindowMinSimilarity)
    const stopped = !best || best.similarity < minSimilarity(groups.length, targetSpeakers)
    if (!stopped) merge(groups, best)
    const { similarity = 0, sameWindow = false } = best ?? {}
    onLink?.({ similarity, sameWindow, stopped, groups: groups.length })
    if (stopped) return groups.map(({ members }) => members)
  }
}

function minSimilarity(groupCount: number, targetSpeakers: number | null | undefined): number {
  if (!targetSpeakers) return LINK_MIN_SIMILARITY
  return groupCount > targetSpeakers ? -Infinity : SAME_VOICE_MIN_SIMILARITY
}

function findBestPair<Cluster>(groups: Group<Cluster>[], sameWindowMin: number): Pair<Cluster> | undefined {
  let best: Pair<Cluster> | undefined
  for (const [index, first] of groups.entries()) {
    for (const second of groups.slice(index + 1)) {
      const similarity = first.linkage[second.id] ?? 0
      if (best && similarity <= best.similarity) continue
      const sameWindow = [...first.windows].some((window) => second.windows.has(window))
      if (!sameWindow || similarity >= sameWindowMin) best = { first, second, similarity, sameWindow }
    }
  }
  return best
}

function merge<Cluster>(groups: Group<Cluster>[], { first, second }: Pair<Cluster>): void {
  groups.splice(groups.indexOf(second), 1)
  const share = second.speechSec / (first.speechSec + second.speechSec)
  for (const other of groups) {
    const linkage = (other.linkage[first.id] ?? 0) * (1 - share) + (other.linkage[second.id] ?? 0) * share
    other.linkage[first.id] = linkage
    first.linkage[other.id] = linkage
  }
  first.members.push(...second.members)
  first.speechSec += second.speechSec
  for (const window of second.windows) first.windows.add(window)
}
