import { audio } from '@bridge/namespaces/audio'
import { recording } from '@bridge/namespaces/recording'
import type { CaptureLeg } from '@renderer/lib/audio/capture-graph'
import { type CloudStartOptions, RecordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { deleteBackupsForSession } from '@renderer/lib/recovery/backups/changes'
import type { PageFrame, StreamFrame } from '@shared/cloud/relay'
import type { Seconds } from '@shared/time/durations'
import { onTestFinished, vi } from 'vitest'
import { FakeCaptureGraph } from './fake-capture-graph'
import { fakeCloud, json, storeSession } from './fake-cloud'
import { fakeDesktop } from './fake-desktop'

/** Opens at once and answers `Terminate`, unless a test says otherwise. */
class AnsweringSocket {
  readyState: WebSocket['readyState'] = WebSocket.OPEN
  readonly bufferedAmount = 0
  onopen: WebSocket['onopen'] = null
  onmessage: WebSocket['onmessage'] = null
  onclose: WebSocket['onclose'] = null
  pcmBytes = 0
  readonly frames: PageFrame['type'][] = []
  /** What comes between `Terminate` and `Termination`; null for a relay that never answers. */
  lastFrames: StreamFrame[] | null = []

  constructor() {
    queueMicrotask(() => this.onopen?.call(this as never, new Event('open')))
  }

  send(data: unknown): void {
    if (ArrayBuffer.isView(data)) this.pcmBytes += data.byteLength
    else if (data instanceof ArrayBuffer) this.pcmBytes += data.byteLength
    else this.frames.push(JSON.parse(String(data)).type)
    if (this.frames.at(-1) !== 'Terminate' || !this.lastFrames) return
    const end = { type: 'Termination', audio_duration_seconds: 0, session_duration_seconds: 0 } as const
    for (const frame of [...this.lastFrames, end]) queueMicrotask(() => this.receive(frame))
  }

  receive(frame: StreamFrame): void {
    this.onmessage?.call(this as never, new MessageEvent('message', { data: JSON.stringify(frame) }))
  }

  drop(code: number): void {
    this.close()
    this.onclose?.call(this as never, new CloseEvent('close', { code }))
  }

  close(): void {
    this.readyState = WebSocket.CLOSED
  }
}

/** A cloud recording manager with a fake graph, relay, service and main process, on a clock that the test moves. */
export async function cloudRecorder(legs: CaptureLeg[] = ['microphone']) {
  await storeSession()
  const cloud = fakeCloud()
  const sessionId = crypto.randomUUID()
  const route = (action: string) => `POST /streaming/session/${sessionId}/${action}`
  const settings = { language: 'en', speechModel: 'standard', keyterms: [] }
  cloud.answer(route('finalize'), json({ transcriptId: 'transcript', mediaId: 'media' }))
  cloud.answer(route('heartbeat'), json({ success: true }))
  cloud.answer('POST /streaming/session', json({ sessionId, relayUrl: 'wss://relay.test/live', settings }))
  fakeDesktop.handle(recording.getState, () => ({ kind: 'none' as const, isOwner: false, interrupted: null }))
  fakeDesktop.handle(audio.startWriter, () => ({ filePath: 'active.wav' }))

  const graph = new FakeCaptureGraph(legs)
  const contextState = vi.spyOn(graph.context, 'state', 'get').mockReturnValue('running')
  const openGraph = vi.fn(async () => graph)
  const manager = new RecordingManager(openGraph)
  const sockets: AnsweringSocket[] = []
  const openSocket = () => sockets[sockets.push(new AnsweringSocket()) - 1] as AnsweringSocket

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] })
  onTestFinished(async () => {
    await manager.discard()
    await graph.close()
    await deleteBackupsForSession(sessionId)
    vi.useRealTimers()
  })

  return {
    manager,
    graph,
    openGraph,
    cloud,
    sessionId,
    route,
    sockets,
    get socket() {
      return sockets.at(-1) as AnsweringSocket
    },
    start: (options: CloudStartOptions = {}) => manager.start('microphone', { ...options, openSocket }),
    /** Time passes with sound at this sample value, or without any frame for null. */
    async pass(seconds: Seconds, sample: number | null = 1000) {
      for (let second = 0; second < seconds; second++) {
        if (sample !== null) graph.feed(10, sample)
        vi.advanceTimersByTime(1000)
        await Promise.resolve()
      }
    },
    setContextState(state: AudioContextState) {
      contextState.mockReturnValue(state)
      graph.context.dispatchEvent(new Event('statechange'))
    },
  }
}
