/*
 * Joins the fakes of this folder into one recording setup. Sound enters through `graph.feed`, the
 * manager passes it to a socket made by `openSocket`, and the test reads there what arrived. The
 * service's answers are registered before the manager exists, for a session id that is new on each
 * call. From the end of the setup until the test finishes, timers stand still unless the test
 * moves them, as `pass` does.
 */
import { audio } from '@bridge/namespaces/audio'
import { recording } from '@bridge/namespaces/recording'
import type { CaptureLeg } from '@renderer/lib/audio/capture-graph'
import { type CloudStartOptions, RecordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { deleteBackupsForSession } from '@renderer/lib/recovery/backups/changes'
import type { Seconds } from '@shared/time/durations'
import { onTestFinished, vi } from 'vitest'
import { FakeCaptureGraph } from './fake-capture-graph'
import { fakeCloud, json, storeSession } from './fake-cloud'
import { fakeDesktop } from './fake-desktop'
import { FakeRelaySocket } from './fake-relay-socket'

/** Opens at once, and answers `Terminate`. */
class AnsweringSocket extends FakeRelaySocket {
  /** What comes before `Termination`; null for a relay that never answers. */
  lastFrames: object[] | null = []

  constructor(url: string) {
    super(url)
    // A microtask later, so that whoever creates the socket can attach its listeners first.
    queueMicrotask(() => this.open())
  }

  get texts(): string[] {
    return this.sent.filter((each) => typeof each === 'string')
  }

  get frameCount(): number {
    return this.sent.length - this.texts.length
  }

  override send(data: unknown): void {
    super.send(data)
    const { lastFrames } = this
    // Looks at what `super.send` has just recorded, so that call has to come first.
    if (this.sent.at(-1) === 'Terminate' && lastFrames) {
      queueMicrotask(() => this.receive(...lastFrames, { type: 'Termination' }))
    }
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
  const openSocket = (url: string) => {
    const socket = new AnsweringSocket(url)
    sockets.push(socket)
    return socket
  }

  // Microtasks are not in this list, so sockets open and answer without the clock being moved.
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
    // The newest socket, which is another one after a reconnection. Before the first is opened it
    // is undefined, despite the cast.
    get socket() {
      return sockets.at(-1) as AnsweringSocket
    },
    start: (options: CloudStartOptions = {}) => manager.start('microphone', { ...options, openSocket }),
    /** Time passes with sound at this sample value, or without any frame for null. */
    async pass(seconds: Seconds, sample: number | null = 1000) {
      // Ten frames of 100 ms fill each second before the clock moves, so `pass(3)` feeds 30
      // frames. The awaited promise lets waiting callbacks run between seconds.
      for (let second = 0; second < seconds; second++) {
        if (sample !== null) graph.feed(10, sample)
        vi.advanceTimersByTime(1000)
        await Promise.resolve()
      }
    },
    // The real `state` is read-only and would not follow the test, so it is mocked and its event
    // sent by hand.
    setContextState(state: AudioContextState) {
      contextState.mockReturnValue(state)
      graph.context.dispatchEvent(new Event('statechange'))
    },
  }
}
