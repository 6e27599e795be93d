/*
 * Waits for the end of a socket that is being given up. Its `onclose` and `onmessage` handlers are
 * replaced, and `Termination`, a close or the time limit settles the promise, whichever comes
 * first.
 */
import { CloseCode, type ControlFrame, type StreamFrame } from '@shared/cloud/relay'
import type { Milliseconds } from '@shared/time/durations'
import { closeSilently, type RelaySocket, readFrame } from './relay-socket'

/** Takes over a socket after `Terminate`, passes on its last frames and closes it. False without a `Termination`. */
export function retireSocketAfterTerminate(
  socket: RelaySocket,
  limitMs: Milliseconds,
  onFrame: (frame: ControlFrame | StreamFrame) => void,
): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => finish(false), limitMs)
    socket.onclose = () => finish(false)
    socket.onmessage = (message) => {
      const frame = readFrame(message)
      if (!frame) return
      onFrame(frame)
      // Checked after `onFrame`, so the `Termination` frame itself is passed on before the socket
      // closes.
      if ('type' in frame && frame.type === 'Termination') finish(true)
    }

    function finish(isTerminated: boolean): void {
      clearTimeout(timer)
      closeSilently(socket, CloseCode.normal)
      resolve(isTerminated)
    }
  })
}
