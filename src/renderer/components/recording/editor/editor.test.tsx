/*
 * Tests the editor's components in a browser page, along with the pure functions for layout and
 * trimming. One helper component keeps the trim range as a parent would, and another helper
 * supplies dialog callbacks that succeed unless a test replaces them. Elements are found by role
 * and English text, so a change of wording can break these tests too.
 */
import type { TrimRange } from '@renderer/lib/recording/screen-recording-store'
import { render } from '@test/pages/render'
import { type ComponentProps, createRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ExportDialog } from './ExportDialog'
import { activeLineIndex, screenEditorWide, screenshotColumns } from './layout'
import { ScreenEditorTranscript } from './ScreenEditorTranscript'
import { moveTrimEnd } from './trim-range'
import { VideoTrimmer } from './VideoTrimmer'

test('what fits beside the player, and which line is being said', () => {
  // The widths lie on both sides of each limit: two columns begin at exactly 1600 and three at
  // 2200.
  expect([1599, 1600, 2199, 2200].map(screenshotColumns)).toEqual([1, 2, 2, 3])
  expect([1599, 1600].map(screenEditorWide)).toEqual([false, true])
  const lines = [0, 5, 12].map((start) => ({ start, text: '' }))
  // Lines count 0.25 s early: 4.7 reaches 4.95, short of the line at 5, while 4.9 reaches 5.15.
  // After the last start the last line stays active.
  expect([4.7, 4.9, 11, 30].map((time) => activeLineIndex(lines, time))).toEqual([0, 1, 1, 2])
  expect(activeLineIndex([{ start: 2, text: '' }], 0)).toBe(-1)
})

// The length is 20 throughout. A start of -3 is held at 0, and as the end is 20 the whole is kept,
// hence null. A start of 15 stops at 9, a second before the end; an end of 2 stops at 6, a second
// after the start; 99 is cut to 20.
test.each<[TrimRange | null, 'start' | 'end', number, TrimRange | null]>([
  [null, 'start', 5, { start: 5, end: 20 }],
  [{ start: 5, end: 20 }, 'start', -3, null],
  [{ start: 5, end: 10 }, 'start', 15, { start: 9, end: 10 }],
  [{ start: 5, end: 10 }, 'end', 2, { start: 5, end: 6 }],
  [{ start: 5, end: 10 }, 'end', 99, { start: 5, end: 20 }],
])('of %j the %s is moved to %i s', (range, edge, time, expected) => {
  expect(moveTrimEnd(range, edge, time, 20)).toEqual(expected)
})

function Trimmer({ duration, video }: { duration: number; video: { currentTime: number } }) {
  const [range, setRange] = useState<TrimRange | null>(null)
  // Each render makes a new ref, but all of them point to the same video object, from which the
  // test reads the time that was set.
  const videoRef = createRef<HTMLVideoElement>()
  videoRef.current = video as HTMLVideoElement
  return (
    <VideoTrimmer
      seed="a"
      duration={duration}
      currentTime={8}
      videoRef={videoRef}
      trimRange={range}
      onTrimChange={setRange}
    />
  )
}

test('the ends are moved by keys, by the pointer and to the moment on screen, and the player shows them', async () => {
  const video = { currentTime: 8 }
  render(<Trimmer duration={60} video={video} />)
  const start = page.getByRole('slider', { name: 'Start of what you keep' })
  const end = page.getByRole('slider', { name: 'End of what you keep' })
  start.element().focus()
  // From 0 the arrow gives 1, PageUp adds 10 and Shift with the arrow adds 0.1, so 11.1 in all;
  // the label shows whole seconds.
  await userEvent.keyboard('{ArrowRight}{PageUp}{Shift>}{ArrowRight}{/Shift}')
  expect(video.currentTime).toBeCloseTo(11.1)
  await expect.element(start).toHaveAttribute('aria-valuetext', '0:11')
  // Trimmer fixes the playback time at 8, so the start moves to 8 and 60 - 8 = 52 s are kept.
  await page.getByRole('button', { name: 'Start here' }).click()
  await expect.element(page.getByText('Keeps 0:52, from 0:08 to 1:00')).toBeVisible()

  const { left, top } = end.element().getBoundingClientRect()
  // buttons: 1 says that the primary button is held; without it the handle ignores the event.
  const pointer = {
    pointerId: 1,
    bubbles: true,
    clientX: left / 2 + start.element().getBoundingClientRect().left,
    buttons: 1,
  }
  // The browser knows no active pointer for a dispatched event, and the real method would throw.
  end.element().setPointerCapture = () => {}
  end.element().dispatchEvent(new PointerEvent('pointerdown', { ...pointer, clientY: top }))
  expect(video.currentTime).toBeLessThan(50)
  await page.getByRole('button', { name: 'Reset' }).click()
  await expect.element(page.getByText('Drag the ends')).toBeVisible()
})

test.each([Number.NaN, 0, Number.POSITIVE_INFINITY])(
  'a player that reports the length %d is left alone',
  async (duration) => {
    const video = { currentTime: 8 }
    const { container } = render(<Trimmer duration={duration} video={video} />)
    // A disabled handle has tabindex -1 but still takes focus from a script, so the keys reach it
    // and its handler has to refuse them.
    container.querySelector<HTMLElement>('[role=slider]')?.focus()
    await userEvent.keyboard('{ArrowRight}{End}')
    expect(container.innerHTML).not.toMatch(/NaN|Infinity/)
    await expect.element(page.getByRole('slider').first()).toHaveAttribute('aria-valuetext', '0:00')
    // Still the initial value: no seek took place.
    expect(video.currentTime).toBe(8)
  },
)

test('the line that plays is marked and in sight, and a click on another plays that one', async () => {
  const onSeek = vi.fn()
  const lines = Array.from({ length: 40 }, (_, index) => ({ start: index * 100, text: `Line ${index}` }))
  const draw = (currentTime: number) => (
    <div style={{ height: 200, display: 'grid' }}>
      <ScreenEditorTranscript lines={lines} currentTime={currentTime} onSeek={onSeek} />
    </div>
  )
  const { rerender, container } = render(draw(0))
  rerender(draw(3100))
  const line = page.getByRole('button', { name: '51:40 Line 31' })
  await expect.element(line).toHaveAttribute('aria-current', 'true')
  await expect.element(line).toBeInViewport()
  // The mark has to leave the old line as well.
  expect(container.querySelectorAll('[aria-current]')).toHaveLength(1)
  await line.click()
  expect(onSeek).toHaveBeenCalledWith(3100)
})

function dialogProps(changes: Partial<ComponentProps<typeof ExportDialog>>): ComponentProps<typeof ExportDialog> {
  // The changes are spread last and so win over these defaults.
  return {
    isOpen: true,
    sessionId: 's1',
    duration: 65,
    screenshotCount: 2,
    onSaveLocally: async () => true,
    onSaveAllScreenshots: async () => true,
    onUpload: async () => true,
    onClose: () => {},
    ...changes,
  }
}

test('a save shows what came of it, and a closed file dialog is no failure', async () => {
  // One outcome is taken per click: a cancel, an error with only a technical message, an error
  // with a readable sentence, and a success.
  const outcomes = [
    async () => false,
    () => Promise.reject(new Error('ENOSPC: no space left on device')),
    () => Promise.reject(new Error('The recording is gone.')),
    async () => true,
  ]
  render(<ExportDialog {...dialogProps({ onSaveLocally: () => outcomes.shift()?.() ?? Promise.resolve(false) })} />)
  const save = page.getByRole('button', { name: 'Save: Video' })
  const alert = page.getByRole('alert')
  await save.click()
  await expect.element(save).toHaveTextContent(/^Save$/)
  await expect.element(alert).not.toBeInTheDocument()
  await save.click()
  await expect.element(alert).toHaveTextContent('room on the disk')
  await save.click()
  await expect.element(alert).toHaveTextContent('The recording is gone.')
  await save.click()
  await expect.element(save).toHaveTextContent('Saved')
  // The message of the third attempt was cleared when the fourth began.
  await expect.element(alert).not.toBeInTheDocument()
})

test('two quick presses send once, and the dialog closes itself while the upload goes on', async () => {
  const onClose = vi.fn()
  const onUpload = vi.fn().mockResolvedValue(true)
  // Each draw passes a new onClose function, which must not restart the closing timer.
  const draw = () => <ExportDialog {...dialogProps({ onUpload, onClose: () => onClose() })} />
  const { rerender } = render(draw())
  const send = page.getByRole('button', { name: 'Send' }).element() as HTMLElement
  // Two clicks with no await between them; the callback may run only once.
  send.click()
  send.click()
  await expect.element(page.getByText('On its way')).toBeVisible()
  // Redraws every 200 ms, far more often than the 1200 ms before closing. If a redraw restarted
  // that timer, onClose would not be reached and the poll would time out.
  const progress = setInterval(() => rerender(draw()), 200)
  // Stops the redraws even if an expectation fails.
  onTestFinished(() => clearInterval(progress))
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  expect(onUpload).toHaveBeenCalledTimes(1)
})
