/** What the uploads of the Transcribe page ask of the main process. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { speech } from '@test/fixtures/engines'
import { installYtdlp } from '@test/fixtures/installed-ytdlp'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { pickFile } from '../support/transcription-steps'

/** Reserved for documentation: it is not private, and the scripted yt-dlp never calls it. */
const PUBLIC_LINK = 'https://192.0.2.1/talk'
const WRITES_AN_MP3 = `while [ "$1" != --output ]; do shift; done; printf 0123456789 > "\${2%%-%*}-Talk.mp3"`

test('a page reads the sound and digest of what it picked or downloaded, and of nothing else', async () => {
  const { app, page } = await launchSignedIn()
  const { path } = speech.meeting
  const hashFile = () => page.evaluate((path) => desktopAPI.audio.hashFile(path), path)
  const extract = () => page.evaluate((path) => desktopAPI.audio.extract(path, 'job'), path)
  await expect(hashFile()).rejects.toThrow('not picked')
  expect(await extract()).toMatchObject({ ok: false, error: { code: 'extraction_failed' } })

  await pickFile(page, path)
  expect(await hashFile()).toBe(createHash('sha256').update(readFileSync(path)).digest('hex'))
  const extracted = await extract()
  if (!extracted.ok) throw new Error(extracted.error.message)
  const bytesRead = await page.evaluate(async ({ outputPath }) => {
    const { length } = await desktopAPI.audio.readExtractedAudio(outputPath)
    await desktopAPI.audio.cleanupExtract(outputPath)
    return length
  }, extracted)
  expect(bytesRead).toBe(extracted.sizeBytes)

  installYtdlp(app.userDataDir, WRITES_AN_MP3)
  await expect(page.evaluate((path) => desktopAPI.ytdlp.readRange(path, 0, 4), path)).rejects.toThrow('Access denied')
  const download = (link: string) =>
    page.evaluate(async (link) => {
      const { ytdlp } = desktopAPI
      const completed = new Promise<string>((resolve, reject) => {
        ytdlp.onComplete(({ filePath }) => resolve(filePath))
        ytdlp.onError(({ message }) => reject(new Error(message)))
      })
      await ytdlp.download(link)
      return completed
    }, link)
  await expect(download('http://localhost/')).rejects.toThrow('local network')
  const downloaded = await page.evaluate(
    async (filePath) => {
      const { ytdlp } = desktopAPI
      const { size } = await ytdlp.openFile(filePath)
      const part = new TextDecoder().decode(await ytdlp.readRange(filePath, 2, 5))
      const listed = await ytdlp.listDownloads()
      await ytdlp.cleanupFile(filePath)
      return { size, part, listed: [listed.length, (await ytdlp.listDownloads()).length] }
    },
    await download(PUBLIC_LINK),
  )
  expect(downloaded).toEqual({ size: 10, part: '234', listed: [1, 0] })
  expect(readdirSync(join(app.userDataDir, 'temporary'))).toEqual([])
})
