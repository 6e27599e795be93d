/** A picture and a sound that tell of each second of a recording which one it was. */
import { execFileSync } from 'node:child_process'
import { decodeToPcm } from '@test/fixtures/sound-timing'
import { measureTone } from '@test/fixtures/tones'
import type { Page } from 'playwright-core'

const TONES_HZ = [400, 600, 800, 1000, 1200, 1400]
const SAMPLES_PER_SECOND = 16_000

/**
 * From about the third second of a recording on, the page grows brighter every second and changes its tone every five.
 * It can still be clicked.
 */
export async function countSeconds(page: Page): Promise<void> {
  await page.evaluate((tones) => {
    const cover = document.createElement('div')
    cover.style.cssText = 'position: fixed; inset: 0; z-index: 9999; pointer-events: none'
    document.body.append(cover)
    const audio = new AudioContext()
    const tone = new OscillatorNode(audio, { frequency: tones[0] })
    tone.connect(new GainNode(audio, { gain: 0.3 })).connect(audio.destination)
    tone.start()
    let startedAt: number | undefined
    setInterval(() => {
      const [, recorded] = document.querySelector('[role=timer]')?.textContent?.split(':') ?? []
      if (startedAt === undefined && Number(recorded) >= 2) {
        const start = audio.currentTime
        startedAt = start
        tones.slice(1).forEach((hertz, index) => {
          tone.frequency.setValueAtTime(hertz, start + 5 * index)
        })
      }
      const level = 30 + 7 * Math.floor(audio.currentTime - (startedAt ?? audio.currentTime))
      cover.style.background = `rgb(${level} ${level} ${level})`
    }, 100)
  }, TONES_HZ)
}

/** The tone of each second. Undefined where none is heard, since a busy computer loses some sound, or two. */
export function readTones(film: string): (number | undefined)[] {
  const pcm = decodeToPcm(film)
  const samples = new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2)
  return Array.from({ length: Math.floor(samples.length / SAMPLES_PER_SECOND) }, (_, second) => {
    const levels = TONES_HZ.map((hertz) =>
      measureTone(samples.subarray(second * SAMPLES_PER_SECOND, (second + 1) * SAMPLES_PER_SECOND), hertz),
    )
    const loudest = Math.max(...levels)
    const isAlone = levels.filter((level) => level > 0.7 * loudest).length === 1
    return loudest > 0.01 && isAlone ? TONES_HZ[levels.indexOf(loudest)] : undefined
  })
}

/** How bright the middle of the picture is, for each second. */
export function readBrightness(film: string): number[] {
  const filter = 'fps=1:start_time=0:round=up,crop=iw/4:ih/4,scale=1:1:flags=area'
  const args = ['-v', 'error', '-i', film, '-vf', filter, '-pix_fmt', 'gray', '-f', 'rawvideo', '-']
  return [...execFileSync('ffmpeg', args)]
}
