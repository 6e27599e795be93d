/** A newcomer walks through the frame of the real application, by mouse and by keyboard. */
import { engine } from '@bridge/namespaces/engine'
import { nav } from '@bridge/namespaces/nav'
import { offlineHardware } from '@bridge/namespaces/offline/hardware'
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { type LocalWorkJob, offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { type OfflineModelStateRow, offlineModels } from '@bridge/namespaces/offline/models'
import { offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { postProcessing } from '@bridge/namespaces/post-processing'
import { tray } from '@bridge/namespaces/tray'
import { update } from '@bridge/namespaces/update'
import { startTestCloud, type TestAccount, type TestCloud } from '@test/fixtures/cloud'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { signIn, signOut } from './support/account-steps'
import { launchApp } from './support/launch-app'

/** Signs a newcomer in. The test fails when the page logs an error or throws. */
async function arrive(prepare?: (cloud: TestCloud, account: TestAccount) => unknown) {
  const cloud = await startTestCloud()
  const account = await cloud.createAccount()
  // Seeding comes before the launch, so that the data is already there when the page loads for the
  // first time.
  prepare?.(cloud, account)
  const { app, page } = await launchApp({ apiUrl: cloud.url, controlled: true })

  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  // The address goes last because the filter below excuses an error by how its text ends. Errors
  // logged during the launch, before these listeners exist, are not collected.
  page.on('console', (line) => line.type() === 'error' && errors.push(`${line.text()} ${line.location().url}`))
  // The browser itself logs the 404 of a recording that the walk asks for in vain.
  onTestFinished(() => expect(errors.filter((error) => !error.endsWith('/transcripts/unknown'))).toEqual([]))

  await signIn(page, account)
  await expectAt(page, '/', 'Welcome, Mara')
  return { app, page, cloud, account }
}

/**
 * Waits until the address after the `#` equals `address` exactly, query included. The title is
 * looser: Playwright matches a name by substring and without regard to case, so `Record` would
 * also accept `Recording`.
 */
async function expectAt(page: Page, address: string, title?: string): Promise<void> {
  await expect.poll(() => page.evaluate(() => location.hash.slice(1))).toBe(address)
  if (title) await page.getByRole('heading', { level: 1, name: title }).waitFor()
}

/**
 * Returns a polling assertion, which does nothing until a matcher is called on it and awaited. An
 * element is known by its `aria-label` if it has one, otherwise by its text; focus that has fallen
 * back to the body reads as `nothing`.
 */
function focused(page: Page) {
  return expect.poll(() =>
    page.evaluate(() => {
      const element = document.activeElement
      return element === document.body ? 'nothing' : (element?.ariaLabel ?? element?.textContent)
    }),
  )
}

/**
 * Menus and dialogs can outlast the click that closes them, and one that is still there could
 * catch the next click.
 */
async function overlaysClosed(page: Page): Promise<void> {
  await expect.poll(() => page.locator('[role=menu], [role=dialog]').count()).toBe(0)
}

/**
 * Relies on a single selected tab in the page, since reading the text of a locator that matches
 * two elements is an error.
 */
const selectedTab = (page: Page) => expect.poll(() => page.getByRole('tab', { selected: true }).textContent())

test('every address shows a page with a way onward, and Back never returns to an old address', async () => {
  const { app, page } = await arrive()
  // The third entry is given only where an old address is replaced by another one. Without it, the
  // page has to keep the address that was asked for.
  const addresses: [asked: string, title: string, landsOn?: string][] = [
    ['/calendar', 'Calendar'],
    ['/ask/local%3Aabc', 'Ask'],
    ['/people', 'People'],
    ['/collections', 'Collections'],
    ['/collections/unknown', 'Collection'],
    ['/transcripts/unknown', 'Recording'],
    ['/upload', 'Transcribe'],
    ['/screen-editor/unknown', 'Screen recording'],
    ['/recover', 'Recover recordings'],
    ['/help', 'Help centre'],
    ['/support', 'Support'],
    ['/meeting-notes', 'Meeting notes'],
    ['/meeting', 'Record', '/record'],
    ['/ai-chat/abc-123', 'Ask', '/ask/abc-123'],
    ['/templates', 'Prompts', '/ask/prompts?view=blueprints'],
    ['/files?cloud_connected=drive', 'All recordings', '/transcripts?cloud_connected=drive&layout=table'],
    ['/local-transcript/abc', 'Recording', '/transcript/local/abc'],
    ['/local-transcript', 'All recordings', '/transcripts'],
    ['/account?section=old', 'Settings', '/settings?section=general'],
    ['/integrations?from=tray', 'Settings', '/settings?from=tray&section=connected'],
  ]
  for (const [asked, title, landsOn = asked] of addresses) {
    await app.control.push(nav.onNavigateTo, asked)
    await expectAt(page, landsOn, title)
    await page.getByRole('main').locator('a, button').first().waitFor()
    expect(await page.getByRole('navigation', { name: 'Main' }).count(), asked).toBe(asked === '/meeting-notes' ? 0 : 1)
    // One step back must reach the start page. If `/meeting` stayed in the history beneath
    // `/record`, Back would land on it and be sent forward to `/record` again.
    await app.control.push(nav.onHistoryStep, 'back')
    await expectAt(page, '/', 'Welcome, Mara')
  }

  await app.control.push(tray.onToggleRecording)
  await expectAt(page, '/record', 'Record')
  await app.control.push(nav.onNavigateTo, '/nowhere')
  await expectAt(page, '/')
  await signOut(page)
  // The same kind of check for somebody signed out: the old address leads to the sign-in page,
  // which has no sidebar.
  await app.control.push(nav.onNavigateTo, '/login')
  await expectAt(page, '/sign-in')
  expect(await page.getByRole('navigation', { name: 'Main' }).count()).toBe(0)
})

test('by mouse: the sidebar, the New menu, search, help and the user menu', async () => {
  const { page } = await arrive((cloud, account) => {
    // Three recordings, one of them an upload, give the counts 3 and 1 below. The first name has
    // an accent and markup in it for the search further down.
    cloud.seed.transcripts(account, [{ name: 'Café with <b>Ewa</b>' }, { sourceType: 'upload' }, {}])
    cloud.seed.collection(account, 'Harbour bridge')
    cloud.seed.supportReplies(account, 2)
  })
  // Matches the start of the attribute, so `collection:` finds the line of the seeded collection
  // whatever follows the colon, and the colon keeps it apart from `collections`.
  const line = (id: string) => page.locator(`[data-nav^="${id}"]`)
  // The label and its count are separate pieces of text without a space between them, hence
  // `recordings3`.
  await expect.poll(() => line('all').textContent()).toBe('All recordings3')
  await expect.poll(() => line('imports').textContent()).toBe('Uploads and links1')
  expect(await line('shared').count()).toBe(0)

  const lines = ['calendar', 'ask', 'all', 'meetings', 'imports', 'local', 'people', 'suggestions', 'collections']
  for (const id of [...lines, 'collection:', 'settings', 'home']) {
    await line(id).click()
    // `toContain` because the attribute may go on after the id, as it does for `collection:`. Two
    // lines marked as current at once would fail here, since the locator has to match one element.
    await expect.poll(() => page.locator('[data-nav][aria-current]').getAttribute('data-nav')).toContain(id)
    await page.getByRole('heading', { level: 1 }).waitFor()
  }

  const newActions = [
    ['Record a meeting', '/record', 'Meeting'],
    ['Record the screen', '/record', 'Meeting'],
    ['Upload a file', '/upload', 'File'],
    ['Paste a link', '/upload', 'Link'],
    ['From cloud storage', '/upload', 'Cloud storage'],
  ] as const
  // The three upload actions share one address, so only the selected tab tells them apart. Each
  // round waits for the menu to go before the trigger is clicked again.
  for (const [name, address, tab] of newActions) {
    await page.locator('[data-new-menu-trigger]').click()
    await page.getByRole('menuitem', { name }).click()
    await expectAt(page, address)
    await selectedTab(page).toBe(tab)
    await overlaysClosed(page)
  }
  // The mark is expected to stay while the pointer rests where it clicked the menu, and to go once
  // the pointer moves.
  await page.locator('[data-hover-paused]').waitFor()
  await page.mouse.move(600, 300)
  await page.locator('[data-hover-paused]').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Search', exact: true }).click()
  // Finds the recording although the words are in another order, in lower case and without the
  // accent. The heading then has to show the tags as plain characters, not as bold text.
  await page.getByRole('combobox').fill('ewa cafe')
  await page.getByRole('option').click()
  await page.getByRole('heading', { level: 1, name: 'Café with <b>Ewa</b>' }).waitFor()

  await line('help').click()
  await page.getByRole('dialog', { name: 'Recordings' }).getByRole('button', { name: 'Replay the welcome' }).click()
  await page.getByRole('dialog', { name: 'Welcome to Quorvel' }).getByRole('button', { name: 'Look around' }).click()
  // The second dialog was opened from the first, yet closing it gives the focus back to the line
  // where it all began.
  await focused(page).toBe('Help')
  await line('help').click()
  await page.getByRole('link', { name: 'Contact support 2 unread replies' }).click()
  await expectAt(page, '/support', 'Support')

  await page.locator('[data-user-menu]').click()
  await page.getByRole('menuitem', { name: 'Account' }).click()
  await expectAt(page, '/settings?section=general', 'Settings')
  await overlaysClosed(page)

  // One press is one step, although the shell and the page both hear it.
  const devtools = await page.context().newCDPSession(page)
  // Playwright's mouse has only a left, a middle and a right button, so the back button is sent
  // through the DevTools protocol. The last two addresses are support and settings: one step lands
  // on support, two would go past it.
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, x: 600, y: 300, button: 'back', clickCount: 1 })
  }
  await expectAt(page, '/support', 'Support')
  // Going forward works only if the step back left the later entry in the history.
  await page.keyboard.press('Control+]')
  await expectAt(page, '/settings?section=general')

  // There are no tabs to open a page in.
  await line('people').click({ button: 'middle' })
  await expectAt(page, '/people', 'People')
})

test('by keyboard: the focus is always somewhere sensible', async () => {
  const { page } = await arrive()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }

  // The skip button puts the focus on the page's heading. The Tab that follows must reach the
  // first control of the page itself, not a line of the sidebar.
  await page.getByRole('button', { name: 'Skip to the page' }).press('Enter')
  await focused(page).toBe('Welcome, Mara')
  await press('Tab')
  await focused(page).toBe('Open your library')

  // `press` on a locator focuses it first. The arrow then moves to the next line without opening
  // it, and Enter opens it and hands the focus to the new page's heading.
  await page.locator('[data-nav=home]').press('ArrowDown')
  await press('Enter')
  await focused(page).toBe('Calendar')
  await expectAt(page, '/calendar')

  // The order is the order of the shortcuts: `Welcome, Mara` at index 0 belongs to Control+1, and
  // `Settings` at index 7 to Control+8.
  const titles = ['Welcome, Mara', 'All recordings', 'Record', 'Transcribe', 'Ask', 'Calendar', 'People', 'Settings']
  for (const [index, title] of titles.entries()) {
    await press(`Control+${index + 1}`)
    await focused(page).toBe(title)
  }
  await page.locator('[data-nav=meetings]').press('Enter')
  await expectAt(page, '/transcripts?in=meetings')
  // The shortcut opens the whole list, so the `in=meetings` filter has to disappear from the
  // address.
  await press('Control+2')
  await expectAt(page, '/transcripts')
  await press('Control+8')
  await expectAt(page, '/settings', 'Settings')
  await press('Control+u')
  await expectAt(page, '/upload', 'Transcribe')
  // Control+u is pressed while the upload page is already open. A single step back still reaches
  // the settings, so the repeated press must not add a second entry to the history.
  await press('Control+u', 'Control+[')
  await expectAt(page, '/settings', 'Settings')

  await press('Control+n')
  await focused(page).toBe('Record a meeting')
  // Escape returns the focus to the button that opens the menu, which is why a bare Enter can open
  // it again.
  await press('Escape')
  await focused(page).toContain('New')
  await press('Enter')
  await focused(page).toBe('Record a meeting')
  await press('End')
  await focused(page).toBe('From cloud storage')
  await press('Enter')
  await focused(page).toBe('Transcribe')
  await selectedTab(page).toBe('Cloud storage')

  await press('Control+k')
  await focused(page).toBe('Search')
  // With the search open, this shortcut must not leave for the start page. The focus comes back to
  // `Transcribe` after Escape, which shows that neither it nor Enter without a result went
  // anywhere.
  await press('Control+1')
  await page.keyboard.type('no such thing')
  await page.getByText('No title or page has these words.').waitFor()
  await press('Enter', 'Escape')
  await focused(page).toBe('Transcribe')
  await press('Control+k')
  await focused(page).toBe('Search')
  // Finds something only if the words typed before are no longer in the field.
  await page.keyboard.type('record')
  await press('ArrowDown', 'Enter')
  await focused(page).toBe('Record')

  await page.locator('[data-user-menu]').press('Enter')
  await focused(page).toBe('Account')
  // End goes to the last item of the menu, so signing out takes no knowledge of how many items
  // there are.
  await press('End')
  await focused(page).toBe('Sign out')
  await press('Enter')
  await expectAt(page, '/sign-in')
})

test('find in page counts what is on the page and never its own field', async () => {
  const { page } = await arrive((cloud, account) =>
    cloud.seed.transcripts(account, [{ name: 'Larch one' }, { name: 'Pine' }, { name: 'Larch, larch' }]),
  )
  const count = () => expect.poll(() => page.getByRole('search').locator('output').getAttribute('data-count'))
  await page.keyboard.press('Control+2')
  await page.getByText('Larch one').waitFor()

  await page.keyboard.press('Control+f')
  await page.keyboard.type('larch')
  // One match in `Larch one` and two in `Larch, larch`, whatever the case. The word typed into the
  // search field would be a fourth.
  await count().toBe('1 of 3')
  // Enter goes round from the last match to the first, and Shift+Enter from the first back to the
  // last.
  const steps = [
    ['Enter', 2],
    ['Enter', 3],
    ['Enter', 1],
    ['Shift+Enter', 3],
  ] as const
  for (const [key, current] of steps) {
    await page.keyboard.press(key)
    await count().toBe(`${current} of 3`)
  }

  // The focus is still in the field, so this makes the word `larches`, which is nowhere on the
  // page.
  await page.keyboard.type('es')
  await count().toBe('0 of 0')
  await page.getByRole('textbox', { name: 'Find on this page' }).fill('pine')
  await count().toBe('1 of 1')
  await page.keyboard.press('Escape')
  await focused(page).toBe('All recordings')
  // The registry belongs to the document, so an entry left in it could go on marking text after
  // the search has closed.
  await expect.poll(() => page.evaluate(() => CSS.highlights.size)).toBe(0)
})

test('announcements show as a dialog or a banner, and stay read', async () => {
  const { page, cloud } = await arrive()
  // Seeded when the page has already loaded, hence the reload. The entry with `display_mode:
  // 'modal'` becomes the dialog, the other one the banner.
  cloud.seed.announcements([
    { title: 'A short break', category: 'maintenance', content: 'On **Sunday**.\n\nRecording goes on working.' },
    { title: 'New terms', display_mode: 'modal' },
  ])
  await page.reload()
  // The dialog has to be closed first, because it lies over the page with the banner.
  await page.getByRole('dialog', { name: 'New terms' }).getByRole('button', { name: 'Got it' }).click()

  const banner = page.getByRole('region', { name: 'Announcements' })
  await banner.getByRole('button', { name: 'Show more' }).click()
  await banner.getByText('Recording goes on working.').waitFor()
  await banner.getByRole('button', { name: 'Dismiss A short break' }).click()
  await banner.waitFor({ state: 'detached' })
  // One request for the dialog that was confirmed and one for the banner that was dismissed. The
  // filter leaves out requests that only read.
  await expect.poll(() => cloud.requestsTo('/announcements/').filter(({ method }) => method === 'POST')).toHaveLength(2)
})

test('dropped sound and video go to Transcribe, anything else goes nowhere', async () => {
  const { page } = await arrive()
  const drag = (type: string, ...names: string[]) =>
    page.evaluate(
      ({ type, names }) => {
        // A script cannot drag files in from outside, so the events are made by hand. The files
        // are empty and have no type, which leaves the ending of the name as the only sign of
        // sound or video.
        const dataTransfer = new DataTransfer()
        for (const name of names) dataTransfer.items.add(new File([], name))
        document.body.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
      },
      { type, names },
    )

  // The invitation appears for a document too; what was dragged is judged only at the drop.
  await drag('dragenter', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor()
  await drag('drop', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor({ state: 'detached' })
  await expectAt(page, '/')

  // From a mixed drop the document is left out and the video kept, although its ending is in
  // capitals.
  await drag('drop', 'minutes.pdf', 'TALK.MKV')
  await expectAt(page, '/upload')
  await expect.poll(() => page.getByRole('main').getByRole('listitem').allTextContents()).toEqual(['TALK.MKV'])

  await page.getByRole('tab', { name: 'Link' }).click()
  // Dropped while the Link tab is open, the file still has to show up in a list, and alone:
  // `TALK.MKV` from the earlier drop is no longer in it.
  await drag('drop', 'call.wav')
  await expect.poll(() => page.getByRole('main').getByRole('listitem').allTextContents()).toEqual(['call.wav'])
})

test('Local Mode tells how ready it is and what it works on, and cancels exactly one job', async () => {
  const { app, page } = await arrive()
  const job = { state: 'waiting', startedAt: null, estimateMs: null, percent: null, cancellable: true } as const
  let jobs: LocalWorkJob[] = []
  let modelState: OfflineModelStateRow['state'] = 'not_downloaded'
  const cancelled: string[] = []
  // Notes which queue was asked and drops the job from the next snapshot. The test pushes no
  // change afterwards, so the page has to shorten its list by itself.
  function cancel(queue: string, id: string) {
    cancelled.push(`${queue} ${id}`)
    jobs = jobs.filter((each) => each.id !== id)
    return true
  }
  await app.control.standIn(engine.status, () => ({ installed: true }))
  await app.control.standIn(offlineHardware.detect, () => ({ hasAccelerator: true }))
  await app.control.standIn(offlineModels.listStates, () => [{ state: modelState } as OfflineModelStateRow])
  await app.control.standIn(offlineLocalWork.snapshot, () => ({ jobs, waitingForMeeting: false }))
  // Jobs of kind `ai` and of kind `transcribe` are cancelled through different calls. The word put
  // before the id shows later that each went to its own queue.
  await app.control.standIn(offlineTranscribe.llmCancel, (id) => cancel('model', id))
  await app.control.standIn(offlineHub.cancelQueuedJob, (id) => ({ ok: cancel('transcription', id) }))

  const status = page.locator('[data-local-mode-status]')
  // `allTextContents` does not wait for an element but gives an empty list, so the absence of the
  // status can be checked in the same way as its text.
  const statusText = () => expect.poll(() => status.allTextContents())
  await page.locator('[data-user-menu]').click()
  await statusText().toEqual([])
  await page.getByRole('menuitemcheckbox', { name: 'Show Local Mode' }).click()
  await statusText().toEqual(['Set up Local Mode'])
  await page.keyboard.press('Escape')

  modelState = 'downloading'
  // The label rounds the given percentage, 41.6 to 42. It does not work it out from the bytes, as
  // 4 of 9 would be 44.
  await app.control.push(offlineModels.onProgress, { modelId: 'm', downloadedBytes: 4, totalBytes: 9, percent: 41.6 })
  await statusText().toEqual(['Getting Local Mode42%'])
  modelState = 'ready'
  await app.control.push(offlineModels.onComplete, { modelId: 'm', filePath: '', sha256: '' })
  await statusText().toEqual(['Local Mode readyGPU'])

  jobs = [
    {
      ...job,
      id: 'a',
      kind: 'ai',
      task: 'summary',
      subject: 'Stand-up',
      recordingId: 'local:s1',
      state: 'running',
      percent: 40,
    },
    { ...job, id: 'b', kind: 'ai', task: 'question', subject: null, recordingId: null },
    { ...job, id: 'c', kind: 'transcribe', task: 'transcribe', subject: 'Talk', recordingId: 't1' },
  ]
  // The push carries no jobs, so the page has to fetch the snapshot to learn about them.
  await app.control.push(offlineLocalWork.onChanged)
  await page.getByRole('button', { name: 'Local Mode working, 3 jobs' }).click()
  const list = page.getByRole('dialog', { name: 'Local Mode jobs' })
  expect(await list.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('40')
  // The label is made of the task and the subject. Job `b` has no subject, so its button says only
  // `Cancel Answer`.
  await list.getByRole('button', { name: 'Cancel Transcript: Talk' }).click()
  await list.getByRole('button', { name: 'Cancel Answer' }).click()
  await expect.poll(() => list.getByRole('listitem').count()).toBe(1)
  // One entry for each click, in the order of the clicks: nothing was cancelled twice, and the
  // running job `a` was left alone.
  expect(cancelled).toEqual(['transcription c', 'model b'])
  await expectAt(page, '/')

  // The prefix of `local:s1` decides the address: a recording kept on the device opens under
  // `/transcript/local/`.
  await list.getByRole('button', { name: 'Open Stand-up' }).click()
  await expectAt(page, '/transcript/local/s1')
})

test('the sidebar tells what runs in the background, and leads back to it', async () => {
  const { app, page, cloud, account } = await arrive()
  const transcriptId = String(cloud.seed.transcripts(account, [{}])[0]?.id)
  const sidebar = page.getByRole('navigation', { name: 'Main' })
  await page.locator('[data-online-status]', { hasText: 'Online' }).waitFor()

  const job = { jobId: 'j1', userId: account.id, sourcePanel: 'social', displayName: 'Old piers' } as const
  // The position is shown as the number of jobs ahead, and `sourcePanel: 'social'` is what makes
  // the line lead back to the Link tab.
  await app.control.push(offlineHub.onJobUpdate, { ...job, type: 'enqueued', position: 2 })
  await sidebar.getByRole('button', { name: 'Old piers Queued · 2 ahead' }).click()
  await expectAt(page, '/upload')
  await selectedTab(page).toBe('Link')

  await app.control.push(postProcessing.onStatus, {
    queueItemId: 'q1',
    transcriptId,
    status: 'completed',
    progressPct: 100,
    errorMessage: null,
    targetLanguage: 'sv',
    displayName: null,
  })
  // The job had a target language, so its line opens the translated tab of the transcript.
  await sidebar.getByRole('button', { name: 'Done - View' }).click()
  await expectAt(page, `/transcripts/${transcriptId}?tab=translated`)

  // Set through the page's own bridge this time, not pushed by the test, and taken back afterwards
  // so that no recording is under way for the steps on the update.
  await page.evaluate(() => desktopAPI.recording.setState({ kind: 'screen', sessionId: 's1' }))
  await sidebar.getByRole('button', { name: 'Recording the screen' }).click()
  await selectedTab(page).toBe('Screen')
  await page.evaluate(() => desktopAPI.recording.setState({ kind: 'none' }))

  await app.control.push(update.onProgress, { percent: 55 })
  await sidebar.locator('[role=progressbar][aria-valuenow="55"]').waitFor()
  await app.control.push(update.onDownloaded, { version: '9.0.0', releaseDate: '' })
  await sidebar.getByRole('button', { name: 'Restart' }).waitFor()
})

test('the small windows draw their own root and ask the cloud nothing', async () => {
  const { app, cloud } = await arrive()
  const recorder = await app.openWindow('/floating-recorder?look=paper')
  await recorder.getByText('Nothing is being recorded').waitFor()
  // The browser keeps these entries for each window separately, so requests of the main window,
  // which does talk to the cloud, do not count here.
  const requests = await recorder.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(requests.filter((address) => address.startsWith(cloud.url))).toEqual([])
  expect(await recorder.getByRole('navigation').count()).toBe(0)
})
