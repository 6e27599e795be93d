/*
 * Runs the advanced page of the local mode in a real browser against a faked main process. Each
 * test sets up the fake computer, replaces the handlers it cares about, then works the page by the
 * names and texts that a user sees. Replies that must stay open are held back with `deferred`, and
 * events are pushed by hand, which fixes the order of things that would otherwise race. What was
 * stored or called is read back from the fake.
 */
import { engine } from '@bridge/namespaces/engine'
import { offlineAutoEngine } from '@bridge/namespaces/offline/auto-engine'
import { bulkSync } from '@bridge/namespaces/offline/cloud-requests'
import { offlineGpu } from '@bridge/namespaces/offline/gpu'
import { localRecordings, type OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { llmQueue } from '@bridge/namespaces/offline/transcribe'
import { settings } from '@bridge/namespaces/settings'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { deferred } from '@shared/deferred'
import type { AutoEngineStatus } from '@shared/models/auto-engine'
import type { SetupResult } from '@shared/models/gpu'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LLM } from '@test/pages/fake-local-mode'
import { render } from '@test/pages/render'
import { Toaster, toast } from 'sonner'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Advanced } from '../Advanced'
import { formatSetupDetail } from './SetupOutcome'
import { useSetupStore } from './setup-action'

const press = (name: string) => page.getByRole('button', { name }).click()
/**
 * Returns a locator and not an element, so the field is looked up anew at each use and may be
 * redrawn in between.
 */
const field = (name: string) => page.getByRole('textbox', { name })
/**
 * Tries again until the text shows or time runs out, so it also serves to wait for the page. It
 * has to be awaited.
 */
const expectText = (text: string) => expect.element(page.getByText(text)).toBeVisible()

/**
 * The toaster is drawn beside the page because notices appear only where one is mounted.
 */
function open() {
  return render(
    <>
      <Advanced />
      <Toaster />
    </>,
  )
}

beforeEach(() => {
  // Toasts and the set-up store live outside the components. What one test left there would
  // otherwise show up in the next.
  toast.dismiss()
  useSetupStore.setState(useSetupStore.getInitialState())
})

test('a manual value is stored and warned of, and the reset brings back the automatic ones', async () => {
  fakeLocalMode()
  open()
  // The leading zero makes it invalid, yet the check of the settings below expects it to be
  // stored.
  await field('Parts decoded side by side').fill('04')
  await expectText('“04” is not a whole number of at least 1')
  // Capitals are used on purpose: the layer check ignores case, so no warning may appear.
  await field('Layers on the graphics card').fill('MAX')
  await expect.element(page.getByText('is not a number, “max”')).not.toBeInTheDocument()
  await expect
    .poll(() => fakeDesktop.settings)
    .toMatchObject({
      whisper_processors_auto: 'false',
      whisper_processors_manual: '04',
      qwen3_gpu_layers_auto: 'false',
    })

  await press('Reset to recommended')
  await expect.element(field('Parts decoded side by side')).toHaveValue('')
  // The idle time is the last entry that the reset writes, so waiting for it lets the other
  // settings be read once without polling.
  await expect.poll(() => fakeDesktop.settings.qwen3_idle_unload_min).toBe('10')
  expect(fakeDesktop.settings).toMatchObject({ whisper_processors_auto: 'true', qwen3_gpu_layers_manual: '' })
})

test('a number can be typed faster than its digits are stored', async () => {
  fakeLocalMode()
  // No save is answered while the typing goes on. A field that waited for the reply would lose the
  // "1" and end up with "2".
  const stored = deferred()
  fakeDesktop.handle(settings.set, () => stored.promise)
  open()
  await userEvent.type(field('Parts decoded side by side'), '12')
  await expect.element(field('Parts decoded side by side')).toHaveValue('12')
  stored.resolve()
})

test('the test of the language model shows only what it wrote itself', async () => {
  fakeLocalMode({ ready: [LLM.small] })
  // The job id comes from the page. The first chunk carries another id and must be ignored, the
  // second carries the right one and must show.
  fakeDesktop.handle(llmQueue.llmTest, async (_modelId, jobId = '') => {
    fakeDesktop.push(llmQueue.onLlmChunk, { chunk: 'A summary of something else.', jobId: 'other' })
    fakeDesktop.push(llmQueue.onLlmChunk, { chunk: 'The sky', jobId })
    // Checked inside the handler, before it replies, which proves that the text shows as it is
    // written and not only at the end.
    await expectText('The sky')
    return { ok: true as const, text: 'The sky is blue.', elapsedMs: 2340 }
  })
  open()
  await press('Run the test')
  await expectText('The sky is blue.')
  // 2340 ms, rounded to one decimal.
  await expectText('(2.3 s)')
  await expect.element(page.getByText('something else')).not.toBeInTheDocument()
})

test('all recordings that are kept here are sent after a question, and a failure is not called a success', async () => {
  fakeLocalMode()
  const row = (id: string, more: Partial<OfflineSyncRow> = {}) =>
    ({ client_staging_id: id, state: 'pending', trashed_at: null, ...more }) as OfflineSyncRow
  // Five rows, of which three may be sent: the one in the trash and the one still being enriched
  // do not count.
  const rows = [row('a'), row('b'), row('c'), row('trashed', { trashed_at: 1 }), row('new', { state: 'enriching' })]
  fakeDesktop.handle(localRecordings.listLocalOnly, () => rows)
  fakeDesktop.handle(bulkSync.syncAllLocal, () => ({
    ok: false as const,
    code: 'OFFLINE' as const,
    error: 'The cloud service could not be reached. Check your connection, then try again.',
  }))
  open()
  await press('Send all to the cloud')
  await expectText('Send 3 recordings to the cloud?')
  // The first press only asks. Nothing may be sent before the question is answered.
  expect(fakeDesktop.callsOf(bulkSync.syncAllLocal)).toHaveLength(0)
  await press('Send them')
  await expectText('The cloud service could not be reached.')

  // The call as a whole succeeds although one recording failed, so the page has to read the counts
  // and not just `ok`.
  fakeDesktop.handle(bulkSync.syncAllLocal, () => ({
    ok: true as const,
    attempted: 3,
    succeeded: 2,
    failed: 1,
    failures: [],
  }))
  await press('Send all to the cloud')
  await press('Send them')
  await expectText('2 of 3 recordings sent')
  await expectText('One was not sent.')
})

test('the choice of the automatic engine starts its downloads and shows how far they are', async () => {
  fakeLocalMode()
  // A size of 4 makes one finished byte come out as 25%.
  const part = { id: 'auto-asr-0.6b', sizeBytes: 4, doneBytes: 0 }
  // Shared by the three handlers below. Each change puts a new object in its place, so replies
  // given earlier stay as they were.
  let status: AutoEngineStatus = {
    available: true,
    choice: 'whisper',
    tier: '0.6b',
    parts: [{ ...part, state: 'missing' }],
  }
  fakeDesktop.handle(offlineAutoEngine.status, () => status)
  fakeDesktop.handle(offlineAutoEngine.set, (choice) => {
    status = { ...status, choice }
    return status
  })
  // Only this call moves the part to `working`, so the 25% proves that the choice also started the
  // download.
  fakeDesktop.handle(offlineAutoEngine.prepare, () => {
    status = { ...status, parts: [{ ...part, state: 'working', doneBytes: 1 }] }
    return status
  })
  open()
  await page.getByRole('radiogroup', { name: 'Speech engine for files' }).getByText('Automatic').click()
  await expectText('Getting the newer model, 25%')
  // Nothing is pushed here. The next text can appear only if the page asks for the status again by
  // itself.
  status = { ...status, parts: [{ ...part, state: 'ready' }] }
  await expectText('The newer model is on this computer.')
})

test('the set-up goes on while another page is open, and its result waits there', async () => {
  fakeLocalMode()
  // Keeps the set-up running until the test ends it, across the change of page.
  const ended = deferred<SetupResult>()
  fakeDesktop.handle(offlineGpu.executeAction, () => ended.promise)
  const first = open()
  await press('Set up this computer')
  const model = { phase: 'downloading', step: 'model', receivedBytes: 2 ** 20, totalBytes: 2 ** 22 } as const
  fakeDesktop.push(offlineGpu.onInstallProgress, { actionKind: 'auto-setup', ...model })
  // Progress of another kind of action comes later than the model's and must not take its place on
  // the card.
  fakeDesktop.push(offlineGpu.onInstallProgress, { actionKind: 'install-backend', phase: 'verifying', step: 'backend' })
  await expectText('Downloading the language model · 1 MB of 4 MB')
  first.unmount()
  open()
  // The page has been drawn anew, so the button can know of the running action only from the
  // store.
  await expect.element(page.getByRole('button', { name: 'Set up this computer' })).toBeDisabled()
  ended.resolve({ ok: true, code: 'auto_setup_complete', message: 'Ready.', detail: { backend: 'cpu' } })
  // Worded from the result code and the `cpu` backend; the English "Ready." of the main process is
  // not used.
  await expectText('The model runs on the processor.')
  await press('Technical details')
  await expectText('backend: cpu')
  // The set-up reported success, but the fake computer has no speech model yet, so the hint has to
  // follow.
  await expectText('A speech model is still missing.')
})

test('the speech engine is installed again, and a build that fell back to the processor is not called a success', async () => {
  const computer = fakeLocalMode({ hasEngine: false })
  open()
  await expectText('On this computer, but it does not start')
  // This failure is an ordinary reply and not a rejection, so the page has to look at `ok` to
  // notice it.
  fakeDesktop.handle(engine.openInstallFolder, () => ({
    ok: false as const,
    code: 'open_failed' as const,
    error: 'No file manager',
  }))
  await press('Show the folder')
  await expectText('No file manager')

  // Puts the page in the state where live words came late. The remark has to go once the engine
  // has been installed again.
  useDesktopSettingsStore.setState({ values: { whisper_live_decode_mode: 'cold-cli-words' } })
  await expectText('so the words came late')
  await press('Install again')
  await expectText('It is installed and starts.')
  await expect.element(page.getByText('so the words came late')).not.toBeInTheDocument()
  // The install resolves, but with the processor's build and a reason. That must be told as a
  // fallback, with the reason in the text.
  const fallback = { binaryPath: '', version: '', variant: 'cpu', gpuFallbackReason: 'HTTP 404.' } as const
  fakeDesktop.handle(engine.install, () => fallback)
  await press('Install again')
  await expectText('the one for the processor is in its place. HTTP 404.')
  fakeDesktop.handle(engine.install, () => {
    // The install replies as before, but the engine is gone afterwards. The page must go by the
    // state of the computer and drop its claim that the engine starts.
    computer.hasEngine = false
    return fallback
  })
  await press('Install again')
  await expect.element(page.getByText('It is installed and starts.')).not.toBeInTheDocument()
  await expectText('On this computer, but it does not start')
})

// Covers a missing detail, a text to be trimmed, and an object whose null and empty list are left
// out while a list is joined and a nested object is written as JSON.
test.each([
  [undefined, ''],
  [' text ', 'text'],
  [{ devices: ['A', 'B'], none: null, empty: [], free: { mb: 5 } }, 'devices: A, B\nfree: {"mb":5}'],
])('the detail %j of a result is written as "%s"', (detail, text) => {
  expect(formatSetupDetail(detail)).toBe(text)
})
