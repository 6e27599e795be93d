import type { RelaySocket } from '@renderer/lib/live/cloud/relay/relay-socket'
import type { TurnFrame } from '@shared/cloud/relay'

/** A socket whose other end is the test. */
export class FakeRelaySocket implements RelaySocket {
  readyState: WebSocket['readyState'] = WebSocket.CONNECTING
  bufferedAmount = 0
  onopen: RelaySocket['onopen'] = null
  onmessage: RelaySocket['onmessage'] = null
  onclose: RelaySocket['onclose'] = null
  failsToSend = false
  readonly query: Record<string, string>
  /** The first sample of each chunk of sound, and the type of each text frame. */
  readonly sent: (number | string)[] = []

  constructor(url: string) {
    this.query = Object.fromEntries(new URL(url).searchParams)
  }

  send(data: unknown): void {
    if (this.failsToSend) throw new Error('The send failed')
    this.sent.push(data instanceof Int16Array ? data[0] : JSON.parse(String(data)).type)
  }

  close(): void {
    this.readyState = WebSocket.CLOSED
  }

  open(): this {
    this.readyState = WebSocket.OPEN
    this.onopen?.call(this as never, new Event('open'))
    return this
  }

  receive(...frames: object[]): this {
    for (const frame of frames) {
      this.onmessage?.call(this as never, new MessageEvent('message', { data: JSON.stringify(frame) }))
    }
    return this
  }

  drop(code = 1006, reason = ''): void {
    this.close()
    this.onclose?.call(this as never, new CloseEvent('close', { code, reason }))
  }
}

/** A final turn whose words last 300 ms each. In an open one the last word is still moving. */
export function turnFrame(order: number, text: string, { at = 0, isOpen = false, speaker = 'A' } = {}): TurnFrame {
  const texts = text.split(' ').filter(Boolean)
  return {
    type: 'Turn',
    turn_order: order,
    end_of_turn: !isOpen,
    turn_is_formatted: text.endsWith('.'),
    transcript: text,
    speaker_label: speaker,
    words: texts.map((word, index) => ({
      text: word,
      start: at + index * 300,
      end: at + (index + 1) * 300,
      word_is_final: !isOpen || index < texts.length - 1,
    })),
  }
}
