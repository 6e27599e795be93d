import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expectAt } from './page-steps'

const ENGINE_NAMES = { cloud: 'Cloud', local: 'This computer' }

export const startButton = (page: Page) => page.getByRole('button', { name: 'Start recording' })

export const stopButton = (page: Page) => page.getByRole('button', { name: 'Stop', exact: true })
export const ownNotes = (page: Page) => page.getByRole('textbox', { name: 'My notes' })
export const heardWords = (page: Page) => page.locator('[data-utterance]').filter({ hasText: /\w+ \w+/ })

export async function typeNote(page: Page, text: string): Promise<void> {
  await ownNotes(page).click()
  await page.keyboard.type(text)
}

/** Waits for the reader of this meeting, and for the text in its notes there. A write-up keeps the person's own lines. */
export async function readNotes(page: Page, title: string, text: string): Promise<void> {
  await openReaderTab(page, 'notes')
  await page.getByRole('heading', { level: 1, name: title }).waitFor()
  await page.getByRole('tabpanel').getByText(text).first().waitFor()
}

export function openReaderTab(page: Page, tab: 'notes' | 'transcript' | 'chat'): Promise<void> {
  return page.locator(`[data-reader-tab=${tab}]`).click({ timeout: 120_000 })
}

/** By the New menu, from any page. */
export async function openStartScreen(page: Page): Promise<void> {
  await page.locator('[data-new-menu-trigger]').click()
  await page.getByRole('menuitem', { name: 'Record a meeting' }).click()
  await startButton(page).waitFor()
}

/** By clicks alone. A cloud start checks the microphone, so it must hear something. */
export async function startMeeting(page: Page, { engine, title }: { engine: 'cloud' | 'local'; title?: string }) {
  await openStartScreen(page)
  if (title) await page.getByLabel('Title').fill(title)
  await page.getByRole('radio', { name: new RegExp(`^${ENGINE_NAMES[engine]}`) }).click()
  await startButton(page).click()
  await expectCapturing(page)
}

/** Home lists the same recordings until this page takes its place. */
export async function openRecoverPage(page: Page, { count }: { count: number }): Promise<void> {
  await page.getByRole('button', { name: `${count} to recover` }).click()
  await expectAt(page, '/recover', 'Recover recordings')
}

/** The meeting has a capture. On this computer its engine may still be loading. */
export async function expectCapturing(page: Page): Promise<void> {
  const isCapturing = async () => {
    const { kind, isOwner, sessionId } = await page.evaluate(() => desktopAPI.recording.getState())
    return kind === 'meeting' && isOwner && sessionId
  }
  await waitUntil('the capture of the meeting', isCapturing, 120_000)
}
