/** Live speaker labels with the real engine and real voices. */
import { readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import { SECOND, type Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { engine, speech, testModels } from '@test/fixtures/engines'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { type KnownVoice, type LiveSpeakerNeeds, LiveSpeakerService } from './service'

const BYTES_PER_SECOND = 32_000
const FRAME_BYTES = 3200
const PCM = readFileSync(speech.people.path).subarray(WAV_HEADER_BYTES)
/** The operator speaks until 11 s, the reader until 19 s, then the operator again until 26 s. */
const [FIRST, , , READER, OPERATOR] = speech.people.truth.segments.map(({ start, end }) => ({ start, end })) as [
  TimeSpan,
  TimeSpan,
  TimeSpan,
  TimeSpan,
  TimeSpan,
]
const MODELS = { vadModel: engine.sileroOnnx, embeddingModel: testModels.embeddingPeople, embeddingId: 'people' }

function setUp(needs: Partial<LiveSpeakerNeeds> = {}) {
  const service = new LiveSpeakerService({ isEnabled: () => true, resolveModels: () => MODELS, ...needs })
  onTestFinished(() => service.dispose())
  const updates: LiveSpeakerUpdate[] = []
  service.on('update', (update) => updates.push(update))
  const sent: WhisperStreamingTurnEvent[] = []
  let order = 0
  return {
    service,
    updates,
    sent,
    latest: () => updates.at(-1),
    play(from: Seconds, to: Seconds, sessionId = 'a') {
      for (let at = from * BYTES_PER_SECOND; at < to * BYTES_PER_SECOND; at += FRAME_BYTES)
        service.pushPcm(sessionId, PCM.subarray(at, at + FRAME_BYTES))
    },
    say(turn: Partial<WhisperStreamingTurnEvent> | undefined, sessionId = 'a') {
      const spoken = {
        sessionId,
        turn_order: order++,
        start: 0,
        end: 1,
        transcript: 'Hello',
        end_of_turn: true,
        ...turn,
      }
      service.annotate(spoken, (annotated) => sent.push(annotated))
    },
  }
}

/** Its worker, as the system sees it. */
async function killWorker(service: LiveSpeakerService): Promise<void> {
  const { pid } = service
  if (!pid) throw new Error('No worker runs')
  process.kill(pid, 'SIGKILL')
  await waitUntil('the end of the worker', () => service.pid !== pid)
}

test('each voice has a letter of its own, also from before the models were loaded, and no line overtakes another', async () => {
  const { service, play, say, sent, updates } = setUp()
  const started = service.start('a', 'en')
  play(0, 10)
  expect(await started).toBe(true)
  play(10, 26)
  await waitUntil('the voices', () => service.decidedMs >= 25 * SECOND)

  const firstWords = ({ start }: TimeSpan) => ({ start, end: start + 0.8 })
  for (const line of [FIRST, READER, firstWords(READER), OPERATOR, firstWords(OPERATOR)]) say(line)
  expect(sent.map(({ speaker }) => speaker)).toEqual(['A', 'B', 'B', 'A', 'A'])
  sent.splice(0)

  // This line ends where nothing has been heard yet.
  say({ start: 25, end: 30, turn_order: 10 })
  say({ is_partial: true, transcript: '', turn_order: 11 })
  expect(sent).toEqual([])
  await waitUntil('the line that waited', () => sent.length === 2)
  expect(sent.map(({ turn_order }) => turn_order)).toEqual([10, 11])
  expect(updates.some(({ speakingNow }) => speakingNow === 'B')).toBe(true)
  expect(await service.stop('a')).toEqual({ names: {}, withOwn: {}, youLabel: null })
})

test('a person who gave a sample is named, somebody else is asked about once, and nobody is known after the end', async () => {
  const { service, play, latest } = setUp()
  const sample = await service.measureSample(PCM.subarray(0, 10 * BYTES_PER_SECOND))
  if (!sample.ok) throw new Error(sample.code)
  expect(sample.check).toEqual({ ok: true })
  const added = service.addPerson(sample.sampleId, ' Olivia ')
  const [olivia] = service.listPeople()
  expect(added).toMatchObject({ ok: true, people: [{ name: 'Olivia', you: false }] })
  expect(service.addPerson(sample.sampleId, 'Again')).toEqual({ ok: false, code: 'NO_SAMPLE' })
  expect(await service.measureSample(PCM.subarray(19 * BYTES_PER_SECOND, 26 * BYTES_PER_SECOND))).toMatchObject({
    check: { ok: false, reason: 'sounds-like', personId: olivia?.id },
  })

  await service.start('a')
  play(0, 26)
  const isNamed = () => latest()?.speakers.some(({ label, name }) => label === 'A' && name === 'Olivia')
  await waitUntil('the name', isNamed)
  service.everybodyAdded()
  play(11, 19)
  play(11, 19)
  await waitUntil('the question', () => latest()?.someoneNew === 'C')
  service.everybodyAdded()
  play(11, 19)
  play(11, 19)
  await waitUntil('all of it', () => service.decidedMs >= 57 * SECOND)
  expect(latest()).toMatchObject({ someoneNew: null, closedSet: true })
  expect(await service.stop('a')).toMatchObject({ names: { A: 'Olivia' } })
  expect(service.listPeople()).toEqual([])
})

test.each(['measureSample', 'embedClip'] as const)(
  'once the models are there, letters begin in the middle of a conversation (%s)',
  async (firstUse) => {
    let models: typeof MODELS | null = null
    const { service, play, say, sent } = setUp({ resolveModels: () => models })
    expect(await service.start('a')).toBe(false)
    play(0, 11)
    say(FIRST)
    models = MODELS
    expect(await service[firstUse](PCM.subarray(0, 10 * BYTES_PER_SECOND))).toMatchObject({ ok: true })
    play(11, 26)
    await waitUntil('the voices', () => service.decidedMs >= 25 * SECOND)
    for (const line of [READER, OPERATOR]) say(line)
    expect(sent.map(({ speaker }) => speaker)).toEqual([undefined, 'A', 'B'])
  },
)

test('whoever was added to a conversation without letters is forgotten with it', async () => {
  const { service } = setUp({ isEnabled: () => false })
  await service.start('a')
  const sample = await service.measureSample(PCM.subarray(0, 10 * BYTES_PER_SECOND))
  if (sample.ok) service.addPerson(sample.sampleId, 'Olivia')
  expect(service.listPeople()).toHaveLength(1)
  service.cancel('a')
  expect(service.listPeople()).toEqual([])
})

test('a known voice is recognised until it is forgotten', async () => {
  const seen: string[][] = []
  const measured = setUp()
  const clip = await measured.service.embedClip(PCM.subarray(0, 10 * BYTES_PER_SECOND))
  if (!clip.ok || !clip.vector) throw new Error('The voice was not measured')
  const robin: KnownVoice = { id: 'robin-1', name: 'Robin', vector: clip.vector, kind: 'met', person: 'robin' }
  let voices = [robin, { ...robin, id: 'robin-2' }]
  const loadVoices = async () => ({ voices, thresholds: null })
  const { service, play, say, latest } = setUp({ loadVoices })
  const lines: string[] = []
  service.on('committed-text', ({ text }) => lines.push(text))
  service.on('in-person-seen', (ids) => seen.push(ids))
  const names = () => latest()?.speakers.flatMap(({ name }) => name ?? [])

  await service.start('a', 'en')
  play(0, 26)
  await waitUntil('the name', () => names()?.includes('Robin'))
  await waitUntil('all of it', () => service.decidedMs >= 25 * SECOND)
  const found = service.storedVoiceAt('a', OPERATOR.start, OPERATOR.end)
  expect(found).toEqual({ id: expect.stringMatching(/^robin-/), decided: true })
  expect(service.storedVoiceAt('a', READER.start, READER.end)).toEqual({ id: null, decided: true })

  say({ ...OPERATOR, transcript: 'Forget my voice.' })
  expect(lines).toEqual(['Forget my voice.'])
  service.forgetStored(found?.id ?? '')
  expect(names()).toEqual([])
  play(26, 45)
  await waitUntil('more of the voice', () => service.decidedMs >= 44 * SECOND)
  await service.refreshKnownVoices()
  expect(names()).toEqual([])
  expect(await service.stop('a')).toMatchObject({ names: {} })
  expect(seen).toEqual([])

  await service.start('b', 'en')
  play(0, 8, 'b')
  await waitUntil('the name, after eight seconds of speech', () => names()?.includes('Robin'))
  voices = voices.map((voice) => ({ ...voice, name: 'Robin Berg' }))
  await service.refreshKnownVoices()
  expect(names()).toEqual(['Robin Berg'])
  voices = []
  await service.refreshKnownVoices()
  expect(names()).toEqual([])
})

test('somebody whose voice is saved during the conversation stays named, until they want it forgotten', async () => {
  let voices: KnownVoice[] = []
  const { service, play, latest } = setUp({ loadVoices: async () => ({ voices, thresholds: null }) })
  const clip = PCM.subarray(0, 10 * BYTES_PER_SECOND)
  const [sample, print] = [await service.measureSample(clip), await service.embedClip(clip)]
  if (!sample.ok || !print.ok || !print.vector) throw new Error('The voice was not measured')
  await service.start('a', 'en')
  service.addPerson(sample.sampleId, 'Robin')
  voices = [{ id: 'robin', name: 'Robin', vector: print.vector, kind: 'met', person: null }]
  await service.refreshKnownVoices()
  play(0, 30)
  await waitUntil('the voices', () => service.decidedMs >= 26 * SECOND)
  expect(latest()?.speakers.filter(({ label }) => label === 'A')).toMatchObject([{ name: 'Robin' }])
  expect(service.storedVoiceAt('a', OPERATOR.start, OPERATOR.end)).toEqual({ id: 'robin', decided: true })

  service.forgetStored('robin')
  expect(latest()?.speakers.flatMap(({ name }) => name ?? [])).toEqual([])
  expect(service.listPeople()).toEqual([])
})

test('somebody of the account keeps their name when a voice of the same name that is kept only here is forgotten', async () => {
  const clip = await setUp().service.embedClip(PCM.subarray(0, 10 * BYTES_PER_SECOND))
  if (!clip.ok || !clip.vector) throw new Error('The voice was not measured')
  const anna: KnownVoice = { id: 'account-1', name: 'Anna', vector: clip.vector, kind: 'met', person: 'anna' }
  const voices = [anna, { ...anna, id: 'local-1', vector: clip.vector.map((value) => -value) }]
  const { service, play, latest } = setUp({ loadVoices: async () => ({ voices, thresholds: null }) })
  const names = () => latest()?.speakers.flatMap(({ name }) => name ?? [])
  await service.start('a', 'en')
  play(0, 26)
  await waitUntil('the name', () => names()?.includes('Anna'))
  service.forgetStored('local-1')
  expect(names()).toEqual(['Anna'])
})

test('a worker that dies is replaced once for each conversation; after that the lines go on without letters', async () => {
  const { service, play, say, sent, latest } = setUp({ restartDelayMs: 10 })
  await service.start('a')
  play(0, 8)
  await waitUntil('the first voice', () => service.decidedMs >= 7 * SECOND)
  await killWorker(service)
  play(8, 26)
  await waitUntil('the voices on the same clock', () => service.decidedMs >= 25 * SECOND)
  say(READER)
  expect(sent.at(-1)?.speaker).toBe('B')

  say({ start: 26, end: 60 })
  expect(sent).toHaveLength(1)
  await killWorker(service)
  await waitUntil('the end of the letters', () => latest()?.off)
  expect(sent).toHaveLength(2)
  say(READER)
  expect(sent.at(-1)?.speaker).toBeUndefined()

  expect(await service.start('b')).toBe(true)
})

test('without a model the lines pass, and the next conversation has letters once the model is there', async () => {
  let models: typeof MODELS | null = null
  const { service, play, say, sent } = setUp({ resolveModels: () => models })
  expect(await service.start('a')).toBe(false)
  play(0, 2)
  say(FIRST)
  expect(sent).toHaveLength(1)
  expect(service.heard.captureStart()).toMatchObject({ ok: true, sessionId: 'a' })
  expect(await service.measureSample(PCM)).toEqual({ ok: false, code: 'NO_MODELS' })

  models = { ...MODELS, vadModel: '/nowhere.onnx' }
  expect(await service.start('b')).toBe(false)
  models = MODELS
  expect(await service.start('c')).toBe(true)
})

test('a line that waits is sent when its conversation is cancelled or replaced', async () => {
  const { service, say, sent } = setUp()
  await service.start('a')
  say({ transcript: 'one' })
  await service.start('b')
  say({ transcript: 'two' }, 'b')
  service.cancel('b')
  expect(sent.map(({ transcript }) => transcript)).toEqual(['one', 'two'])
  await sleep(0)
  expect(service.isActive()).toBe(false)
})

test('the labels of a cloud meeting are mapped to the voices here', async () => {
  const { service, play, updates, latest } = setUp()
  const lines: string[] = []
  service.on('committed-text', ({ text }) => lines.push(text))
  await service.start('a', null, { cloud: true })
  const turn = ({ start, end }: TimeSpan, turnOrder: number, speaker: string, text = `line ${turnOrder}`) => {
    return { turnOrder, startMs: start * SECOND, endMs: end * SECOND, speaker, text }
  }
  const turns = [turn(FIRST, 1, '1'), turn(READER, 2, '2')]
  service.cloudTurns('a', turns)
  play(0, 26)
  await waitUntil('the map', () => latest()?.cloud?.byCloud['2'])
  expect(latest()?.cloud).toEqual({ byCloud: { 1: 'A', 2: 'B' } })

  await waitUntil('all of it', () => service.decidedMs >= 25 * SECOND)
  const before = updates.length
  service.cloudTurns('a', [...turns, turn(OPERATOR, 3, '1')])
  service.cloudTurns('a', [turn(FIRST, 1, '1', 'said better')])
  expect(updates).toHaveLength(before)
  expect(lines).toEqual(['line 1', 'line 2', 'line 3'])
})

test('the own voice is cut from the conversation when there is enough of it', async () => {
  const { service, play } = setUp()
  await service.start('a')
  play(0, 11)
  await waitUntil('the voice', () => service.decidedMs >= 10 * SECOND)
  expect(await service.voiceClip('A')).toMatchObject({ ok: false, code: 'TOO_SHORT' })
  play(11, 43)
  await waitUntil('more of it', () => service.decidedMs >= 42 * SECOND)
  const clip = await service.voiceClip('A')
  if (!clip.ok) throw new Error(clip.code)
  expect(clip.seconds).toBeGreaterThanOrEqual(10)
  expect(clip.pcm.length).toBeLessThanOrEqual(30 * BYTES_PER_SECOND + 8)
  expect(await service.voiceClip('B')).toMatchObject({ code: 'TOO_SHORT' })
})
