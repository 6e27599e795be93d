/**
 * Tells voices apart. It gets the voice of the last seconds again and again, and collects those that are alike in
 * clusters: unnamed voices, people added with a sample, and stored voiceprints.
 */
import { addTo, cosineSimilarity, unitVector, type Vector } from '../speakers/vectors'
import type { Milliseconds } from '../time/durations'
import type { LiveSpeakerParams } from './params'
import type { StoredVoiceRule } from './stored-voices'

/** Stands for the score of somebody who isn't there. */
const NOBODY = -1
/**
 * How many windows an unnamed voice needs before it is shown. For up to three of them, a change of speakers mixes two
 * voices. Nobody can be mixed into the first voice.
 */
const SHOWN_FROM_WINDOWS = 4
const FIRST_SHOWN_FROM_WINDOWS = 2
/** A voice that was never shown is dropped after so many windows of others. */
const FORGET_HIDDEN_AFTER = 20
/** A window that is nearly a named voice teaches no unnamed one: it would become that voice's rival. */
const ALMOST_NAMED = 0.1
/** Two stored voiceprints are one voice when each of them was the nearest so often while the other was as good … */
const ALTERNATING_WINDOWS = 2
/** … and they are this alike. */
const SAME_PRINT_COS = 0.75

interface Cluster {
  uid: number
  sum: Float64Array
  n: number
  speechMs: Milliseconds
  /** The person or stored voiceprint. Null for an unnamed voice. */
  person: string | null
  stored: StoredVoiceRule | null
  /** How long the voice spoke while this voiceprint passed its rule. */
  heardMs: Milliseconds
  /** The newest scores that passed the rule without a break. */
  run: number[]
  sure: boolean
  centroidSure: boolean
  /** Voiceprints of one person have one group. */
  group: string | null
  wins: number
  /** The voiceprint of the person at this computer. */
  own: boolean
  adminNamed: boolean
  visible: boolean
  /** Windows since it last took one. */
  age: number
  alive: boolean
}

interface Scored {
  cluster: Cluster
  score: number
}

interface PersonScore {
  person: string
  s: number
  /** The best score of somebody else. */
  other: number
}

/** What a window was taken for. */
export type TrackerAnswer =
  | { kind: 'voice'; uid: number }
  | { kind: 'person'; person: string }
  /** This stored person fits, but has not spoken long enough. */
  | { kind: 'warming'; person: string }
  | { kind: 'nobody' }

interface StoredPrint {
  rule: StoredVoiceRule
  own: boolean
  adminNamed: boolean
  /** What voiceprints of one person share. */
  person: string | null
}

export interface StoredReport {
  person: string
  s: number
  other: number
  otherPerson: string | null
  nameCos: number
  nameMargin: number
  heardMs: Milliseconds
  named: boolean
}

export class Tracker {
  /** The newest cluster. */
  lastUid = 0
  /** A stored voiceprint fits the current voice, but has not named it yet. */
  warming = false
  private clusters: Cluster[] = []
  /** Per pair of stored voiceprints: how often the first was nearest while the second passed its bar as well. */
  private readonly closeWins = new Map<string, number>()

  /** `mayMerge` refuses to make one voice of two that belong to different people. */
  constructor(
    private readonly params: LiveSpeakerParams,
    private readonly options: {
      maxVoices?: number
      mayMerge?: (kept: number, dropped: number) => boolean
      onMerged?: (kept: number, dropped: number) => void
    } = {},
  ) {}

  /** Assigns a window and learns from it. `rule` is for people added with a sample. */
  take(vector: Vector, speechMs: Milliseconds, rule: StoredVoiceRule): TrackerAnswer {
    const scored = this.scoreAll(vector)
    const [best] = bestFirst(scored.filter(isNamed))
    for (const cluster of this.clusters) cluster.age++
    this.warming = this.hearStored(scored, speechMs, rule)
    const taker = this.pick(scored, rule)
    this.breakRuns(this.warming ? best?.cluster : undefined)
    if (taker?.person) {
      this.warming = false
      if (!taker.stored) learn(taker, vector, speechMs)
      return { kind: 'person', person: this.groupId(taker) }
    }
    if (this.warming && best) return { kind: 'warming', person: this.groupId(best.cluster) }
    const isAlmostNamed = best && best.score >= this.ruleOf(best.cluster, rule).nameCos - ALMOST_NAMED
    return isAlmostNamed && !taker ? { kind: 'nobody' } : this.learnVoice(taker, scored, vector, speechMs)
  }

  add(vector: Vector, speechMs: Milliseconds): Cluster {
    return this.addCluster(vector, { n: 1, speechMs })
  }

  addPerson(id: string, vector: Vector, print?: StoredPrint): void {
    const { rule: stored = null, own = false, adminNamed = false, person } = print ?? {}
    const group = print ? (person ? `person:${person}` : `print:${id}`) : null
    const added = this.addCluster(vector, { person: id, stored, own, adminNamed, group })
    // What was heard of this person so far would be their rival.
    for (const cluster of this.clusters) {
      if (cluster.person === null && this.isOneVoice(cluster, added)) this.drop(cluster)
    }
  }

  removePerson(id: string): void {
    const cluster = this.find(id)
    if (cluster) this.drop(cluster)
  }

  clear(): void {
    for (const cluster of this.clusters) cluster.alive = false
    this.clusters = []
    this.closeWins.clear()
    this.warming = false
  }

  /** Who takes a window, or none. */
  pick(scored: readonly Scored[], rule: StoredVoiceRule): Cluster | null {
    const named = bestFirst(scored.filter(isNamed))
    const [anonymous] = bestFirst(scored.filter((one) => !isNamed(one)))
    const [best] = named
    if (best) {
      const rival = rivalOf(best.cluster, scored)
      const passes = this.passes(best, rival, rule) && !this.contested(named, rule)
      if ((passes && this.heardEnough(best.cluster)) || this.nearPerson(best, rival, rule)) return best.cluster
    }
    const isVoice = anonymous && anonymous.score >= this.params.joinCos && anonymous.score >= (best?.score ?? NOBODY)
    return isVoice && anonymous.cluster.visible ? anonymous.cluster : null
  }

  /** Whether somebody else could be meant as well. Then a stored voiceprint names nobody. */
  contested(named: readonly Scored[], rule: StoredVoiceRule): boolean {
    const best = named[0]?.cluster
    if (!best?.stored || best.own) return false
    return named.some(
      ({ cluster, score }) => !isSameGroup(cluster, best) && score >= this.ruleOf(cluster, rule).nameCos,
    )
  }

  /** Names a clear voice sooner than `storedMinSpeechMs`. */
  quickCheck(cluster: Cluster, score: number, rivals: { people: number; admin: number }): void {
    const { storedQuickMargin, storedQuickSpeechMs, storedQuickLift, hopMs } = this.params
    const { nameCos, nameMargin } = cluster.stored ?? { nameCos: 1, nameMargin: 0 }
    if (score - rivals.people < Math.max(storedQuickMargin, nameMargin) || score <= rivals.admin) {
      cluster.run = []
      return
    }
    const length = Math.max(2, Math.ceil(storedQuickSpeechMs / hopMs))
    cluster.run = [...cluster.run, score].slice(-length)
    if (cluster.run.length < length) return
    const mean = cluster.run.reduce((sum, value) => sum + value, 0) / length
    if (mean >= nameCos + storedQuickLift) cluster.sure = true
  }

  /**
   * Voices that an administrator named include colleagues who sound like the person, or the person again. So the
   * person's own voiceprint only has to beat those, not by a margin.
   */
  quickRivals(named: readonly Scored[]): { people: number; admin: number } {
    const best = named[0]?.cluster
    if (!best) return { people: NOBODY, admin: NOBODY }
    const others = named.filter(({ cluster }) => !isSameGroup(cluster, best))
    if (!best.own) return { people: others[0]?.score ?? NOBODY, admin: NOBODY }
    const person = others.findIndex(({ cluster }) => !cluster.adminNamed)
    const [first] = person === 0 ? [] : others
    return { people: others[person]?.score ?? NOBODY, admin: first?.score ?? NOBODY }
  }

  /** How each stored person compares with this window. */
  storedReport(vector: Vector): StoredReport[] {
    const named = this.scoreNamed(vector)
    const groups = new Set<string | null>()
    return named.flatMap(({ cluster, score }) => {
      if (!cluster.stored || groups.has(cluster.group)) return []
      groups.add(cluster.group)
      const other = bestOther(named, cluster)
      return {
        person: this.groupId(cluster),
        s: score,
        other: other?.score ?? NOBODY,
        otherPerson: other ? this.groupId(other.cluster) : null,
        ...cluster.stored,
        heardMs: this.heardMsOf(cluster),
        named: this.heardEnough(cluster),
      }
    })
  }

  nearestStored(vector: Vector): PersonScore | null {
    const named = this.scoreNamed(vector)
    const [best] = named
    if (!best?.cluster.stored) return null
    return {
      person: this.groupId(best.cluster),
      s: best.score,
      other: bestOther(named, best.cluster)?.score ?? NOBODY,
    }
  }

  /** A stored person to suggest for this voice. */
  likelyStored(vector: Vector, cos: number, minMargin: number): Omit<PersonScore, 'other'> | null {
    const named = this.scoreNamed(vector)
    const [best] = named
    if (!best?.cluster.stored || best.score < cos) return null
    const { people, admin } = this.quickRivals(named)
    const isClear = best.score - people >= Math.max(minMargin, best.cluster.stored.nameMargin) && best.score > admin
    return isClear ? { person: this.groupId(best.cluster), s: best.score } : null
  }

  /** The stored person whom a voice as a whole clearly is. */
  centroidStored(vector: Vector, lift: number, minMargin: number): Omit<PersonScore, 'other'> | null {
    const [best] = this.scoreNamed(vector)
    if (!best?.cluster.stored) return null
    return this.likelyStored(vector, best.cluster.stored.nameCos + lift, minMargin) ?? this.ownByLead(vector)
  }

  ownByLead(vector: Vector): Omit<PersonScore, 'other'> | null {
    const { ownCentroidLead } = this.params
    const named = this.scoreNamed(vector)
    const [best] = named
    if (ownCentroidLead >= 1 || !best?.cluster.own || !best.cluster.stored) return null
    const lead = best.score - (bestOther(named, best.cluster)?.score ?? NOBODY)
    const isOwn = best.score >= best.cluster.stored.nameCos && lead >= ownCentroidLead
    return isOwn ? { person: this.groupId(best.cluster), s: best.score } : null
  }

  nearestPerson(vector: Vector, withStored = false): PersonScore | null {
    const [best, other] = this.scoreNamed(vector).filter(({ cluster }) => withStored || !cluster.stored)
    return best ? { person: this.groupId(best.cluster), s: best.score, other: other?.score ?? NOBODY } : null
  }

  personScore(vector: Vector, id: string): number {
    const cluster = this.find(id)
    if (!cluster) return NOBODY
    return Math.max(...this.groupOf(cluster).map(({ sum }) => cosineSimilarity(sum, vector)))
  }

  /** The voiceprint that fits this person best. Its name is the one to show. */
  bestOfGroup(id: string): string {
    const lead = this.find(id)
    if (!lead?.stored) return id
    const best = this.groupOf(lead).reduce((winner, print) => (print.wins > winner.wins ? print : winner))
    return best.person ?? id
  }

  personOf(id: string): string {
    const cluster = this.find(id)
    return cluster ? this.groupId(cluster) : id
  }

  /** The person said that a voice is this one. */
  confirmStored(id: string): void {
    const cluster = this.find(id)
    if (cluster) cluster.sure = true
  }

  confirmStoredByCentroid(id: string): void {
    const cluster = this.find(id)
    if (cluster) cluster.centroidSure = true
  }

  unconfirmStoredByCentroid(id: string): void {
    const cluster = this.find(id)
    if (cluster) for (const print of this.groupOf(cluster)) print.centroidSure = false
  }

  /** Whether this stored person was recognised. */
  isHeardStored(id: string): boolean {
    const cluster = this.find(id)
    return !!cluster?.stored && this.heardEnough(cluster)
  }

  isShown(uid: number): boolean {
    return this.byUid(uid)?.visible ?? false
  }

  centroid(uid: number): number[] | null {
    const cluster = this.byUid(uid)
    return cluster ? unitVector(cluster.sum) : null
  }

  speechOf(uid: number): Milliseconds {
    return this.byUid(uid)?.speechMs ?? 0
  }

  private addCluster(vector: Vector, fields: Partial<Cluster>): Cluster {
    const cluster: Cluster = {
      uid: ++this.lastUid,
      sum: Float64Array.from(vector),
      n: 0,
      speechMs: 0,
      person: null,
      stored: null,
      heardMs: 0,
      run: [],
      sure: false,
      centroidSure: false,
      group: null,
      wins: 0,
      own: false,
      adminNamed: false,
      visible: false,
      age: 0,
      alive: true,
      ...fields,
    }
    this.clusters.push(cluster)
    return cluster
  }

  private drop(cluster: Cluster): void {
    cluster.alive = false
    this.clusters = this.clusters.filter((other) => other !== cluster)
  }

  private find(id: string): Cluster | undefined {
    return this.clusters.find(({ person }) => person === id)
  }

  private byUid(uid: number): Cluster | undefined {
    return this.clusters.find((cluster) => cluster.uid === uid)
  }

  private scoreAll(vector: Vector): Scored[] {
    return this.clusters.map((cluster) => ({ cluster, score: cosineSimilarity(cluster.sum, vector) }))
  }

  private scoreNamed(vector: Vector): Scored[] {
    return bestFirst(this.scoreAll(vector).filter(({ cluster }) => cluster.person !== null))
  }

  private groupOf(print: Cluster): Cluster[] {
    return this.clusters.filter((other) => isSameGroup(other, print))
  }

  private groupId(cluster: Cluster): string {
    return this.groupOf(cluster)[0]?.person ?? ''
  }

  private heardMsOf(print: Cluster): Milliseconds {
    return this.groupOf(print).reduce((sum, { heardMs }) => sum + heardMs, 0)
  }

  private heardEnough(cluster: Cluster): boolean {
    if (!cluster.stored) return true
    const isConfirmed = this.groupOf(cluster).some(({ sure, centroidSure }) => sure || centroidSure)
    return isConfirmed || this.heardMsOf(cluster) >= this.params.storedMinSpeechMs
  }

  private ruleOf({ stored }: Cluster, rule: StoredVoiceRule): StoredVoiceRule {
    return stored ? { ...stored, nameMargin: Math.max(stored.nameMargin, rule.nameMargin) } : rule
  }

  private passes({ cluster, score }: Scored, rival: number, rule: StoredVoiceRule): boolean {
    const { nameCos, nameMargin } = this.ruleOf(cluster, rule)
    return score >= nameCos && score - rival >= nameMargin
  }

  /** People added with a sample are known to be here, so their nearest voice is theirs, if no other is as near. */
  private nearPerson({ cluster, score }: Scored, rival: number, rule: StoredVoiceRule): boolean {
    return !cluster.stored && score >= this.params.closedNameCos && score - rival >= 2 * rule.nameMargin
  }

  /** Counts the speech that fits the best stored voiceprint. Returns whether it does. */
  private hearStored(scored: Scored[], speechMs: Milliseconds, rule: StoredVoiceRule): boolean {
    const named = bestFirst(scored.filter(isNamed))
    const [best] = named
    if (!best?.cluster.stored) return false
    this.joinPrints(named, rule)
    if (!this.passes(best, rivalOf(best.cluster, scored), rule) || this.contested(named, rule)) return false
    best.cluster.wins++
    best.cluster.heardMs += speechMs
    this.quickCheck(best.cluster, best.score, this.quickRivals(named))
    return true
  }

  /** Two voiceprints that take turns in being nearest to one voice are of one person. */
  private joinPrints(named: Scored[], rule: StoredVoiceRule): void {
    const best = named[0]?.cluster
    const other = best && bestOther(named, best)
    if (!best || !other?.cluster.stored || best.own || other.cluster.own) return
    if (other.score < this.ruleOf(other.cluster, rule).nameCos) return
    const wins = (one: Cluster, two: Cluster) => this.closeWins.get(`${one.uid}/${two.uid}`) ?? 0
    this.closeWins.set(`${best.uid}/${other.cluster.uid}`, wins(best, other.cluster) + 1)
    const fewest = Math.min(wins(best, other.cluster), wins(other.cluster, best))
    if (fewest < ALTERNATING_WINDOWS || cosineSimilarity(best.sum, other.cluster.sum) < SAME_PRINT_COS) return
    const { group } = other.cluster
    for (const print of this.clusters) if (print.group === group) print.group = best.group
  }

  private breakRuns(except?: Cluster): void {
    for (const cluster of this.clusters) {
      if (!except || !isSameGroup(cluster, except)) cluster.run = []
    }
  }

  private learnVoice(taker: Cluster | null, scored: Scored[], vector: Vector, speechMs: Milliseconds): TrackerAnswer {
    const [nearest] = bestFirst(scored.filter((one) => !isNamed(one)))
    const known = taker ?? (nearest && nearest.score >= this.params.joinCos ? nearest.cluster : null)
    if (known) learn(known, vector, speechMs)
    const voice = this.merge(known ?? this.add(vector, speechMs))
    for (const cluster of this.clusters) {
      if (cluster.person === null && !cluster.visible && cluster.age > FORGET_HIDDEN_AFTER) this.drop(cluster)
    }
    if (voice.person !== null) return { kind: 'nobody' }
    const shown = scored.filter(({ cluster }) => cluster.visible && cluster.alive)
    if (!voice.visible && shown.length >= (this.options.maxVoices ?? Infinity)) {
      return { kind: 'voice', uid: bestFirst(shown)[0]?.cluster.uid ?? voice.uid }
    }
    if (voice.n >= (shown.length === 0 ? FIRST_SHOWN_FROM_WINDOWS : SHOWN_FROM_WINDOWS)) voice.visible = true
    return { kind: 'voice', uid: voice.uid }
  }

  /** Joins a voice with another that it turned out to be. Returns the one that remains, which is the older one. */
  private merge(voice: Cluster): Cluster {
    const twin = this.clusters.find((other) => other !== voice && this.isOneVoice(other, voice))
    if (!twin) return voice
    const [kept, dropped] = twin.person !== null || twin.uid < voice.uid ? [twin, voice] : [voice, twin]
    this.drop(dropped)
    if (kept.person !== null) return kept
    addTo(kept.sum, dropped.sum)
    kept.n += dropped.n
    kept.speechMs += dropped.speechMs
    kept.visible ||= dropped.visible
    kept.age = 0
    this.options.onMerged?.(kept.uid, dropped.uid)
    return kept
  }

  private isOneVoice(one: Cluster, other: Cluster): boolean {
    const isAlike = cosineSimilarity(one.sum, other.sum) >= this.params.mergeCos
    return isAlike && (this.options.mayMerge?.(one.uid, other.uid) ?? true)
  }
}

function learn(cluster: Cluster, vector: Vector, speechMs: Milliseconds): void {
  addTo(cluster.sum, vector)
  cluster.n++
  cluster.speechMs += speechMs
  cluster.age = 0
}

function isNamed({ cluster }: Scored): boolean {
  return cluster.person !== null
}

/** The best score of any other voice. */
function rivalOf(cluster: Cluster, scored: readonly Scored[]): number {
  const others = scored.filter((other) => !isSameGroup(other.cluster, cluster))
  return Math.max(NOBODY, ...others.map(({ score }) => score))
}

function bestFirst(scored: readonly Scored[]): Scored[] {
  return scored.toSorted((a, b) => b.score - a.score)
}

function isSameGroup(a: Cluster, b: Cluster): boolean {
  return a === b || (a.group !== null && a.group === b.group)
}

/** The best of another person. `scored` is in order. */
function bestOther(scored: readonly Scored[], cluster: Cluster): Scored | undefined {
  return scored.find((other) => !isSameGroup(other.cluster, cluster))
}
