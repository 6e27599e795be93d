/** What the page script and the main process say to each other. Both sides import it, so it knows no DOM. */
import type { Point, Rectangle } from '@shared/geometry'
import type { KeyChord } from '@shared/key-chords'

export const PAGE_HOST = 'app.localhost'
export const PAGE_ORIGIN = `http://${PAGE_HOST}`
export const BRIDGE_PATH = '/_shell/bridge'

/** The browser puts a function of this name into each document; the script takes it away before page code runs. */
export const SIGNAL_BINDING = '__shellSignal'

/** Embedded in the script. */
export interface PageSetup {
  /** The name of the event that carries commands. Random, so that the page can neither receive nor send one. */
  commandEvent: string
  isMac: boolean
  /** False in a window that shows a foreign site. */
  isOwn: boolean
  /** Only in windows with the bridge. */
  bridge?: { token: string; launchValues: unknown }
}

export interface PageBehaviour {
  chords: KeyChord[]
  canMove: boolean
  canResize: boolean
}

export interface FindRequest {
  text: string
  forward: boolean
  findNext: boolean
}

export interface FindAnswer {
  activeMatchOrdinal: number
  matches: number
  selectionArea: Rectangle | null
}

export type CaptureSurface = 'monitor' | 'window'

export interface CaptureAnswer {
  /** The page gets only the source that has it. */
  label?: string
  /** From the browser's answer until the page gets it. */
  delayMs?: number
}

export type PageCommand =
  | ({ kind: 'behave' } & PageBehaviour)
  | ({ kind: 'find' } & FindRequest)
  | { kind: 'stop-find' }
  | { kind: 'take-file'; name: string }
  /** The result is the element that the browser puts the file into. */
  | { kind: 'await-file'; name: string }
  /**
   * Null refuses. The result resolves once the browser has answered the page's request. It is false when that was not
   * the source with the label, and the request still waits for an answer.
   */
  | ({ kind: 'answer-screen-capture'; requestId: number; surface: CaptureSurface | null } & CaptureAnswer)

export const EDGES = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'] as const
export type Edge = (typeof EDGES)[number]

export type PageSignal =
  | { kind: 'keys'; chord: KeyChord }
  | { kind: 'app-command'; command: 'browser-backward' | 'browser-forward' }
  | { kind: 'zoom'; direction: 'in' | 'out' }
  | { kind: 'leave'; url: string }
  | { kind: 'open-link'; url: string }
  | { kind: 'focus'; hasFocus: boolean }
  | { kind: 'html-full-screen'; isOn: boolean }
  | { kind: 'pointer-over'; isOver: boolean }
  | { kind: 'screen-capture'; requestId: number; hasSound: boolean }
  | { kind: 'toggle-maximized' }
  /** Points are on the screen. Without an edge the window moves. */
  | { kind: 'drag-start'; pointer: Point; edge?: Edge }
  | { kind: 'drag'; pointer: Point }

export type Signal = (signal: PageSignal) => void

export const PACK_OPTIONS = {
  structuredClone: true,
  moreTypes: true,
  useRecords: true,
  writeFunction(): never {
    throw new TypeError('A function cannot cross the bridge')
  },
}

export const LARGEST_MESSAGE_BYTES = 512 * 1024 * 1024

/** A one-way message has this id and gets no reply. */
export const NO_REPLY = 0

/** On this channel a document confirms how many messages it has received. The others are repeated if it connects anew. */
export const MESSAGES_RECEIVED = 'shell:messages-received'

export type CallMessage = [id: number, channel: string, args: unknown[]]

export type MainMessage =
  /** Comes first on each connection, and is not counted: the last request of this document that has arrived, or 0. */
  | [kind: 'connected', lastRequestId: number]
  | [kind: 'reply', id: number, value: unknown]
  | [kind: 'error', id: number, error: { message: string; code?: string }]
  | [kind: 'push', channel: string, args: unknown[]]
