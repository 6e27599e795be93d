/*
 * Draws the parts of local mode in a real browser page, against a fake cloud, desktop and set of
 * models, and checks what a user reads and which calls follow a press. A test first sets the
 * answers of the fakes, then renders, then finds elements by role and visible English text, so a
 * changed wording in the words files breaks it. Results that arrive later are polled, as the
 * components work through promises and pushed events. The set-up tests end a download by hand
 * through the fake computer, which lets them look at the dialog while it is still running.
 */
import { engine } from '@bridge/namespaces/engine'
import { offlineSync } from '@bridge/namespaces/offline/sync'
import { syncScope } from '@bridge/namespaces/sync-scope'
import { setAIConsent } from '@renderer/lib/consent'
import { installSet } from '@renderer/lib/local-mode/install-set'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import type { StagingId } from '@shared/ids'
import type { StoredSettings } from '@shared/settings'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, STANDARD } from '@test/pages/fake-local-mode'
import { render } from '@test/pages/render'
import type { ComponentProps } from 'react'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CloudOfflineRadio } from './CloudOfflineRadio'
import { LocalKeepAskDialog } from './LocalKeepAskDialog'
import { OfflineSetupModal } from './OfflineSetupModal'
import { WhatLeaves } from './WhatLeaves'

/**
 * The match is exact so that "Set up" cannot also find a button whose longer name merely contains
 * these words.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

// The rows follow the order of resolveVisualState. Without models and with no download, the option
// offers the set-up; with a download it shows that one's progress, here 40%; once ready, a running
// download no longer blocks the choice, and the press reports "offline".
test.each([
  ['setup-needed', false, 'Set up local transcription', 'set-up'],
  ['setup-needed', true, 'Downloading models (40%)', 'downloads'],
  ['ready', true, 'Transcribed here, also without a connection.', 'offline'],
] as const)('This computer, %s and downloading: %s', async (setupState, modelsDownloading, text, outcome) => {
  // All three callbacks write into one list, so comparing it with a single outcome also proves
  // that the other two stayed silent.
  const heard: string[] = []
  render(
    <CloudOfflineRadio
      {...{ setupState, modelsDownloading }}
      value="cloud"
      gate={setupState === 'ready' ? { ok: true } : { ok: false, reason: 'no_models_installed' }}
      downloadProgressPercent={40}
      onChange={(choice) => heard.push(choice)}
      onSetupClick={() => heard.push('set-up')}
      onDownloadingClick={() => heard.push('downloads')}
    />,
  )
  await page.getByRole('radio', { name: text }).click()
  expect(heard).toEqual([outcome])
})

// The gate and set-up state equal those of the first row above, but here the cloud reports that it
// is not ready. The option then carries the text "Set up with one download" instead of "Set up
// local transcription", and a press still leads to the set-up.
test('a cloud without a speech recognizer leads to the set-up', async () => {
  fakeCloud().answer('GET /streaming/readiness', json({ isReady: false }))
  // The answer and the session are in place before the render, so the component meets both from
  // its first request on.
  await storeSession()
  const setUp = vi.fn()
  render(
    <CloudOfflineRadio
      value="cloud"
      gate={{ ok: false, reason: 'no_models_installed' }}
      setupState="setup-needed"
      onChange={() => {}}
      onSetupClick={setUp}
    />,
  )
  await page.getByRole('radio', { name: 'Set up with one download' }).click()
  expect(setUp).toHaveBeenCalledOnce()
})

// biome-ignore format: a table
test.each<[string, Partial<ComponentProps<typeof WhatLeaves>>, StoredSettings, string, string | null]>([
  ['a new user', {}, {}, 'The text and your notes go to the cloud. The recording itself stays on this computer.', 'keep'],
  ['level local', {}, { offline_default_sync_level: 'local' }, 'Nothing of the recording leaves this computer.', 'keep'],
  ['level audio', {}, { offline_default_sync_level: 'audio' }, 'The text, your notes and the sound go to the cloud.', 'keep'],
  ['level everything', {}, { offline_default_sync_level: 'everything' }, 'Everything goes to the cloud: the text, your notes and the recording itself.', 'keep'],
  ['kept here', { start: 'file', isKeptHere: true }, { offline_default_sync_level: 'everything' }, 'Nothing of the recording leaves this computer.', null],
  ['cloud AI', {}, { offline_default_sync_level: 'local', local_recordings_ai: 'cloud' }, 'Cloud AI reads the words, as you allowed. The recording itself stays on this computer.', 'keep'],
  ['cloud AI, and a file', { start: 'file' }, { offline_default_sync_level: 'local', local_recordings_ai: 'cloud' }, 'Nothing of the recording leaves this computer.', 'keep'],
  ['cloud check', {}, { local_cloud_check_after_meeting: 'true' }, 'The text, your notes and the sound go to the cloud.', 'keep'],
  ['the cloud', { engine: 'cloud' }, { show_local_mode: 'true' }, 'The sound goes to the cloud as you speak, and the recording is kept there.', null],
  ['the cloud, and a film', { engine: 'cloud', hasFilm: true }, { show_local_mode: 'true' }, 'The sound goes to the cloud as you speak, and the video of your screen afterwards. Both are kept there.', null],
  ['the cloud alone', { engine: 'cloud' }, {}, 'The sound goes to the cloud as you speak, and the recording is kept there.', 'offline'],
])('what leaves this computer: %s', async (_, props, settings, text, row) => {
  // Every row starts with the same user and with consent to AI granted, so the differences in the
  // sentence come from the props and settings of the row alone.
  await pushCurrentUserToMain('mara')
  await setAIConsent('granted')
  useDesktopSettingsStore.setState({ values: settings })
  // The settings store is shared by the tests in this module. The reset is registered before the
  // render, and so runs even when an expectation below fails.
  onTestFinished(() => useDesktopSettingsStore.setState({ values: {} }))
  // The props of a row come last and override the two defaults: "the cloud" replaces the engine
  // but still starts as a meeting.
  render(<WhatLeaves start="meeting" engine="local" {...props} />)
  await expect.element(page.getByText(text)).toBeVisible()
  const links = page.getByRole('link', { name: 'Change' }).elements()
  // Takes what follows the last "=" of each link, so an address ending in "=keep" gives "keep". A
  // null row demands that there is no "Change" link at all, as for a recording that is kept here.
  expect(links.map((link) => link.getAttribute('href')?.split('=').at(-1))).toEqual(row ? [row] : [])
})

describe('the set-up dialog', () => {
  // Renders the dialog already open and hands back its two callbacks, so that a test can tell a
  // finished set-up from a mere closing.
  function open() {
    const callbacks = { onComplete: vi.fn(), onOpenChange: vi.fn() }
    render(<OfflineSetupModal open {...callbacks} />)
    return callbacks
  }

  test('after a cancelled download it starts again with what is missing, and closes when all is there', async () => {
    const computer = fakeLocalMode()
    const { onComplete, onOpenChange } = open()
    await press('Set up')
    await expect.element(page.getByText('Downloading, 25%')).toBeVisible()
    // Nothing ends the fake download by itself here; the test decides when and how it does.
    computer.end(STANDARD, 'cancelled')
    await expect.element(page.getByRole('alert')).toHaveTextContent('The download was cancelled.')

    await press('Try again')
    // The list keeps the cancelled attempt, so the second entry is the proof that "Try again"
    // asked for the model once more.
    await expect.poll(computer.downloads).toEqual([STANDARD, STANDARD])
    computer.end(STANDARD, 'complete')
    await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]])
    expect(onComplete).toHaveBeenCalledOnce()
    // One install over both attempts: the engine from the first was kept, and the second run went
    // straight on to the model.
    expect(fakeDesktop.callsOf(engine.install)).toHaveLength(1)
  })

  test('opened while Settings fetches the model, it follows that download to its end', async () => {
    const computer = fakeLocalMode({ hasEngine: true })
    // Stands for Settings: the download is under way before the dialog is opened.
    await installSet([STANDARD])
    const { onOpenChange } = open()
    // Nobody presses "Set up" in this test. The dialog asks for the same model by itself, and the
    // single end below is enough to close it.
    await expect.poll(computer.downloads).toEqual([STANDARD, STANDARD])
    await expect.element(page.getByText('Continue in the background')).toBeVisible()
    computer.end(STANDARD, 'complete')
    await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]])
  })

  test('an engine that was installed but does not start is a failure', async () => {
    // The model is ready from the start, which leaves the engine as the one step that can fail.
    fakeLocalMode({ ready: [STANDARD] })
    // The install call resolves instead of rejecting, so the failure has to be noticed from what
    // comes after it.
    fakeDesktop.handle(engine.install, () => ({ binaryPath: '', version: '', variant: 'cpu' as const }))
    const { onComplete } = open()
    await press('Set up')
    await expect.element(page.getByRole('alert')).toHaveTextContent('does not start')
    expect(onComplete).not.toHaveBeenCalled()
  })
})

describe('the question about keeping text in the cloud', () => {
  async function ask() {
    render(<LocalKeepAskDialog />)
    // The dialog shows nothing to answer until this event arrives, so it is pushed after the
    // render. The id in it is the one that the flip must name later.
    fakeDesktop.push(offlineSync.onKeepTextQuestion, { clientStagingId: 's1' as StagingId })
    await expect.element(page.getByRole('dialog')).toBeVisible()
  }

  test('yes raises the recording and the default', async () => {
    // The handler has to be there before the press, which is what sends the flip.
    fakeDesktop.handle(syncScope.flip, () => ({ ok: true as const, queueRowId: null, localFlipped: true }))
    await ask()
    await press('Also keep the text in the cloud')
    // Both settings are expected together: the new default level for later recordings, and the
    // mark that the question is answered.
    await expect
      .poll(() => fakeDesktop.settings)
      .toEqual({ offline_default_sync_level: 'text', local_keep_ask_pending: 'false' })
    expect(fakeDesktop.callsOf(syncScope.flip)).toMatchObject([[{ localStagingId: 's1', toScope: 'text' }]])
  })

  test('a yes that fails leaves the question open, and closing it sends nothing', async () => {
    fakeDesktop.handle(syncScope.flip, () => ({ ok: false as const, code: 'WRITE_FAILED' as const, error: '' }))
    await ask()
    await press('Also keep the text in the cloud')
    // Waits until the other answer can be pressed, then checks that the failed flip has written no
    // setting. Had the pending mark been cleared here, the question would count as answered.
    await expect.element(page.getByRole('button', { name: 'Only on this computer' })).toBeEnabled()
    expect(fakeDesktop.settings).toEqual({})
    await userEvent.keyboard('{Escape}')
    // Escape clears the pending mark but writes no default level, so new recordings are treated as
    // before.
    await expect.poll(() => fakeDesktop.settings).toEqual({ local_keep_ask_pending: 'false' })
  })
})
