/*
 * Records a generated picture and tone in the page, kills the application, and checks after a new
 * launch that the session is listed and can be played from its middle. The page counts the chunks
 * that have arrived in `sentSeconds`, and the kill waits for that count. The session id links the
 * recording with the row and the media address read after the restart.
 */
import { mediaAddress } from '@shared/recordings/media-address'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'

/**
 * A `var` is needed here, since `let` or `const` would not give globalThis a typed property.
 */
declare global {
  var sentSeconds: number
}

/** Records a moving picture and a tone, and sends every second of it. Resolves with the session's id once it runs. */
function recordInPage(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D
    // A canvas stream gives a new frame only when the canvas is painted, so the colour changes 20
    // times a second.
    setInterval(() => {
      pen.fillStyle = `hsl(${performance.now() % 360} 80% 50%)`
      pen.fillRect(0, 0, 640, 360)
    }, 50)
    const audio = new AudioContext()
    const tone = new OscillatorNode(audio)
    const destination = audio.createMediaStreamDestination()
    tone.connect(destination)
    tone.start()
    const stream = new MediaStream([...canvas.captureStream(20).getTracks(), ...destination.stream.getTracks()])
    const mimeType = 'video/webm;codecs=vp8,opus'
    const { sessionId } = await desktopAPI.recorder.startRecording({ mimeType, nativeVideo: false, canvasVideo: false })
    const recorder = new MediaRecorder(stream, { mimeType })
    let sending = Promise.resolve()
    // Reading a blob is asynchronous, so each chunk waits for the one before it; without this
    // chain two chunks could be sent in the wrong order.
    recorder.ondataavailable = ({ data }) => {
      sending = sending.then(async () => {
        desktopAPI.recorder.sendChunk(sessionId, new Uint8Array(await data.arrayBuffer()))
        // Once this is answered, the main process has the chunk too.
        await desktopAPI.recording.getState()
        sentSeconds++
      })
    }
    globalThis.sentSeconds = 0
    recorder.start(1000)
    return sessionId
  })
}

/** What the player says after it went to the middle. */
function playFromTheMiddle(page: Page, address: string): Promise<{ duration: number; time: number }> {
  return page.evaluate(async (src) => {
    const video = Object.assign(document.createElement('video'), { src, muted: true })
    const happens = (event: string) => new Promise((resolve) => video.addEventListener(event, resolve, { once: true }))
    await happens('loadedmetadata')
    // The listener is added before the position changes, so the event cannot be missed.
    const seeked = happens('seeked')
    video.currentTime = video.duration / 2
    await seeked
    return { duration: video.duration, time: video.currentTime }
  }, address)
}

test('a screen recording that a kill of the whole application cuts short plays up to its last second', async () => {
  const { app, page, computer } = await launchSignedIn()
  const sessionId = await recordInPage(page)
  await expect.poll(() => page.evaluate(() => sentSeconds)).toBeGreaterThan(6)
  await app.kill()

  const { page: next } = await launchApp(computer)
  await next.locator('[data-user-menu]').waitFor()
  const [listed] = await next.evaluate(() => desktopAPI.recorder.getSessions())
  expect(listed).toMatchObject({ session_id: sessionId, status: 'stopped', mp4_path: null })
  const opened = await next.evaluate((id) => desktopAPI.recorder.getSession(id), sessionId)
  const { duration, time } = await playFromTheMiddle(next, mediaAddress({ kind: 'recording', sessionId }))
  // One digit of precision allows a difference of less than 0.05 seconds.
  expect(duration).toBeCloseTo(opened?.duration_sec ?? 0, 1)
  expect(time).toBeCloseTo(duration / 2, 1)
  // The count was above 6, so at least seven chunks of about a second were sent before the kill.
  expect(duration).toBeGreaterThan(5.5)
})
