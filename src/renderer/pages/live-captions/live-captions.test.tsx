/*
 * Renders the captions window against a fake desktop, then checks the rows in the DOM and the
 * calls the page sends back. `openCaptions` sizes the viewport, supplies the first frame and
 * settings, and waits for rows. From there a test drives the page with pushed frames, settings and
 * hover, or with clicks. The toolbar is drawn only while hovered, so tests that click push a hover
 * first. The last test calls the speaker helpers directly, without a page.
 */
import { liveCaptions } from '@bridge/namespaces/live-captions'
import { IN_PERSON_OFF, offlineVoiceInPerson } from '@bridge/namespaces/offline/voice-in-person'
import { applyLook } from '@renderer/lib/appearance'
import type { CaptionSettings, LiveCaptionFrame, LiveCaptionLine } from '@shared/captions/frame'
import { CAPTION_LINE_HEIGHT, captionHeightFor } from '@shared/captions/settings'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { loadFonts } from '@test/pages/fonts'
import { render } from '@test/pages/render'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import LiveCaptionsRoot from './LiveCaptionsRoot'
import { captionShowsSpeakers, readableOn } from './speakers'

const SETTINGS: CaptionSettings = { fontPx: 36, opacity: 1, theme: 'dark', flow: 'words' }
const MARA = { label: 'A', name: 'Mara', you: false }
const TOMAS = { label: 'B', name: 'Tomás', you: false }

// Rows are split by measured text width, so the exact rows expected below depend on these fonts.
beforeAll(loadFonts)

/**
 * `lineCount` becomes a window height for the chosen text size. Returns the unmount function, for
 * a test that opens the window more than once.
 */
async function openCaptions(lines: LiveCaptionLine[], settings: Partial<CaptionSettings> = {}, lineCount = 3) {
  const stored = { ...SETTINGS, ...settings }
  await page.viewport(960, captionHeightFor(lineCount, stored.fontPx))
  // The look and the viewport outlive the rendered page, so both are put back for the next test.
  onTestFinished(async () => {
    applyLook(null)
    await page.viewport(1280, 800)
  })
  // Both answers must be in place before the render, because the page asks for them as it mounts.
  fakeDesktop.handle(liveCaptions.getFrame, () => ({ lines, paused: false }))
  fakeDesktop.handle(liveCaptions.getSettings, () => stored)
  const { unmount } = render(<LiveCaptionsRoot />)
  await expect.poll(() => rows().length).toBeGreaterThan(0)
  return unmount
}

/**
 * The paused notice is a `p` without `dir`, so it is not counted as a row.
 */
const rows = () => [...document.querySelectorAll<HTMLElement>('main p[dir]')]
/**
 * Fields left out fall back to no lines and not paused, so `{ paused: true }` alone also empties
 * the frame.
 */
const pushFrame = (frame: Partial<LiveCaptionFrame>) =>
  fakeDesktop.push(liveCaptions.onFrame, { lines: [], paused: false, ...frame })

const ENGLISH =
  'Can the port office live with a closed footpath? I asked them on Friday, and they can, as long as the ferry side stays open.'

test.each([
  { script: 'Latin', text: ENGLISH },
  {
    script: 'long words',
    text: 'Die Donaudampfschifffahrtsgesellschaft prüft das Rindfleischetikettierungsgesetz. '.repeat(3),
  },
  {
    script: 'Japanese',
    text: '今日の会議では、新しい橋の計画と予算についてお話しします。まず工事の日程から始めましょう。',
  },
  { script: 'Arabic', text: 'هل يستطيع مكتب الميناء العمل مع إغلاق ممر المشاة؟ سألتهم يوم الجمعة وقالوا نعم.' },
  { script: 'Thai', text: 'วันนี้เราจะคุยกันเรื่องแผนการสร้างสะพานใหม่และงบประมาณสำหรับปีหน้าด้วยกันนะครับ' },
])('each row of $script takes one line, unless it is one word that is wider than the window', async ({ text }) => {
  for (const fontPx of [36, 90]) {
    const unmount = await openCaptions([{ id: 'ln-1', text, tail: '', speaker: MARA }], { fontPx }, 8)
    const lineHeight = fontPx * CAPTION_LINE_HEIGHT
    // Halfway between one line and two, so a small difference in height does not count as a break.
    const broken = rows().filter((row) => row.getBoundingClientRect().height > 1.5 * lineHeight)
    // `span:last-of-type` finds the words, not the bar or the name before them. Whitespace in a
    // broken row means that it held several words and could have been split into rows; a single
    // overlong word adds nothing to the list.
    expect(broken.flatMap((row) => row.querySelector('span:last-of-type')?.textContent?.match(/\s/) ?? [])).toEqual([])
    // Without this, `rows()` would also find the rows of the previous text size.
    unmount()
  }
})

test('names and colours say who speaks, and moving words are paler', async () => {
  await openCaptions([
    { id: 'ln-1', text: 'Can the port office live with a closed footpath?', tail: '', speaker: MARA },
    { id: 'ln-2', text: 'I asked them on Friday. They can,', tail: 'as long as', speaker: TOMAS, live: true },
  ])
  // The gap after a name is a margin, so name and words join without a space. The second row
  // continues the first line and carries no name.
  expect(rows().map((row) => row.textContent)).toEqual([
    'MaraCan the port office live with a closed',
    'footpath?',
    'TomásI asked them on Friday. They can, as long as',
  ])
  // The tail is a span nested at the end of the words, hence the last child.
  expect(getComputedStyle(page.getByText('They can, as long as').element().lastElementChild as Element).opacity).toBe(
    '0.6',
  )

  pushFrame({ paused: true })
  await expect.element(page.getByText('Paused')).toBeVisible()
})

test('larger text keeps the number of lines, and is remembered', async () => {
  await openCaptions([{ id: 'ln-1', text: ENGLISH, tail: '' }])
  await expect.element(page.getByRole('toolbar')).not.toBeInTheDocument()
  fakeDesktop.push(liveCaptions.onHover, true)
  await page.getByRole('button', { name: 'Larger text' }).click()
  expect(fakeDesktop.callsOf(liveCaptions.setSettings).at(-1)).toEqual([{ ...SETTINGS, fontPx: 38 }])
  // The window still has its old height here: three lines are worked out from it and the old 36
  // px, then turned into a height for 38 px.
  expect(fakeDesktop.callsOf(liveCaptions.resize).at(-1)).toEqual([
    { width: 960, height: captionHeightFor(3, 38), fromEdge: true },
  ])
  // The window is not resized yet.
  for (let step = 0; step < 4; step++) await page.getByRole('button', { name: 'Larger text' }).click()
  // Four more steps of 2 px lead from 38 to 46. The count of three is remembered from the first
  // step; reading it again from the unchanged window would find less room for the larger text.
  expect(fakeDesktop.callsOf(liveCaptions.resize).at(-1)?.[0].height).toBe(captionHeightFor(3, 46))

  // Changed in Settings.
  fakeDesktop.push(liveCaptions.onSettings, { ...SETTINGS, fontPx: 20 })
  await expect.poll(() => fakeDesktop.callsOf(liveCaptions.resize).at(-1)?.[0].height).toBe(captionHeightFor(3, 20))

  await page.getByRole('button', { name: 'Dark text on light' }).click()
  expect(getComputedStyle(document.querySelector('main') as Element).backgroundColor).toBe('rgb(255, 255, 255)')
  await page.getByRole('button', { name: 'Close captions' }).click()
  expect(fakeDesktop.callsOf(liveCaptions.close)).toHaveLength(1)
})

test.each([true, false])('a voice can be remembered from here when the account keeps voices: %s', async (enabled) => {
  // Set before the page opens, since the status is read once, on mount.
  fakeDesktop.handle(offlineVoiceInPerson.status, () => ({ ...IN_PERSON_OFF, enabled }))
  await openCaptions([{ id: 'ln-1', text: ENGLISH, tail: '' }])
  fakeDesktop.push(liveCaptions.onHover, true)
  // Proves that the toolbar is drawn, so a missing button below is not just a missing toolbar.
  await expect.element(page.getByRole('button', { name: 'Close captions' })).toBeVisible()
  const remember = page.getByRole('button', { name: 'Remember a voice' })
  await expect.poll(() => remember.elements()).toHaveLength(enabled ? 1 : 0)
  if (!enabled) return
  await remember.click()
  expect(fakeDesktop.callsOf(liveCaptions.rememberVoice)).toHaveLength(1)
})

test('the bars of speakers stay when only one is left: without them, all rows would be wrapped anew', async () => {
  // Without names, only the number of different labels decides whether speakers are shown.
  const line = (label: string, text: string) => ({ id: label, text, tail: '', speaker: { ...MARA, label, name: null } })
  await openCaptions([line('A', 'Shall we?'), line('B', 'Yes.')])
  const barCount = () => rows().filter((row) => row.firstElementChild?.classList.contains('absolute')).length
  expect(barCount()).toBe(2)
  // One nameless label would not bring up the bars by itself. They stay because they were already
  // shown and the frame still has lines.
  pushFrame({ lines: [line('B', 'Yes. Good.')] })
  await expect.element(page.getByText('Yes. Good.')).toBeVisible()
  expect(barCount()).toBe(1)
})

test('speakers are shown once they say something', () => {
  const line = (speaker?: LiveCaptionLine['speaker']): LiveCaptionLine => ({ text: 'Hi', tail: '', speaker })
  const nameless = { ...MARA, name: null }
  // In order: one nameless voice, two labels, one name, live labels with nobody known, and live
  // labels with a known speaker. A `speakingNow` of null still counts as live labels; leaving it
  // out does not.
  const frames: Partial<LiveCaptionFrame>[] = [
    { lines: [line(nameless)] },
    { lines: [line(nameless), line({ ...nameless, label: 'B' })] },
    { lines: [line(MARA)] },
    { lines: [line()], speakingNow: null },
    { lines: [line(nameless)], speakingNow: null },
  ]
  expect(frames.map((frame) => captionShowsSpeakers({ lines: [], paused: false, ...frame }))).toEqual([
    false,
    true,
    true,
    false,
    true,
  ])
  // Pale yellow has to be darkened for the light theme and navy lightened for the dark one. The
  // pattern also demands whole numbers, which fails if the channels are not rounded.
  expect([readableOn('light', [255, 230, 120]), readableOn('dark', [20, 20, 80])]).toEqual([
    expect.stringMatching(/^rgb\(\d+,\d+,\d+\)$/),
    expect.stringMatching(/^rgb\(\d+,\d+,\d+\)$/),
  ])
})
