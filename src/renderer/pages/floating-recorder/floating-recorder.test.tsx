import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { applyLook, currentLook } from '@renderer/lib/appearance'
import { getT, loadUiLanguage, previewUiLanguage } from '@renderer/lib/i18n'
import type { Size } from '@shared/geometry'
import {
  FLOATING_RECORDER_COMPACT_SIZE,
  FLOATING_RECORDER_HEIGHT,
  FLOATING_RECORDER_WIDTH,
  type FloatingRecorderSnapshot,
} from '@shared/recordings/floating-recorder'
import { MINUTE, SECOND } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { loadFonts } from '@test/pages/fonts'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import FloatingRecorderRoot from './FloatingRecorderRoot'
import { floatingRecorderWords } from './words'

const SNAPSHOT: FloatingRecorderSnapshot = {
  meetingSessionId: 'meeting-1',
  title: 'Harbour bridge, weekly review',
  duration: (42 * MINUTE) / SECOND + 17,
  sentAt: 0,
  paused: false,
  micLevel: 0.2,
  systemLevel: 0.1,
  speakingLine: 'Tomás is speaking',
  lines: [
    { speaker: 'Mara', voice: 3, text: 'Can the port office live with a closed footpath?' },
    { speaker: 'Tomás', voice: 0, text: 'I asked them on Friday. They can, as long as the ferry side stays open.' },
  ],
  collections: [{ id: 'c-1', name: 'Harbour bridge', color: 'sky' }],
  look: 'paper',
  askDisabledReason: null,
}

/** The page follows the size of its window. */
const CARD_SIZE: Size = { width: FLOATING_RECORDER_WIDTH, height: FLOATING_RECORDER_HEIGHT.first }

async function openCard(changes: Partial<FloatingRecorderSnapshot> = {}, size: Size = FLOATING_RECORDER_COMPACT_SIZE) {
  await page.viewport(size.width, size.height)
  onTestFinished(async () => {
    applyLook(null)
    await page.viewport(1280, 800)
  })
  fakeDesktop.handle(flowOverlays.getSnapshot, () => ({ ...SNAPSHOT, sentAt: Date.now(), ...changes }))
  fakeDesktop.handle(flowOverlays.sendCommand, () => true)
  render(<FloatingRecorderRoot />)
  await expect.element(page.getByRole('timer')).toHaveTextContent(/^42:\d\d$/)
}

const commands = () => fakeDesktop.callsOf(flowOverlays.sendCommand).flat()

test('the pill counts on by itself, in the look of the window that records', async () => {
  await openCard()
  expect(currentLook()).toBe('paper')
  await expect.element(page.getByText('Tomás is speaking')).toBeVisible()
  const before = page.getByRole('timer').element().textContent
  await expect.poll(() => page.getByRole('timer').element().textContent).not.toBe(before)
  await page.getByRole('button', { name: 'Stop' }).click()
  expect(commands()).toEqual(['stop'])
})

test('the card tells its height, and every button asks for its own thing', async () => {
  await openCard({}, CARD_SIZE)
  await expect.element(page.getByRole('heading')).toHaveTextContent(SNAPSHOT.title)
  await expect.poll(() => fakeDesktop.callsOf(flowOverlays.setHeight).at(-1)?.[0]).toBeGreaterThan(150)

  for (const name of ['Mark', 'Ask', 'Open the window']) await page.getByRole('button', { name }).click()
  expect(commands()).toEqual(['mark', 'ask', 'open'])
  await page.getByRole('button', { name: 'Hide until the window has been open again' }).click()
  expect(fakeDesktop.callsOf(flowOverlays.dismiss)).toHaveLength(1)
})

test('a question that would not be answered is not asked, and the button says why', async () => {
  await openCard({ askDisabledReason: 'There are no words yet.' }, CARD_SIZE)
  const ask = page.getByRole('button', { name: 'Ask' })
  await expect.element(ask).toHaveAttribute('title', 'There are no words yet.')
  await ask.click({ force: true })
  expect(commands()).toEqual([])
})

test.each(['de', 'id', 'ru'] as const)('the long words of %s leave the buttons in one row', async (language) => {
  await Promise.all([loadUiLanguage(language), loadFonts()])
  onTestFinished(() => previewUiLanguage(null))
  previewUiLanguage(language)
  await openCard({ screen: true }, CARD_SIZE)
  const { t } = getT(floatingRecorderWords)
  const words = [t('floatingRecorderStop'), t('floatingRecorderScreenshot'), t('floatingRecorderAsk')]
  const tops = words.map((name) => page.getByRole('button', { name }).element().getBoundingClientRect().top)
  expect(new Set(tops).size).toBe(1)
})
