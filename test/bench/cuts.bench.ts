/** Trimming four hours of sound, and saving an hour of them as a clip, beside ffmpeg alone. */
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { runBareFfmpeg } from '@test/fixtures/bare-engines'
import type { RunningApp } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { compare, type Figure, time } from './figures'
import { LONG_ID, withLongReader } from './long-reader'

const ROUNDS = 5
const [START, CLIP_END, TRIM_END] = [600, 4200, 13_800]

export default function (): Promise<Figure[]> {
  return withLongReader({}, async (page, app) => {
    const folder = join(app.userDataDir, 'offline-staging')
    const source = join(folder, `${LONG_ID}.wav`)
    const clipPath = await choosePath(page, app)
    // The reader would draw its text again after each trim, and slow the next one.
    await page.locator('[data-nav=home]').click()
    const clip = await compare(
      ROUNDS,
      () => time(() => saveClip(page, clipPath)),
      () => timeBare(source, CLIP_END, ['-c:a', 'aac', '-b:a', '160k'], join(folder, 'bare.m4a')),
    )
    const trim = await compare(
      ROUNDS,
      async () => {
        // The dialog asks for this when it opens.
        await page.evaluate((id) => desktopAPI.offline.trim.options(id), LONG_ID)
        const took = await time(() => trimRecording(page))
        await page.evaluate((id) => desktopAPI.offline.trim.undo(id), LONG_ID)
        return took
      },
      () => timeBare(source, TRIM_END, ['-c:a', 'copy'], join(folder, 'bare.wav')),
    )
    return [
      {
        name: 'a clip of an hour, beside ffmpeg',
        value: clip.ratio,
        unit: '×',
        atMost: 1.2,
        detail: `${clip.ours.toFixed(0)} ms and ${clip.baseline.toFixed(0)} ms`,
      },
      {
        // Does not grow with the sound. It is spent on checking the cut, on the words, and on the way back.
        name: 'what a trim of four hours takes more than ffmpeg',
        value: trim.ours - trim.baseline,
        unit: 'ms',
        detail: `${trim.ours.toFixed(0)} ms and ${trim.baseline.toFixed(0)} ms`,
      },
    ]
  })
}

/** A page may only write where the person said so. */
async function choosePath(page: Page, app: RunningApp): Promise<string> {
  const chosen = page.evaluate(() => desktopAPI.file.showSaveDialog({ defaultPath: 'clip.m4a' }))
  const picker = await app.findPage((url) => url.includes('picker'))
  const click = picker.getByRole('button', { name: 'Save', exact: true }).click()
  await Promise.all([picker.waitForEvent('close'), click.catch(() => {})])
  return (await chosen).filePath ?? ''
}

async function saveClip(page: Page, outputPath: string): Promise<void> {
  const reply = await page.evaluate((clip) => desktopAPI.clip.save(clip), {
    jobId: 'bench',
    source: { kind: 'staging' as const, id: LONG_ID },
    startSec: START,
    endSec: CLIP_END,
    mode: 'audio' as const,
    outputPath,
  })
  if (!reply.ok) throw new Error(reply.error)
}

async function trimRecording(page: Page): Promise<void> {
  const range = { clientStagingId: LONG_ID, startSec: START, endSec: TRIM_END }
  const reply = await page.evaluate((range) => desktopAPI.offline.trim.run(range), range)
  if (!reply.ok) throw new Error(reply.error)
}

/** Into a new file each time, and onto the disk: otherwise a power cut loses it. */
function timeBare(source: string, end: number, codec: string[], target: string): Promise<number> {
  rmSync(target, { force: true })
  return time(async () => {
    await runBareFfmpeg('-ss', `${START}`, '-i', source, '-t', `${end - START}`, ...codec, target)
    execFileSync('sync', [target])
  })
}
