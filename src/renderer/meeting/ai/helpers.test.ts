/*
 * Runs the AI helpers against a fake desktop and a fake cloud, then checks which side answered,
 * how many jobs and requests that took, and what the person was told. fakeMeetingAi sets the model
 * choice, the consent and whether the meeting is kept here. A test then scripts the replies and
 * calls a one-off helper, the suggestions service or the speaker hints, which read the meeting
 * from the shared store. The breaker and the tracker's guess are plain logic, tested without that
 * setup, the breaker on a clock that the test moves by hand.
 */
import { offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MINUTE } from '@shared/time/durations'
import { type CloudAnswer, json, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { LLM } from '@test/pages/fake-local-mode'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { toast } from 'sonner'
import { describe, expect, test, vi } from 'vitest'
import { fetchCritique, fetchWhyExtraction, polishNotes } from './helpers'
import { likelySpeakerFor } from './likely-speaker'
import { readHelperModel, readRunOptions, readScanContext } from './meeting-context'
import { applySpeakerHints, areSpeakerHintsDue } from './speaker-hints'
import { SuggestionsService } from './suggestions-service'
import { LocalTimeoutBreaker } from './timeout-breaker'

const LOCAL = 'local-qwen3-auto'
const CARD = { scores: { clarity: 1, ownership: 2, focus: 3, balance: 4 }, headline: 'Good', feedback: ['More'] }
const REQUEST = { transcriptText: 'We take larch.', notes: 'Larch' }

// The model here is tried before the cloud. Text that cannot be read as a critique moves on to the
// cloud in the second case, but ends as 'failed' in the third, where the meeting is kept here. The
// last case chose no model and still runs here: consent is denied and a model is installed, so
// pickModel takes the automatic one.
describe('where a helper runs', () => {
  test.each([
    { modelId: LOCAL, hasConsent: false, local: CARD, path: 'local', requests: 0 },
    { modelId: LOCAL, local: 'I cannot do that.', path: 'cloud', requests: 1 },
    { modelId: LOCAL, local: '', isKeptHere: true, path: 'none', requests: 0, problem: 'failed' },
    { modelId: '', path: 'cloud', requests: 1 },
    { modelId: '', isKeptHere: true, path: 'none', requests: 0, problem: 'no-model' },
    { modelId: '', hasConsent: false, local: CARD, path: 'local', requests: 0 },
  ])('%j', async ({ local, path, requests, problem, ...setting }) => {
    const ai = await fakeMeetingAi(setting)
    toast.dismiss()
    ai.modelAnswers(local)
    ai.cloud.answer('POST /meetings/critique', json(CARD))
    const onFailure = vi.fn()
    const result = await fetchCritique(REQUEST, { ...readRunOptions(), onFailure })
    expect(result).toEqual({ path, critique: path === 'none' ? null : CARD })
    expect(ai.cloud.requestsOf()).toHaveLength(requests)
    // A case with `local` expects exactly one job, even when the reply is unusable: the model is
    // not asked a second time.
    expect(ai.jobs().map(({ llmModelId }) => llmModelId)).toEqual(local === undefined ? [] : [LLM.large])
    // When onFailure was not called, lastCall is undefined and the whole chain gives undefined,
    // which equals the missing `problem` of the successful cases. So this also checks that a
    // success reports no failure.
    expect(onFailure.mock.lastCall?.[0].problem).toBe(problem)
    // The two toasts are the warning and the notice that offers the settings. The 'failed' case
    // shows neither, because its model did run.
    expect(toast.getToasts()).toHaveLength(problem === 'no-model' ? 2 : 0)
  })

  // The HTML page has status 200 but cannot be parsed as JSON, so it ends in the same catch as a
  // lost connection. The body with `decisions: 'many'` does parse, and is turned down by the
  // helper's shape check instead.
  test.each<[string, CloudAnswer]>([
    ['no-model', json({ code: 'AI_UNAVAILABLE' }, 409)],
    ['skipped', json({ code: 'RATE_LIMIT' }, 429)],
    ['failed', json({ decisions: 'many' })],
    ['unreachable', () => new Response('<html>')],
    ['unreachable', unreachable],
  ])('the cloud fails: %s', async (problem, answer) => {
    const ai = await fakeMeetingAi()
    ai.cloud.answer('POST /meetings/why-extraction', answer)
    const onFailure = vi.fn()
    expect(await fetchWhyExtraction(REQUEST, { ...readRunOptions(), onFailure })).toEqual({
      decisions: [],
      disagreements: [],
    })
    // Exactly once, because runHelper reports only the final outcome, after both the device and
    // the cloud have had their turn.
    expect(onFailure).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ problem }))
  })

  test('a meeting without decisions is no failure of the model', async () => {
    const ai = await fakeMeetingAi({ isKeptHere: true, modelId: LOCAL })
    // Empty lists still make an answer object. With the cloud closed to this meeting, findAnswer
    // returns it with path 'local', so runHelper has nothing to report.
    ai.modelAnswers({ decisions: [], disagreements: [] })
    const onFailure = vi.fn()
    await fetchWhyExtraction(REQUEST, { ...readRunOptions(), onFailure })
    expect(onFailure).not.toHaveBeenCalled()
  })
})

test('Polish sends no picture and puts it back, and only lines that it left alone are the person’s', async () => {
  const ai = await fakeMeetingAi({ modelId: LOCAL })
  // The meeting is over, but its text is still being checked.
  fakeDesktop.handle(offlineTranscribe.llmQueuePaused, () => ({ paused: true, reason: null, cpuRouted: false }))
  const picture = `![](data:image/png;base64,${'A'.repeat(5000)})`
  ai.modelAnswers('```markdown\n# Railing\n- Ask Robin\n\nLarch.\n\n# Next\n```')
  // Polish does not set cannotWait, so a paused queue does not turn it away as it does the scans
  // and the speaker hints.
  const polished = await polishNotes(
    { notes: `# Railing\n- Ask Robin\n\nWe take larch\n\n${picture}`, style: 'tighter' },
    readRunOptions(),
  )
  // The heading and "Ask Robin" came back unchanged and stay outside the markers. "Larch."
  // replaces a line and "# Next" is new, so both are marked. The picture returns to its place
  // after the paragraph it followed, and the code fence around the reply is gone.
  expect(polished).toBe(`# Railing\n- Ask Robin\n\n<!--ai-start-->\nLarch.\n\n${picture}\n\n# Next\n<!--ai-end-->`)
  // The notes travel in the question, so the transcript is empty.
  expect(ai.jobs()[0]).toMatchObject({ transcript: '', question: expect.not.stringContaining('base64') })
})

describe('suggestions', () => {
  const suggestions = [{ label: 'Price', kind: 'question', text: 'What does it cost?' }]
  const createService = () => new SuggestionsService(readHelperModel, readScanContext, vi.fn())

  test('need three turns, keep the last list, and rest after two time-outs', async () => {
    const ai = await fakeMeetingAi({ isKeptHere: true, modelId: LOCAL })
    const service = createService()
    ai.modelAnswers({ suggestions })
    ai.say('A', 'one', 'two')
    // Two turns are one too few, so this scan returns the empty list without a job.
    expect(await service.scanNow()).toEqual([])
    ai.say('A', 'three')
    expect(await service.scanNow()).toEqual(suggestions)
    ai.modelFails('too long', true)
    for (let scan = 0; scan < 4; scan++) expect(await service.scanNow()).toEqual(suggestions)
    // One job gave the list and two timed out. That opened the breaker, so the last two of the
    // four scans ended before a job was queued and returned the kept list.
    expect(ai.jobs()).toHaveLength(3)
  })

  test('queue nothing while the recording holds the computer', async () => {
    const ai = await fakeMeetingAi({ isKeptHere: true, modelId: LOCAL })
    fakeDesktop.handle(offlineTranscribe.llmQueuePaused, () => ({ paused: true, reason: null, cpuRouted: false }))
    ai.say('A', 'one', 'two', 'three')
    const onFailure = vi.fn()
    await createService().scanNow(onFailure)
    // The queue is probed before a job is made, so nothing is left behind to run with a stale
    // transcript once the recording ends.
    expect(ai.jobs()).toEqual([])
    expect(onFailure).toHaveBeenCalledWith(expect.objectContaining({ problem: 'paused' }))
  })

  test('a cancel ends the job here, and asks nothing of the cloud in its place', async () => {
    const ai = await fakeMeetingAi({ modelId: LOCAL })
    const service = createService()
    fakeDesktop.handle(offlineTranscribe.llmRun, async () => {
      // The cancel comes while the run is still pending, and before its reply. When findAnswer
      // gets the reply, the signal is already aborted, and it stops before the cloud decision.
      await Promise.resolve()
      service.cancel()
      return { ok: false as const, error: 'cancelled' }
    })
    ai.say('A', 'one', 'two', 'three')
    expect(await service.scanNow()).toEqual([])
    expect(fakeDesktop.callsOf(offlineTranscribe.llmCancel)).toEqual([[ai.jobs()[0]?.jobId]])
    // This meeting is not kept here, so an ordinary failure could have gone on to the cloud. Only
    // the aborted signal prevents that.
    expect(ai.cloud.requestsOf()).toEqual([])
  })
})

test('the breaker opens for five minutes, for ten after a further time-out, and then counts anew', () => {
  // The breaker reads the time through the function it is given, so moving `now` replaces waiting.
  let now = MINUTE
  const breaker = new LocalTimeoutBreaker('test', () => now)
  const isOpenAfter = (timeouts: number, minutes: number) => {
    for (let count = 0; count < timeouts; count++) breaker.recordLocalTimeout('m')
    now += minutes * MINUTE
    return breaker.breakerOpen('m')
  }
  // The calls share one breaker and run from left to right. Two time-outs at minute 1 keep it open
  // at minute 5 but not at minute 6. The single time-out at minute 6 does not open it, so the
  // earlier two no longer count.
  expect([isOpenAfter(2, 4), isOpenAfter(0, 1), isOpenAfter(1, 0)]).toEqual([true, false, false])
  // Two more at minute 6 make three in a row, which hold it open at minute 15 and let go at minute
  // 16, ten minutes later.
  expect([isOpenAfter(2, 9), isOpenAfter(0, 1)]).toEqual([true, false])
})

test('speaker hints name only unnamed speakers, when sure, and with a name that somebody has', async () => {
  const ai = await fakeMeetingAi({ modelId: LOCAL })
  useMeetingStore.setState({ attendees: ['ana.silva@example.com', 'Tom'] })
  useMeetingStore.getState().setSpeakerName('C', 'Typed')
  // Seven speakers with two turns each make fourteen turns, one short of what makes the hints due.
  // The turn without a label below is the fifteenth.
  for (const speaker of 'ABCDEFG') ai.say(speaker, 'hello', 'there')
  expect(areSpeakerHintsDue()).toBe(false)
  ai.say('', 'who')
  expect(areSpeakerHintsDue()).toBe(true)

  // Only the first hint may pass: 0.7 is sure enough and 0.69 is not. C already has a typed name,
  // the names for D and E belong to no attendee, F gets a mere label as its name, and nobody
  // speaks as Z. "Ana Silva" matches the attendee given as an e-mail address.
  const hints = [
    ['Speaker A', 'Ana Silva', 0.7],
    ['B', 'Tom', 0.69],
    ['C', 'Tom', 1],
    ['D', '<b>Tom</b>', 1],
    ['E', 'Napoleon', 1],
    ['F', 'Speaker F', 1],
    ['Z', 'Tom', 1],
  ]
  ai.modelAnswers({
    mappings: hints.map(([rawLabel, suggestedName, confidence]) => ({ rawLabel, suggestedName, confidence })),
  })
  expect(await applySpeakerHints()).toBe(true)
  expect(ai.jobs()[0]).toMatchObject({
    transcript: expect.stringMatching(/^Speaker A: hello\n\n.*Unknown: who$/s),
    task: 'names',
  })
  const { speakerNames, autoNamedSpeakerLabels } = useMeetingStore.getState()
  // A is also recorded as named automatically, while C is not, which keeps typed names apart from
  // guessed ones.
  expect([speakerNames, autoNamedSpeakerLabels]).toEqual([{ A: 'Ana Silva', C: 'Typed' }, { A: true }])
})

test('speaker hints do not wait in the queue for the end of a meeting on this computer', async () => {
  const ai = await fakeMeetingAi({ modelId: LOCAL, isKeptHere: true })
  useMeetingStore.setState({ attendees: ['Tom'] })
  ai.say('A', 'hello')
  ai.modelAnswers({ mappings: [{ rawLabel: 'A', suggestedName: 'Tom', confidence: 1 }] })
  fakeDesktop.handle(offlineTranscribe.llmQueuePaused, () => ({ paused: true, reason: null, cpuRouted: false }))
  expect(await applySpeakerHints()).toBe(false)
  // No job was queued, and the cloud is closed to this meeting, so the hints simply come back
  // empty and nothing is applied.
  expect([ai.jobs(), ai.cloud.requestsOf()]).toEqual([[], []])
})

test("the tracker's guess is offered for an unnamed voice only", () => {
  const likely = { kind: 'named', name: ' Ana ', profileId: 'p', score: 0.6 } as const
  const speakers = [
    { label: 'A', name: null, you: false, person: false, likely },
    { label: 'B', name: 'Tom', you: false, person: false, likely },
    { label: 'C', name: null, you: false, person: false, likely: { ...likely, kind: 'you' as const } },
  ]
  const snapshot = { speakers, cloud: { byCloud: { X: 'A' } } }
  // A gets the trimmed name. B has a name already, so there is no guess. C is the person at this
  // computer, for whom the name is empty but the result is not null.
  expect([...'ABC'].map((label) => likelySpeakerFor(snapshot, label, false)?.name)).toEqual(['Ana', undefined, ''])
  // In a cloud meeting X is translated to the tracker's A. A itself has no entry there and finds
  // nobody, even though the tracker has a speaker with that label.
  expect([...'XA'].map((label) => likelySpeakerFor(snapshot, label, true)?.trackerLabel)).toEqual(['A', undefined])
})
