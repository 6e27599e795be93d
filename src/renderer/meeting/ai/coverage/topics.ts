import type { CoverageTopic } from '@shared/live-ai/coverage-map'
import { fold } from '@shared/text/fold'

export const MAX_MERGED_TOPICS = 16

const FILLER_WORDS = new Set(['a', 'an', 'and', 'for', 'in', 'of', 'on', 'the', 'to', 'with'])

export function topicKey(label: string): string {
  return fold(label) || label.trim()
}

/** A fresh topic takes the place of the same one, and pushes out those that say nearly the same. */
export function mergeCoverageTopics(
  existing: readonly CoverageTopic[],
  fresh: readonly CoverageTopic[],
): CoverageTopic[] {
  const topics = new Map(existing.map((topic) => [topicKey(topic.label), topic]))
  for (const topic of fresh) {
    const key = topicKey(topic.label)
    for (const [otherKey, other] of topics) {
      if (otherKey !== key && labelsOverlap(other.label, topic.label)) topics.delete(otherKey)
    }
    topics.set(key, topic)
  }
  const merged = [...topics.values()]
  return merged.length > MAX_MERGED_TOPICS ? merged.sort(byWorthKeeping).slice(0, MAX_MERGED_TOPICS) : merged
}

/** True when they share at least half of the shorter label's words. */
function labelsOverlap(a: string, b: string): boolean {
  const [wordsOfA, wordsOfB] = [contentWords(a), contentWords(b)]
  const shared = [...wordsOfA].filter((word) => wordsOfB.has(word)).length
  return shared > 0 && shared >= Math.min(wordsOfA.size, wordsOfB.size) / 2
}

/** "Budget" is covered by the heading "Q3 budget review", and the other way round. */
export function computeCoveredTopics(topics: readonly CoverageTopic[], headings: readonly string[]): CoverageTopic[] {
  return topics.map((topic) => {
    const matchedHeading = headings.find((heading) => covers(topicKey(heading), topicKey(topic.label)))
    return { ...topic, covered: matchedHeading !== undefined, matchedHeading }
  })
}

/** A heading that was just begun is empty, and every text contains that. */
function covers(headingKey: string, key: string): boolean {
  return headingKey !== '' && (headingKey.includes(key) || key.includes(headingKey))
}

function contentWords(label: string): Set<string> {
  const words = label.split(/[\s/-]+/).map(fold)
  return new Set(words.filter((word) => word && !FILLER_WORDS.has(word)))
}

function byWorthKeeping(a: CoverageTopic, b: CoverageTopic): number {
  return Number(b.covered) - Number(a.covered) || (b.lastMentionedTurn ?? 0) - (a.lastMentionedTurn ?? 0)
}
