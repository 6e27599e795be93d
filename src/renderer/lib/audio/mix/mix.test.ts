/*
 * Runs the leveler and the mixes on audio graphs and checks the loudness that comes out. The
 * leveler is rendered offline, with its timer stepped by hand. The mixer tests poll meters on both
 * destinations instead, since their sound takes a moment to arrive. Their sources are constant at
 * 0.1 and 0.2, so a plain sum reads 0.3.
 */
import { constantNode, createAudioContext } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadAecWorklet } from '../echo/load'
import { LevelMeter } from '../levels'
import { balancedMix } from './balanced-mix'
import { createSystemLoudnessLeveler, type LevelerConfig } from './leveler'
import { connectRecordingMix } from './meeting-mix'
import { MeetingMixer } from './meeting-mixer'

const fromDb = (db: number) => 10 ** (db / 20)

/** Renders one level for each tenth of a second, with a step of the control loop after each. Returns the last gain. */
async function gainDbAfter(levelsDb: number[], config?: Partial<LevelerConfig>): Promise<number> {
  // Only the interval is faked, so promises and rendering proceed as usual while the control loop
  // waits for `advanceTimersByTime`.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const context = new OfflineAudioContext(1, levelsDb.length * 4800, 48_000)
  const source = new ConstantSourceNode(context)
  levelsDb.forEach((db, index) => {
    source.offset.setValueAtTime(fromDb(db), index / 10)
    // Rendering halts 95 ms into each tenth, so the step hears that tenth's level. The 100 ms
    // advanced below equal the default `intervalMs`, which makes it exactly one step.
    void context.suspend(index / 10 + 0.095).then(() => {
      vi.advanceTimersByTime(100)
      return context.resume()
    })
  })
  source.start()
  const leveler = createSystemLoudnessLeveler(context, source, config)
  leveler.output.connect(context.destination)
  leveler.start()
  const last = (await context.startRendering()).getChannelData(0).at(-1) ?? 0
  leveler.dispose()
  // Fails if `dispose` leaves the interval running.
  expect(vi.getTimerCount()).toBe(0)
  return 20 * Math.log10(last) - (levelsDb.at(-1) ?? 0)
}

const steady = (db: number) => Array<number>(60).fill(db)
/**
 * The mean power of the two levels is about -25 dB, so a gate 10 dB lower drops the -45 dB
 * readings. Speech at -22 dB then needs 2 dB to reach -20. The last index, 59, is odd, so the row
 * ends on speech.
 */
const speechWithBreaths = Array.from({ length: 60 }, (_, index) => (index % 2 ? -22 : -45))

test.each([
  ['quiet sound is raised to the target', steady(-28), {}, 8],
  ['but never by more than the limit', steady(-45), {}, 12],
  ['near-silence is not chased', steady(-55), {}, 0],
  ['loud sound is left alone', steady(-10), {}, 0],
  ['unless cuts are allowed', steady(-10), { minGainDb: -6 }, -6],
  [
    'a gate keeps breaths from raising speech',
    speechWithBreaths,
    { speechGate: { windowMs: 3000, relativeDb: 10 } },
    2,
  ],
])('%s', async (_name, levels, config, gainDb) => {
  // With 0 digits, anything less than 0.5 dB off passes.
  expect(await gainDbAfter(levels, config)).toBeCloseTo(gainDb, 0)
})

function meetingTargets() {
  const ctx = createAudioContext()
  const [engineDest, recorderDest] = [new GainNode(ctx), new GainNode(ctx)]
  const targets = { ctx, mic: constantNode(ctx, 0.1), sys: constantNode(ctx, 0.2), engineDest, recorderDest }
  return { targets, engine: new LevelMeter(engineDest), saved: new LevelMeter(recorderDest) }
}

test('when the canceller dies, transcription and the saved file go on with a plain mix, built once', async () => {
  const { targets, engine, saved } = meetingTargets()
  const { aecAlgorithm } = await loadAecWorklet(targets.ctx, { enableKey: 'aec_enabled' }, () => {})
  const mixer = new MeetingMixer(targets, aecAlgorithm)
  onTestFinished(() => mixer.dispose())

  mixer.onMeetingAecFault({ reason: 'filter-reset', message: '' })
  expect(mixer.echo).toBe('on')
  mixer.onMeetingAecFault({ reason: 'exception', message: '' })
  // The second fatal fault finds no canceller left to drop. Another plain sum on the engine's
  // destination would make it read 0.6.
  mixer.onMeetingAecFault({ reason: 'processorerror', message: '' })
  expect(mixer.echo).toBe('failed')
  await expect.poll(() => engine.readRms()).toBeCloseTo(0.3)
  await expect.poll(() => saved.readRms()).toBeCloseTo(0.3, 1)
})

test('a balanced mix has its own loudness, and a new one replaces it', async () => {
  const { targets, saved, engine } = meetingTargets()
  // The microphone gives 0.1 × 2 = 0.2, and the system's 0.2, levelled to about 0.4 and halved,
  // gives 0.2 too. Together that is 0.4, which a plain sum of 0.3 can't pass for.
  const connectRecording = balancedMix({
    microphone: { gain: 2, leveler: null },
    system: { gain: 0.5, leveler: { targetDb: -8 } },
  })
  const mixer = new MeetingMixer({ ...targets, connectRecording }, null)
  onTestFinished(() => mixer.dispose())
  // 0.2 is −14 dB, which the leveler raises by 6.
  await expect.poll(() => saved.readRms()).toBeCloseTo(0.4, 1)
  expect(mixer.rebuild()).toBe('plain-mix-rebuilt')
  // Had the first mix stayed connected, this would approach 0.8.
  await expect.poll(() => saved.readRms()).toBeCloseTo(0.4, 1)
  await expect.poll(() => engine.readRms()).toBeCloseTo(0.3)
})

test('a meeting’s mix takes the place of the one before, and its end disconnects both sources', async () => {
  const { targets, saved } = meetingTargets()
  const mixer = new MeetingMixer(targets, null)
  await expect.poll(() => saved.readRms()).toBeCloseTo(0.3, 1)
  mixer.rebuild()
  mixer.dispose()
  // The sources still play, so silence here means that nothing connects them to the destination
  // any more.
  await expect.poll(() => saved.readRms()).toBe(0)
})

test('without a leveler the saved file gets the plain sum', async () => {
  const { targets, saved } = meetingTargets()
  const breadcrumb = vi.fn()
  const createLeveler = () => {
    throw new Error('no nodes left')
  }
  const mix = connectRecordingMix(targets, { createLeveler, breadcrumb })
  expect(breadcrumb).toHaveBeenCalledWith('meeting_recording_mix_unleveled', { error: 'no nodes left' }, 'warning')
  // No limiter is in this path, so the default, tighter precision holds.
  await expect.poll(() => saved.readRms()).toBeCloseTo(0.3)
  mix?.dispose()
  await expect.poll(() => saved.readRms()).toBe(0)
})
