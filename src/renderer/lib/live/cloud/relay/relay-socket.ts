import type { ControlFrame, PageFrame, StreamFrame } from '@shared/cloud/relay'
import { isRecord, parseJson } from '@shared/json'

/** The part of a `WebSocket` that is used here. */
export type RelaySocket = Pick<
  WebSocket,
  'readyState' | 'bufferedAmount' | 'send' | 'close' | 'onopen' | 'onmessage' | 'onclose'
>

export function isOpen(socket: RelaySocket | null): socket is RelaySocket {
  return socket?.readyState === WebSocket.OPEN
}

/** A failure is only logged: the close event that follows it decides what happens. */
export function sendFrame(socket: RelaySocket, frame: PageFrame): void {
  try {
    socket.send(JSON.stringify(frame))
  } catch (error) {
    console.warn(`[Recording] ${frame.type} send failed:`, error)
  }
}

export function readFrame({ data }: MessageEvent): ControlFrame | StreamFrame | null {
  const frame = typeof data === 'string' ? parseJson(data) : null
  return isRecord(frame) ? (frame as unknown as ControlFrame | StreamFrame) : null
}

/** No handler of the socket runs after this. */
export function closeSilently(socket: RelaySocket, code?: number): void {
  socket.onopen = null
  socket.onmessage = null
  socket.onclose = null
  try {
    socket.close(code)
  } catch (error) {
    console.warn('[Recording] retired socket close failed:', error)
  }
}
