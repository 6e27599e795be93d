/**
 * Everything at once, in an order that the seed decides: faults of the service, kills, changed levels, chats, the Trash, another
 * user, an outage and a wrong clock. `SYNC_SEEDS=1-200 npx vitest run src/main/sync/random-run.test.ts` runs many.
 */
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FaultEffect } from '@cloud/http/faults'
import { startWorker, type WorkerProcess } from '@node/processes/worker'
import type { TranscriptDetail, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { atLeast, type SyncLevel } from '@shared/recordings/levels'
import { HOUR, MINUTE } from '@shared/time/durations'
import { startTestCloud, type TestAccount, type TestCloud } from '@test/fixtures/cloud'
import { hashOf } from '@test/fixtures/sync'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { type ComputerAction, syncComputer } from '@test/fixtures/workers/sync-computer-protocol'
import { expect, onTestFinished, test } from 'vitest'

const [FIRST_SEED = 1, LAST_SEED = FIRST_SEED] = (process.env.SYNC_SEEDS ?? '1-2').split('-').map(Number)
const SEEDS = Array.from({ length: LAST_SEED - FIRST_SEED + 1 }, (_, index) => FIRST_SEED + index)
const STEPS = 30
const LEVELS: SyncLevel[] = ['local', 'text', 'audio', 'everything']
const EFFECTS: FaultEffect[] = [
  ...[401, 429, 500, 503].map((status) => ({ kind: 'status', status }) as const),
  { kind: 'hang' },
  { kind: 'hang', afterWork: true },
  { kind: 'cut' },
  { kind: 'cut', afterWork: true },
  { kind: 'nonsense' },
]
const REQUESTS = [
  '/upload/start',
  '/storage/',
  '/upload/complete',
  '/recover-offline',
  '/speakers',
  '/sync-scope',
  '/push',
  '/',
]

interface Recording {
  id: string
  /** Only its words hold it. */
  secret: string
  level: SyncLevel
  /** Or deleted for good. */
  isTrashed: boolean
  isDeleted: boolean
  audioPath: string
  sound: Uint8Array
  /** Asked in its chat, with the secret. */
  questions: number
}

/** Numbers from 0 to 1 that are the same for the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** The process that syncs. It comes back after a kill, with the same user and clock. */
class Computer {
  readonly #root = temporaryFolder()
  readonly #cloud: TestCloud
  #worker: WorkerProcess<{ id: number; action: ComputerAction }, { id: number; result: unknown }> | null = null
  #lastId = 0
  #user: TestAccount | null = null
  /** While the service is away, the last one is still there. */
  readonly #tokens = new Map<TestAccount, string>()
  #clockOffsetMs = 0

  constructor(cloud: TestCloud) {
    this.#cloud = cloud
  }

  async start(): Promise<void> {
    this.#worker = startWorker(syncComputer)
    await this.do({ do: 'start', root: this.#root, apiUrl: this.#cloud.url, webUrl: this.#cloud.url })
    await this.setClock(this.#clockOffsetMs)
    await this.signIn(this.#user)
  }

  async kill(): Promise<void> {
    await this.#worker?.kill()
  }

  signIn(account: TestAccount | null): Promise<unknown> {
    this.#user = account
    if (account && this.#cloud.isRunning) this.#tokens.set(account, this.#cloud.signIn(account).access_token)
    const token = (account && this.#tokens.get(account)) ?? null
    return this.do({ do: 'sign-in', userId: account?.id ?? null, token })
  }

  isSyncing(account: TestAccount): boolean {
    return this.#user === account
  }

  setClock(offsetMs: number): Promise<unknown> {
    this.#clockOffsetMs = offsetMs
    return this.do({ do: 'set-clock', offsetMs })
  }

  async do(action: ComputerAction): Promise<unknown> {
    const id = ++this.#lastId
    const pick = (reply: { id: number; result: unknown }) => (reply.id === id ? { result: reply.result } : undefined)
    const reply = await this.#worker?.ask({ id, action }, pick, { timeoutMs: 3 * MINUTE })
    return reply?.result
  }
}

test.each(SEEDS)('seed %i', { timeout: 5 * MINUTE }, async (seed) => {
  const random = randomFrom(seed)
  const pick = <Value>(values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value
  const cloud = await startTestCloud()
  const [ada, ben] = await cloud.createTwoAccounts()
  const computer = new Computer(cloud)
  onTestFinished(() => computer.kill())

  const events: string[] = []
  const note = (event: string) => events.push(`${cloud.requests.length}: ${event}`)

  /** Nothing of them may be sent from this request on. */
  const closedSince = new Map<Recording, number>()
  const leaks: string[] = []
  const checkLeaks = () => {
    for (const [{ id, secret }, since] of closedSince) {
      const leak = cloud.requests.slice(since).find(({ body }) => JSON.stringify(body ?? '').includes(secret))
      if (leak) leaks.push(`${id}: ${leak.method} ${leak.path} after request ${since}`)
    }
  }
  const close = (recording: Recording) => {
    checkLeaks()
    if (recording.level === 'local' || recording.isTrashed) closedSince.set(recording, cloud.requests.length)
    else closedSince.delete(recording)
  }

  const recordings: Recording[] = []
  async function record() {
    const index = recordings.length
    const recording = {
      ...{ id: `rec-${index}`, secret: `secret${seed}x${index}x`, level: LEVELS[index % LEVELS.length] ?? 'text' },
      ...{ isTrashed: false, isDeleted: false, audioPath: '', questions: 0 },
      // Some go up in parts.
      sound: randomBytes(index % 6 === 2 ? 9_000_000 : 20_000),
    }
    const { id, secret, level, sound } = recording
    close(recording)
    const text = `It holds ${secret}.`
    recording.audioPath = String(await computer.do({ do: 'record', recording: id, userId: ada.id, level, text, sound }))
    note(`${id} recorded at ${level}`)
    recordings.push(recording)
  }
  async function setLevel() {
    const [recording, level] = [pick(recordings.filter(({ isTrashed }) => !isTrashed)), pick(LEVELS)]
    if (!recording) return
    // Before it takes effect, so that the first requests at a higher level are no leak.
    if (level !== 'local') closedSince.delete(recording)
    const reply = await computer.do({ do: 'set-level', recording: recording.id, level })
    note(`${recording.id} ${recording.level} -> ${level}: ${JSON.stringify(reply)}`)
    if ((reply as { ok: boolean }).ok) recording.level = level
    close(recording)
  }
  async function trash() {
    const recording = pick(recordings)
    if (!recording) return
    const action = recording.isTrashed ? 'restore' : 'trash'
    if (recording.isTrashed) closedSince.delete(recording)
    const reply = await computer.do({ do: action, recording: recording.id })
    note(`${recording.id} ${action}: ${JSON.stringify(reply)}`)
    if ((reply as { ok: boolean }).ok) recording.isTrashed = !recording.isTrashed
    close(recording)
  }
  async function deleteForGood() {
    const recording = pick(recordings)
    if (!recording) return
    const reply = await computer.do({ do: 'delete', recording: recording.id })
    note(`${recording.id} delete: ${JSON.stringify(reply)}`)
    // One that is in the cloud is not found: the page deletes it there.
    if ((reply as { ok: boolean }).ok) recording.isTrashed = recording.isDeleted = true
    close(recording)
  }
  async function ask() {
    const recording = pick(recordings.filter(({ isTrashed }) => !isTrashed))
    if (!recording) return
    const question = `What of ${recording.secret}?`
    const reply = await computer.do({ do: 'ask', recording: recording.id, userId: ada.id, question })
    note(`${recording.id} ask: ${JSON.stringify(reply)}`)
    if ((reply as { ok: boolean }).ok) recording.questions++
  }
  const fail = () => {
    if (!cloud.isRunning) return
    const fault = { ...pick(EFFECTS), path: pick(REQUESTS), skip: Math.floor(random() * 3), times: 1 }
    note(`fault ${JSON.stringify(fault)}`)
    cloud.fail(fault)
  }
  const steps = [
    ...[fail, fail, fail],
    async () => {
      note('kill')
      await computer.kill()
      await computer.start()
    },
    ...[record, record, record, setLevel, setLevel, trash, deleteForGood, ask, ask],
    async () => {
      const account = pick([ada, ada, ben, null])
      await computer.signIn(account)
      note(`${account?.name ?? 'nobody'} signs in`)
    },
    async () => {
      note(cloud.isRunning ? 'the service is away' : 'the service is back')
      await (cloud.isRunning ? cloud.stop() : cloud.start())
    },
    () => computer.setClock(pick([-HOUR, 0, HOUR])),
  ]

  await computer.start()
  await computer.signIn(ada)
  for (let count = 0; count < 4; count++) await record()
  for (let count = 0; count < STEPS; count++) {
    // Most of the time there is a line, and somebody whose recordings can go up.
    const isIdle = !cloud.isRunning || !computer.isSyncing(ada)
    if (isIdle && random() < 0.5) {
      if (!cloud.isRunning) await cloud.start()
      await computer.signIn(ada)
      note('the line is back, and Mara signs in')
    }
    await pick(steps)()
    await sleep(random() * 300)
  }

  if (!cloud.isRunning) await cloud.start()
  cloud.clearFaults()
  let unsettled: unknown[] = []
  for (let hours = 2; hours < 160; hours++) {
    // Whatever waits for its next attempt is due by then, and what was given up is tried again by the person.
    await computer.setClock(hours * HOUR)
    await computer.signIn(ada)
    await sleep(250)
    unsettled = (await computer.do({ do: 'list-unsettled' })) as unknown[]
    if (unsettled.length === 0) break
    const failed = (unsettled as { id: string; queue: string; state: string }[]).filter(
      ({ queue, state }) => queue === 'recording' && state === 'failed',
    )
    for (const { id } of failed) await computer.do({ do: 'retry', recording: id })
  }
  const questionsAbout = ({ secret }: Recording) =>
    cloud.service.store.all('SELECT 1 FROM chat_messages WHERE instr(content, ?)', secret).length
  const listUnanswered = () =>
    recordings.filter(
      (recording) =>
        recording.level !== 'local' && !recording.isTrashed && questionsAbout(recording) !== recording.questions,
    )
  await expect.poll(listUnanswered, { timeout: 30_000 }).toEqual([])
  checkLeaks()

  const listOf = async (account: TestAccount) =>
    (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts
  const listed = await listOf(ada)
  const keptHere = (await computer.do({ do: 'list-kept-here' })) as { client_staging_id: string }[]
  const story = events.join('\n')
  expect(unsettled, story).toEqual([])
  expect(leaks, story).toEqual([])
  expect(await listOf(ben), story).toEqual([])
  const strayedSound = `
    SELECT idempotency_key FROM media LEFT JOIN transcripts ON media_id = media.id
    WHERE kind = 'audio' AND transcripts.id IS NULL`
  expect(cloud.service.store.all(strayedSound), story).toEqual([])
  for (const { id, secret, level, isTrashed, isDeleted, audioPath, sound } of recordings) {
    const about = `${id} at ${level}${isTrashed ? ' in the Trash' : ''}\n${story}`
    const copies = listed.filter(({ fileName }) => fileName === id)
    expect(existsSync(audioPath), about).toBe(!isDeleted)
    if (isTrashed) {
      expect(copies, about).toEqual([])
      continue
    }
    // A private recording may have a copy from before, which is private too.
    expect(copies.length, about).toBeLessThanOrEqual(1)
    if (level !== 'local') expect(copies, about).toHaveLength(1)
    const isHere = keptHere.some(({ client_staging_id }) => client_staging_id === id)
    expect(copies.length + Number(isHere), about).toBe(1)
    const [copy] = copies
    if (!copy) continue
    expect(copy.syncScope, about).toBe(level)
    const { transcript } = (await cloud.call<{ transcript: TranscriptDetail }>(ada, 'GET', `/transcripts/${copy.id}`))
      .body
    expect(transcript.fullText, about).toContain(secret)
    if (level !== 'local') expect(transcript.speakers, about).toMatchObject([{ displayName: 'Anna' }])
    if (!atLeast(level, 'audio')) continue
    const { downloadUrl = '' } = (await cloud.call<Media>(ada, 'GET', `/media/${copy.mediaId}`)).body
    expect(downloadUrl, about).not.toBe('')
    expect(hashOf(await (await fetch(downloadUrl)).bytes()), about).toBe(hashOf(sound))
  }
})
