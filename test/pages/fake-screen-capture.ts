/** A screen to record, and the main process that keeps the recording. The recorder in between is the real one. */
import { recorder } from '@bridge/namespaces/recorder'
import type { ScreenshotMeta, SessionMeta } from '@shared/recordings/screen-session'
import { onTestFinished, vi } from 'vitest'
import { fakeDesktop } from './fake-desktop'

export const SCREEN = { id: 'screen:0:0', name: 'Screen 1', thumbnail: '', display_id: '0' }
export const WINDOW = { id: 'window:7:0', name: 'Budget 2027', thumbnail: '', display_id: '' }

export function fakeScreenCapture({ sessionId = 's1' } = {}) {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 })
  const context = canvas.getContext('2d')
  const painting = setInterval(() => {
    if (context) context.fillStyle = `hsl(${Date.now() % 360} 60% 50%)`
    context?.fillRect(0, 0, canvas.width, canvas.height)
  }, 40)
  let stream: MediaStream | undefined
  const request = vi.spyOn(navigator.mediaDevices, 'getDisplayMedia').mockImplementation(async () => {
    stream = canvas.captureStream(25)
    return stream
  })
  onTestFinished(() => {
    clearInterval(painting)
    request.mockRestore()
  })

  const screenshots: ScreenshotMeta[] = []
  const meta: SessionMeta = {
    sessionId,
    tempWebmPath: `/${sessionId}.webm`,
    audioPath: '',
    mp4Path: null,
    screenshots,
    muxVideoDelaySec: null,
  }
  fakeDesktop.handle(recorder.prepareCapture, () => true)
  fakeDesktop.handle(recorder.getSources, () => [SCREEN, WINDOW])
  fakeDesktop.handle(recorder.getSessions, () => [])
  fakeDesktop.handle(recorder.startRecording, () => meta)
  fakeDesktop.handle(recorder.stopRecording, () => meta)
  fakeDesktop.handle(recorder.convertToMp4, () => ({
    sessionId,
    tempWebmPath: meta.tempWebmPath,
    mp4Path: `/${sessionId}-finished.webm`,
    duration: 12,
    screenshots,
    mimeType: 'video/webm',
  }))
  fakeDesktop.handle(recorder.saveScreenshot, (_, { dataUrl, ...picture }) => {
    const saved = { ...picture, id: `shot-${screenshots.length + 1}`, filePath: `/${dataUrl.length}` }
    screenshots.push(saved)
    return saved
  })
  const closeWindow = () => stream?.getVideoTracks()[0]?.dispatchEvent(new Event('ended'))
  return { request, closeWindow }
}
