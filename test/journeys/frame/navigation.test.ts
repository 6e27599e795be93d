/*
 * Walks through the whole frame of the application twice, first by keyboard and by messages from
 * the shell, then by mouse. The tests check the address, the title, the focus and the selected tab
 * after a step, since a wrong focus would send the next key elsewhere. The steps build on one
 * another: the history that one leaves behind is what a later Back relies on. Both make unexpected
 * page errors fail, and the first ends by signing out.
 */
import { nav } from '@bridge/namespaces/nav'
import { tray } from '@bridge/namespaces/tray'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedSupportReplies } from '@test/fixtures/cloud/seeds/support'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, expectFocused, expectSelectedTab, failOnPageErrors, WEEK_TITLE } from '../support/page-steps'

/**
 * Polls until no menu or dialog is left in the page, as one that is still closing could catch the
 * next click.
 */
async function overlaysClosed(page: Page): Promise<void> {
  await expect.poll(() => page.locator('[role=menu], [role=dialog]').count()).toBe(0)
}

test('keys lead everywhere, every address shows a page with a way onward, and Back never returns to an old one', async () => {
  const { app, page } = await launchSignedIn({ controlled: true })
  // None of these exists, which is logged.
  failOnPageErrors(page, /\/transcripts\/unknown$|\/projects\/unknown\?|found for unknown|\/sessions\/abc-123$/)
  // By keyboard, the focus is always somewhere sensible.
  const press = async (...keys: string[]) => {
    // One after the other, as a later key may depend on what the earlier one did.
    for (const key of keys) await page.keyboard.press(key)
  }

  await page.getByRole('link', { name: 'Set up Local Mode' }).waitFor()
  // Pressing on a locator focuses the element first, so this works wherever the focus was.
  await page.getByRole('button', { name: 'Skip to the page' }).press('Enter')
  await expectFocused(page).toBe('Welcome, Mara')
  await press('Tab')
  await expectFocused(page).toBe('Record')

  // The arrow moves the focus from Home to the next line of the sidebar, and Enter opens it.
  await page.locator('[data-nav=home]').press('ArrowDown')
  await press('Enter')
  await expectFocused(page).toMatch(WEEK_TITLE)
  await expectAt(page, '/calendar', WEEK_TITLE)

  // The title of the week changes with the date, so a matcher stands in its place. toEqual honours
  // it inside the loop, where toBe would compare it as an object.
  const week = expect.stringMatching(WEEK_TITLE)
  const titles = ['Welcome, Mara', 'All recordings', 'Record', 'Transcribe', 'Ask', week, 'People', 'Settings']
  for (const [index, title] of titles.entries()) {
    // The shortcuts count from 1 and the index from 0: Control+1 is the welcome page, Control+8
    // the settings.
    await press(`Control+${index + 1}`)
    await expectFocused(page).toEqual(title)
  }
  await page.locator('[data-nav=meetings]').press('Enter')
  await expectAt(page, '/transcripts?in=meetings')
  // The shortcut leads to the full list and drops the filter for meetings.
  await press('Control+2')
  await expectAt(page, '/transcripts')
  await press('Control+8')
  await expectAt(page, '/settings', 'Settings')
  await press('Control+u')
  await expectAt(page, '/upload', 'Transcribe')
  // The page for uploads is already open, so the second Control+u must add nothing to the history.
  // One step back then reaches the settings.
  await press('Control+u', 'Control+[')
  await expectAt(page, '/settings', 'Settings')

  await press('Control+n')
  await expectFocused(page).toBe('Record a meeting')
  // Escape hands the focus back to the button, which is why Enter can open the menu again.
  await press('Escape')
  await expectFocused(page).toContain('New')
  await press('Enter')
  await expectFocused(page).toBe('Record a meeting')
  await press('End')
  await expectFocused(page).toBe('From cloud storage')
  await press('Enter')
  await expectFocused(page).toBe('Transcribe')
  await expectSelectedTab(page).toBe('Cloud storage')

  await press('Control+k')
  await expectFocused(page).toBe('Search')
  // While the search is open, this shortcut must not lead to the welcome page. The focus on
  // Transcribe after Escape shows that the page beneath has stayed.
  await press('Control+1')
  await page.keyboard.type('no such thing')
  await page.getByText('No results for “no such thing”').waitFor()
  // With no result to choose, Enter does nothing, and Escape closes the search.
  await press('Enter', 'Escape')
  await expectFocused(page).toBe('Transcribe')
  await press('Control+k')
  await expectFocused(page).toBe('Search')
  await page.keyboard.type('record')
  await press('ArrowDown', 'Enter')
  await expectAt(page, '/record', 'Record')
  await expectFocused(page).toBe('Title')

  // Every address in the table is opened from the welcome page, so that is where Back must lead.
  await app.control.push(nav.onNavigateTo, '/')
  await expectAt(page, '/', 'Welcome, Mara')
  // The third entry is given where the address that is asked for leads to another one.
  const addresses: [asked: string, title: string | RegExp, landsOn?: string][] = [
    ['/calendar', WEEK_TITLE],
    ['/ask/local%3Aabc', 'Ask'],
    ['/people', 'People'],
    ['/collections', 'Collections'],
    ['/collections/unknown', 'Collection'],
    ['/transcripts/unknown', 'Recording'],
    ['/upload', 'Transcribe'],
    ['/screen-editor/unknown', 'Record', '/record'],
    ['/help', 'Help'],
    ['/support', 'Your questions'],
    ['/meeting-notes', 'Record', '/record'],
    ['/meeting', 'Record', '/record'],
    ['/ai-chat/abc-123', 'Ask', '/ask/abc-123'],
    ['/templates', 'Blueprints', '/ask/prompts?view=blueprints'],
    ['/files?cloud_connected=drive', 'All recordings', '/transcripts?cloud_connected=drive&layout=table'],
    ['/local-transcript/abc', 'Recording', '/transcript/local/abc'],
    ['/local-transcript', 'All recordings', '/transcripts'],
    ['/account?section=old', 'Settings', '/settings?section=general'],
    ['/integrations?from=tray', 'Settings', '/settings?from=tray&section=connected'],
  ]
  // Without a third entry, the page must stay at the address that was asked for.
  for (const [asked, title, landsOn = asked] of addresses) {
    await app.control.push(nav.onNavigateTo, asked)
    await expectAt(page, landsOn, title)
    // The way onward: at least one link or button in the page itself, apart from the sidebar.
    await page.getByRole('main').locator('a, button').first().waitFor()
    expect(await page.getByRole('navigation', { name: 'Main' }).count(), asked).toBe(1)
    // A redirect has to replace its entry in the history. /templates lands on
    // /ask/prompts?view=blueprints, and if the old address had been kept, one step back would
    // return to it and be redirected again.
    await app.control.push(nav.onHistoryStep, 'back')
    await expectAt(page, '/', 'Welcome, Mara')
  }

  await app.control.push(tray.onToggleRecording)
  await expectAt(page, '/record', 'Record')
  // An address that leads to no page ends on the welcome page.
  await app.control.push(nav.onNavigateTo, '/nowhere')
  await expectAt(page, '/')
  await expectFocused(page).toMatch(/^Welcome, Mara/)

  await page.locator('[data-user-menu]').press('Enter')
  await expectFocused(page).toBe('Account')
  await press('End')
  await expectFocused(page).toBe('Quit')
  await press('ArrowUp')
  await expectFocused(page).toBe('Sign out')
  await press('Enter')
  await expectAt(page, '/sign-in')
  // Once signed out, an address from the shell still ends at the sign-in page, without the
  // sidebar.
  await app.control.push(nav.onNavigateTo, '/login')
  await expectAt(page, '/sign-in')
  expect(await page.getByRole('navigation', { name: 'Main' }).count()).toBe(0)
})

test('by mouse: the sidebar, the New menu, search, help and the user menu', async () => {
  const { page } = await launchSignedIn({
    prepare: ({ cloud, account }) => {
      // Three recordings, one of them an upload, give the counts 3 and 1 that the sidebar shows
      // right after its labels.
      seedTranscripts(cloud, account, [{ name: 'Café with <b>Ewa</b>' }, { sourceType: 'upload' }, {}])
      seedCollection(cloud, account, 'Harbour bridge')
      seedSupportReplies(cloud, account, 2)
    },
  })
  failOnPageErrors(page)
  // Matches the beginning of the value, so that collection: finds the line of the seeded
  // collection without knowing its id. The colon keeps it apart from collections.
  const line = (id: string) => page.locator(`[data-nav^="${id}"]`)
  await expect.poll(() => line('all').textContent()).toBe('All recordings3')
  await expect.poll(() => line('imports').textContent()).toBe('Uploads and links1')
  // Read once without polling, which is sound only because the counts above have already arrived.
  expect(await line('shared').count()).toBe(0)

  const lines = ['calendar', 'ask', 'all', 'meetings', 'imports', 'local', 'people', 'suggestions', 'collections']
  for (const id of [...lines, 'collection:', 'settings', 'home']) {
    await line(id).click()
    // Compares with toContain for the same reason: the value of a collection's line goes on after
    // the colon.
    await expect.poll(() => page.locator('[data-nav][aria-current]').getAttribute('data-nav')).toContain(id)
    await page.getByRole('heading', { level: 1 }).waitFor()
  }

  // Recording a meeting and recording the screen share a page and end on the same tab.
  const newActions = [
    ['Record a meeting', '/record', 'Meeting'],
    ['Record the screen', '/record', 'Meeting'],
    ['Upload a file', '/upload', 'File'],
    ['Paste a link', '/upload', 'Link'],
    ['From cloud storage', '/upload', 'Cloud storage'],
  ] as const
  for (const [name, address, tab] of newActions) {
    await page.locator('[data-new-menu-trigger]').click()
    await page.getByRole('menuitem', { name }).click()
    await expectAt(page, address)
    if (name === 'Record the screen') {
      // Until it has the focus, it hears no key.
      await page.getByRole('dialog', { name: 'Choose what to record' }).and(page.locator(':focus-within')).waitFor()
      // The dialog for choosing a screen would cover the page, so it is closed before the tab is
      // checked.
      await page.keyboard.press('Escape')
    }
    await expectSelectedTab(page).toBe(tab)
    await overlaysClosed(page)
  }
  await page.locator('[data-hover-paused]').waitFor()
  // The mark stays until the pointer moves, so a real movement is needed to remove it.
  await page.mouse.move(600, 300)
  await page.locator('[data-hover-paused]').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Search', exact: true }).click()
  // The window's own buttons work under a dialog, which stays open.
  const pin = page.locator('header button[aria-pressed]')
  await pin.click()
  await expect.poll(() => pin.getAttribute('aria-pressed')).toBe('true')
  expect(await page.getByRole('dialog').getAttribute('data-state')).toBe('open')
  // The words are in another order, in lower case and without the accent, and still have to find
  // the recording. Its title then shows the tags as text.
  await page.getByRole('combobox').fill('ewa cafe')
  await page.getByRole('option', { name: 'Café with' }).click()
  await page.getByRole('heading', { level: 1, name: 'Café with <b>Ewa</b>' }).waitFor()

  await line('help').click()
  await page.getByRole('dialog', { name: 'Recordings' }).getByRole('button', { name: 'Replay the welcome' }).click()
  await page.getByRole('dialog', { name: 'Welcome to Quorvel' }).getByRole('button', { name: 'Skip' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Look around' }).click()
  // After the welcome has been closed, the focus returns to the line from which help was opened.
  await expectFocused(page).toBe('Help')
  await line('help').click()
  // The number comes from the two support replies that were seeded.
  await page.getByRole('link', { name: 'Contact support 2 unread replies' }).click()
  await expectAt(page, '/support', 'Your questions')

  await page.locator('[data-user-menu]').click()
  await page.getByRole('menuitem', { name: 'Account' }).click()
  await expectAt(page, '/settings?section=general', 'Settings')
  await overlaysClosed(page)

  // One press is one step, although the shell and the page both hear it.
  const devtools = await page.context().newCDPSession(page)
  // Playwright's own mouse knows only the left, right and middle buttons, so the back button is
  // sent through the DevTools protocol.
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, x: 600, y: 300, button: 'back', clickCount: 1 })
  }
  // The settings were opened from here, so a single step ends on this page. A second one would
  // have gone past it.
  await expectAt(page, '/support', 'Your questions')
  // The entry for the settings is still ahead in the history, so one step forward returns to it.
  await page.keyboard.press('Control+]')
  await expectAt(page, '/settings?section=general')

  // There are no tabs to open a page in.
  await line('people').click({ button: 'middle' })
  await expectAt(page, '/people', 'People')
})
