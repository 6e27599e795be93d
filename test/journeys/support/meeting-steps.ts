import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'

const ENGINE_NAMES = { cloud: 'Cloud', local: 'This computer' }

export const startButton = (page: Page) => page.getByRole('button', { name: 'Start recording' })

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

/** The meeting has a capture. On this computer its engine may still be loading. */
export async function expectCapturing(page: Page): Promise<void> {
  const isCapturing = async () => {
    const { kind, isOwner, sessionId } = await page.evaluate(() => desktopAPI.recording.getState())
    return kind === 'meeting' && isOwner && sessionId
  }
  await waitUntil('the capture of the meeting', isCapturing, 60_000)
}
