/** The same four hours, which this computer keeps in seconds and the cloud in milliseconds. */
import { randomUUID } from 'node:crypto'
import { mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { HOUR, SECOND, toMilliseconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { longTranscript, writeLongSilence } from '@test/fixtures/long-recording'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

/**
 * Four hours as a number of seconds: 14,400.
 */
const DURATION = (4 * HOUR) / SECOND
/**
 * Spread over 14,400 seconds, this gives each word 0.32 seconds.
 */
const WORDS = 45_000
const SEGMENTS = longTranscript({ words: WORDS, duration: DURATION })
const CLICKS = 20

test('every word leads to its moment, and the files are the same, wherever the recording is kept', async () => {
  let cloudId = ''
  const { page } = await launchSignedIn({
    controlled: true,
    prepare({ userDataDir, account, cloud }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // Spans stay in seconds here, as the local side keeps them.
      const file = { clientStagingId: 'long', title: 'Long day', durationSeconds: DURATION, segments: SEGMENTS }
      writeLongSilence(
        addLocalRecording(db, userDataDir, account.id, file, { sync_scope: 'local' }).audioPath,
        DURATION,
      )
      db.close()

      // Lines and the words inside them carry their own spans, so both levels are converted. A
      // missing speaker or word list becomes an empty one.
      const segments = SEGMENTS.map(({ speaker = '', words = [], ...line }) => ({
        ...inCloud(line),
        speaker,
        words: words.map(inCloud),
      }))
      // The duration of the whole stays in seconds even here; only the spans of lines and words
      // are in milliseconds.
      const [seeded] = seedTranscripts(cloud, account, [
        { name: 'In the cloud', durationSec: DURATION, speakers: [], segments },
      ])
      cloudId = seeded?.id ?? ''
      mkdirSync(join(cloud.dataDir, 'objects'), { recursive: true })
      // The key is also the name of the file under “objects”, which ties the media entry to its
      // sound.
      const key = `${randomUUID()}.wav`
      const objectPath = join(cloud.dataDir, 'objects', key)
      writeLongSilence(objectPath, DURATION)
      // Can only be read once the silence has been written.
      const sizeBytes = statSync(objectPath).size
      const media = { key, contentType: 'audio/wav', sizeBytes, uploadId: null }
      setMediaFile(cloud.service.store, seeded?.mediaId ?? '', media)
    },
  })

  const files: string[][] = []
  // Each entry has the id by which the detail is fetched, the route that opens it and the title
  // that shows it has arrived.
  for (const [id, path, title] of [
    ['local:long', '/transcript/local/long', 'Long day'],
    [cloudId, `/transcripts/${cloudId}`, 'In the cloud'],
  ] as const) {
    // Changing only the hash moves within the running page, without a reload.
    await page.evaluate((path) => {
      location.hash = `#${path}?tab=transcript`
    }, path)
    // Without this wait the second round could still count and click the words of the first
    // recording.
    await page.locator(`h1[title="${title}"]`).waitFor()
    await page.locator('[data-reader-transcript][aria-busy=false]').waitFor()
    expect(await page.locator('[data-reader-word]').count()).toBe(WORDS)
    await expect.poll(() => page.evaluate(() => document.querySelector('audio')?.duration)).toBe(DURATION)
    const { landings, mostMarked, redrawn } = await clickAndListen(page)
    // The tolerance is just below the 0.32 seconds of one word, so landing a whole word away
    // fails.
    expect(landings.filter(({ wanted, heard }) => Math.abs(heard - wanted) > 0.3)).toEqual([])
    // Exactly one line and one word: zero would mean that nothing was ever marked, two that an old
    // mark stayed beside the new one. Playing and clicking must not rebuild the transcript either.
    expect([mostMarked, redrawn]).toEqual([{ lines: 1, words: 1 }, 0])

    await loadPageModules(page)
    files.push(await page.evaluate(writeFiles, id))
  }
  // Both files must be longer than 45,000 characters, so that two empty exports cannot pass as
  // equal.
  expect(files[0]?.map((text) => text.length > WORDS)).toEqual([true, true])
  expect(files[1]).toEqual(files[0])
})

/**
 * Changes the two times and passes everything else through: a word from 0.32 to 0.64 seconds
 * becomes one from 320 to 640.
 */
function inCloud<Span extends TimeSpan>({ start, end, ...rest }: Span) {
  return { ...rest, start: toMilliseconds(start), end: toMilliseconds(end) }
}

/** Hears ten seconds from each word, eight times as fast as they were said. */
async function clickAndListen(page: Page) {
  return page.evaluate(
    async ({ clicks, count, secondsAWord }) => {
      const media = document.querySelector('audio') as HTMLAudioElement
      const transcript = document.querySelector('[data-reader-transcript]') as Element
      const words = document.querySelectorAll<HTMLElement>('[data-reader-word]')
      const mostMarked = { lines: 0, words: 0 }
      let redrawn = 0
      const observer = new MutationObserver((records) => {
        redrawn += records.length
      })
      // Attributes are not observed, so moving the mark costs nothing here, while a node added,
      // removed or rewritten counts.
      observer.observe(transcript, { subtree: true, childList: true, characterData: true })
      const countOf = (selector: string) => transcript.querySelectorAll(selector).length
      const landings: { wanted: number; heard: number }[] = []
      for (let click = 1; click <= clicks; click++) {
        // Steps of 2111 words are about 675 seconds apart: the first click lands at 675.52 and the
        // twentieth, on word 42,220, at 13,510.4. With these numbers the remainder never comes
        // into play.
        const index = (click * 2111) % count
        media.pause()
        // Otherwise it would play on until this page hears of the seek.
        media.playbackRate = 0
        // Listens before the click, as the event could otherwise pass unheard.
        const seeked = new Promise((resolve) => media.addEventListener('seeked', resolve, { once: true }))
        words[index]?.click()
        await seeked
        // The wanted time assumes words spread evenly over the whole duration.
        landings.push({ wanted: index * secondsAWord, heard: media.currentTime })
        media.playbackRate = 8
        const end = Math.min(media.currentTime + 10, media.duration)
        while (media.currentTime < end && !media.ended) {
          // At eightfold speed each sample comes some 1.6 seconds of sound after the last, which
          // is about five words.
          await new Promise((resolve) => setTimeout(resolve, 200))
          mostMarked.lines = Math.max(mostMarked.lines, countOf('[data-reader-active=true]'))
          mostMarked.words = Math.max(mostMarked.words, countOf('[data-reader-word-active]'))
        }
      }
      media.pause()
      observer.disconnect()
      return { landings, mostMarked, redrawn }
    },
    { clicks: CLICKS, count: WORDS, secondsAWord: DURATION / WORDS },
  )
}

/** Runs in the page. */
async function writeFiles(id: string): Promise<string[]> {
  const { buildExportContentFromDetail, buildLocalExportFile, fetchTranscriptDetail } = pageModules
  const content = buildExportContentFromDetail(await fetchTranscriptDetail(id), 'Long day')
  // The two recordings may differ in date, and both get the same name above, so what remains to
  // compare is the transcript itself.
  const dated = { ...content, date: null }
  return [(await buildLocalExportFile(dated, 'txt')).content, (await buildLocalExportFile(dated, 'srt')).content]
}
