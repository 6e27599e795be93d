import { CAPTURED_SCREEN_NAME } from '../browser/switches'
import type { Atoms } from './atoms'
import type { X11Connection } from './connection'

const PREFIX = '[shell-capture'
const MARKS = /\[shell-capture[^\]]*\]/g
const LONGEST_TITLE_WORDS = 1024

/** The browser, started with this in a switch, picks the window by itself whose title has it. */
export function createCaptureMark(secret: string): string {
  return `${PREFIX}-${secret}]`
}

/**
 * Writes into the titles of other programs' windows for the moment in which the browser reads them. It reads the old
 * property, which panels show only for programs without the newer one, so hardly anybody sees it. A mark can be
 * removed without knowing the title before it: also after `kill -9`, and when the program has changed its title since.
 */
export class CaptureMarks {
  constructor(
    private readonly x11: X11Connection,
    private readonly atoms: Atoms,
    private readonly mark: string,
  ) {}

  /** Rejects when the window has gone. */
  async add(window: number): Promise<void> {
    await this.#rewrite(window, (title) => title + this.mark)
  }

  /** For a window that is titled like the screen in the browser's list, which it would pick in its place. */
  async spoilScreenName(window: number): Promise<void> {
    const [start = '', end = ''] = CAPTURED_SCREEN_NAME.split(' ')
    const spoiled = `${start} ${PREFIX}]${end}`
    await this.#rewrite(window, (title) => title.replaceAll(CAPTURED_SCREEN_NAME, spoiled)).catch(() => {})
  }

  async remove(window: number): Promise<void> {
    await this.#rewrite(window, (title) => title.replace(MARKS, '')).catch(() => {})
  }

  /** Leaves the encoding alone. */
  async #rewrite(window: number, change: (title: string) => string): Promise<void> {
    const { x11, atoms } = this
    const property = await x11.request<{ type: number; data: Buffer }>(
      'GetProperty',
      ...[0, window, atoms.WM_NAME, 0, 0, LONGEST_TITLE_WORDS],
    )
    const before = property.data.toString('latin1')
    const after = change(before)
    if (after === before) return
    const data = Buffer.from(after, 'latin1')
    if (after) await x11.request('ChangeProperty', 0, window, atoms.WM_NAME, property.type || atoms.STRING, 8, data)
    else await x11.request('DeleteProperty', window, atoms.WM_NAME)
  }
}
