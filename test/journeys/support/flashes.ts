/** Tells whether the picture of a film is in step with its sound. */
import { execFileSync } from 'node:child_process'
import { decodeToPcm } from '@test/fixtures/sound-timing'
import { measureTone } from '@test/fixtures/tones'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

const TONE_HZ = 1100
/** In tenths of a second. */
const TOLERANCE = 4

/** Every two seconds the page flashes and beeps at once. It can still be clicked. */
export async function flashAndBeep(page: Page): Promise<void> {
  await page.evaluate((frequency) => {
    const cover = document.createElement('div')
    cover.style.cssText = 'position: fixed; inset: 0; z-index: 9999; pointer-events: none; background: #204060'
    document.body.append(cover)
    const audio = new AudioContext()
    setInterval(() => {
      const tone = new OscillatorNode(audio, { frequency })
      tone.connect(audio.destination)
      tone.start()
      tone.stop(audio.currentTime + 0.5)
      cover.style.background = '#ffffff'
      setTimeout(() => {
        cover.style.background = '#204060'
        document.dispatchEvent(new Event('flash-over'))
      }, 500)
    }, 2000)
  }, TONE_HZ)
}

/** A recording that is cut in the middle of a flash has half a flash, and perhaps no beep. */
export function untilFlashIsOver(page: Page): Promise<void> {
  return page.evaluate(
    () => new Promise<void>((resolve) => document.addEventListener('flash-over', () => resolve(), { once: true })),
  )
}

/**
 * Waits until a film that is still being recorded has enough flashes for `expectInStep`. On a busy computer a flash may
 * come and go between two pictures, and a film is some seconds behind.
 */
export async function untilFlashesAreRecorded(film: () => string): Promise<void> {
  // The first may be the page itself, before it flashed.
  await expect.poll(() => flashesOf(film()).length, { timeout: 120_000, interval: 1000 }).toBeGreaterThan(3)
}

export function expectInStep(film: string): void {
  const beeps = onsets(readTenths(film).map((tenth) => measureTone(tenth, TONE_HZ) > 0.05))
  const [first = 0] = beeps
  // Before the first beep the page may be bright by itself.
  const flashes = flashesOf(film).filter((at) => at >= first - TOLERANCE)
  expect(flashes.length).toBeGreaterThan(2)
  const lags = flashes.map((flash) => nearest(beeps, flash) - flash)
  // A busy computer draws some of the flashes late. What is out of step, as after a pause, stays so.
  const middle = Math.ceil(lags.length / 2)
  for (const half of [lags.slice(0, middle), lags.slice(middle)]) {
    expect(Math.min(...half.map(Math.abs)), `from flash to beep: ${lags}`).toBeLessThanOrEqual(TOLERANCE)
  }
}

const flashesOf = (film: string) => onsets([...readBrightness(film)].map((level) => level > 140))

function nearest(moments: number[], to: number): number {
  return moments.reduce((best, each) => (Math.abs(each - to) < Math.abs(best - to) ? each : best))
}

/** The moments, in tenths of a second, at which something begins. */
const onsets = (isOn: boolean[]) => isOn.flatMap((each, at) => (each && !isOn[at - 1] ? [at] : []))

/** How bright the picture is, ten times a second from the film's beginning, also where the picture begins later. */
function readBrightness(film: string): Buffer {
  const filter = 'fps=10:start_time=0,scale=1:1'
  return execFileSync('ffmpeg', ['-v', 'error', '-i', film, '-vf', filter, '-pix_fmt', 'gray', '-f', 'rawvideo', '-'])
}

function readTenths(film: string): Int16Array[] {
  const pcm = decodeToPcm(film)
  const samples = new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2)
  return Array.from({ length: Math.floor(samples.length / 1600) }, (_, at) =>
    samples.subarray(at * 1600, at * 1600 + 1600),
  )
}
